#include "base/paths.h"
#include "core/accounts.h"
#include "core/maintenance.h"
#include "core/shop.h"
#include "store/append.h"
#include "store/data_folder.h"
#include "store/presence.h"
#include "store/table_file.h"

namespace {
using namespace maintenance;

/// Where the rows come from.
struct Source {
    QString database;                               ///< of this program; empty: table files
    std::map<const schema::Table *, QString> files; ///< of an older one
};

/// Table files by table, whatever the letter case of their names.
std::map<const schema::Table *, QString> tableFilesIn(const QDir &folder) {
    std::map<const schema::Table *, QString> files;
    for (const QFileInfo &info : folder.entryInfoList(QDir::Files))
        if (const schema::Table *table = schema::table(info.completeBaseName().toStdString());
            table && info.suffix().toLower() == "dbf")
            files[table] = info.filePath();
    return files;
}

/// An account exists from the first start on.
bool isNew(Store &store) {
    return std::ranges::none_of(schema::tables(), [&](const schema::Table &table) {
        return table.name != std::string_view("usermark") &&
               store.readValue(QString("SELECT EXISTS (SELECT 1 FROM %1)").arg(table.name)).on();
    });
}

[[noreturn]] void refuseFolder(const QDir &folder) {
    throw Refusal("W" + QDir::toNativeSeparators(folder.path()) + " 沒有資料表，資料未變更");
}

/// `folder` holds the same as the tables when `isPresent`. Older table files are taken only into a shop that
/// never had data: afterwards they may still lie beside the database.
Source sourceIn(const QDir &folder, Store &store, bool isPresent) {
    const QString database = folder.filePath(QFileInfo(store.file()).fileName());
    const auto files = tableFilesIn(folder);
    if (isPresent ? files.empty() || !isNew(store) : QFile::exists(database)) return {database, {}};
    if (files.empty()) refuseFolder(folder);
    return {{}, files};
}

/// A second database in the same connection, for copying within one transaction.
class Attached {
public:
    Attached(Store &store, const QString &file) : m_store(store) {
        if (!file.isEmpty()) m_store.read("ATTACH DATABASE ? AS source", {file});
        m_attached = !file.isEmpty();
    }
    ~Attached() {
        try {
            if (m_attached) m_store.read("DETACH DATABASE source");
        } catch (const StoreError &) {
        } // it goes with the connection
    }
    Attached(const Attached &) = delete;

private:
    Store &m_store;
    bool m_attached;
};

void copyTable(Store &store, const schema::Table &table) {
    QStringList columns;
    for (const Row &column : store.read(QString("PRAGMA source.table_info(%1)").arg(table.name)))
        if (const QString name = column["name"].text(); name == "id" || table.field(name.toStdString()))
            columns << name;
    if (columns.isEmpty()) return;
    store.execute(QString("INSERT INTO main.%1 (%2) SELECT %2 FROM source.%1 ORDER BY id")
                      .arg(table.name, columns.join(',')));
}

void fill(Store &store, const schema::Table &table, const Source &source) {
    if (!source.database.isEmpty()) return copyTable(store, table);
    if (const auto file = source.files.find(&table); file != source.files.end()) {
        TableFile rows(file->second);
        appendByName(rows, store, table.name);
    }
}

/// All data twice: in `bak`, and in a folder there that no later upgrade touches. Gives that folder.
QDir backUp(Shop &shop, const Steps &steps) {
    steps.say("C資料備份中(1)......,請稍後!");
    const QString dated = maintenance::backUpData(shop);
    steps.say("C資料備份中(2)......,請稍後!");
    replaceDataFolder(dated, shop.folder.filePath("bak"));
    return dated;
}
}

QString maintenance::backUpData(Shop &shop) {
    const QDir backups = shop.folder.filePath("bak");
    QString dated;
    for (QDateTime time = shop.clock.now(); dated.isEmpty() || QDir(dated).exists(); time = time.addSecs(1))
        dated = backups.filePath(time.toString("yyyyMMdd_HHmmss"));
    copyDataFolder(QFileInfo(shop.store.file()).path(), dated);
    return dated;
}

void maintenance::upgrade(Shop &shop, const QString &typed, const std::function<void()> &loadSample,
                          const Steps &steps) {
    const QString name = typed.trimmed();
    const QDir data = QFileInfo(shop.store.file()).dir(), backup = shop.folder.filePath("bak");
    const QDir folder = realPath(data, name);
    const bool present = name.toUpper() == "BAK\\" || folder == data || folder == backup;
    const bool sample = name.toUpper() == "SMP\\", nothing = name == "NEW";
    steps.say("C資料庫離線檢查中,請稍後!");
    const Alone alone(shop.presence);
    if (!alone) throw InUse();

    if (!nothing && !sample && !present)
        sourceIn(folder, shop.store, false); // refuses before anything is touched
    const QDir copy = backUp(shop, steps);
    if (sample)
        QFile::copy(shop.folder.filePath("sysinit.ovl"), copy.filePath("sysinit.ovl")); // it has its own
    Source source;
    if (!nothing && !sample) source = sourceIn(present ? backup : folder, shop.store, present);
    const Attached attached(shop.store, source.database);
    if (!source.database.isEmpty() &&
        shop.store.read("SELECT 1 FROM source.sqlite_master WHERE name='goods'").empty())
        refuseFolder(folder);
    shop.store.write([&] {
        for (const schema::Table &table : schema::tables())
            shop.store.execute(QString("DROP TABLE IF EXISTS main.%1").arg(table.name));
        shop.store.execute("PRAGMA user_version=0");
        shop.store.build();
        if (nothing) return;
        steps.say("C資料回覆中請稍後!");
        int done = 0;
        for (const schema::Table &table : schema::tables()) {
            if (!sample) fill(shop.store, table, source);
            steps.advance(++done, int(schema::tables().size()));
        }
        if (sample) loadSample();
        hashClearPasswords(shop.store);
    });
}

int maintenance::removeDuplicateSales(const QString &folder) {
    const auto files = tableFilesIn(QDir(folder));
    const auto sales = files.find(schema::table("outp"));
    return sales == files.end() ? 0 : int(keepFirstOfEach(sales->second, "tradeno"));
}
