#include "core/maintenance.h"
#include "base/beside.h"
#include "core/shop.h"
#include "core/typed_sql.h"
#include "store/presence.h"
#include <atomic>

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
    // SQLite works for minutes without a word.
    std::atomic<double> done = 0;
    const auto rebuild = [&] {
        Store own(store.file());
        const Rows indexes = own.read("SELECT name FROM sqlite_master WHERE type='index'");
        for (const Row &index : indexes) {
            own.read(QString("REINDEX \"%1\"").arg(index["name"].text()));
            done = done + 1.0 / double(indexes.size());
        }
        own.read("VACUUM");
    };
    beside(rebuild, [&] { steps.going(std::min(done.load(), 1.0)); });
    return true;
}
