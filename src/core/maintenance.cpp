#include "core/maintenance.h"
#include "core/shop.h"
#include "core/typed_sql.h"
#include "store/presence.h"

namespace {
/// The name of a table in a typed command: in upper case, except iseqno.
QString listName(const schema::Table &table) {
    const QString name = table.name;
    return name == "iseqno" ? name : name.toUpper();
}
}

bool maintenance::run(Shop &shop, const QString &task, const Steps &steps) {
    if (task == "ZAP" && !upgrade(shop, "NEW", {}, steps)) return false;
    steps.say("C資料庫離線檢查中,請稍後!");
    const Alone alone(shop.presence);
    if (!alone) throw InUse();
    Store &store = shop.store;
    const qsizetype at = task.startsWith('#') ? task.indexOf('@') : -1;
    const QString chosen = at > 0 ? task.mid(1, at - 1) : QString();
    for (const schema::Table &table : schema::tables())
        if (chosen == listName(table)) TypedSql(store.file()).run(task.mid(at + 1));
    int done = 0;
    const Rows indexes = store.read("SELECT name FROM sqlite_master WHERE type='index'");
    for (const Row &index : indexes) {
        steps.going(double(done++) / double(indexes.size()));
        store.read(QString("REINDEX \"%1\"").arg(index["name"].text()));
    }
    steps.going(1);
    store.read("VACUUM");
    return true;
}
