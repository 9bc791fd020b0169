/*
 * Checks how an installation opens after a save was broken off, after a backup was copied over its
 * data file, and without its data. For a real crash a test runs a second process through Station.
 * That process enters the same test body, so the branch for Station::isThis() must come before all
 * else; it ends in dieInASave. The parent then changes the files and opens the folder again.
 */
#include "home/installation.h"
#include "store/data_folder.h"
#include "support/station.h"
#include "support/test_shop.h"
#include <sqlite3.h>
#include <unistd.h>

namespace {
void addGoods(Store &store, int count) {
    store.write([&] {
        for (int i = 0; i < count; ++i) store.insert("goods", {{"goodno", QString::number(i)}});
    });
}

/// Ends the process when three pages of a save are in the data file.
void dieInASave(Store &store, bool spills) {
    // SQLite takes a plain function pointer, so the lambda can't capture anything and keeps its
    // count in a static variable.
    ssize_t (*dying)(int, const void *, size_t, off64_t) = [](int file, const void *bytes, size_t size,
                                                              off64_t at) {
        static int pages = 0;
        // The link in /proc tells which file is written. The journal's name ends in "-journal", so
        // its writes aren't counted. Three pages get through and the fourth write ends the
        // process.
        if (QFile::symLinkTarget(QString("/proc/self/fd/%1").arg(file)).endsWith("zaradido.db") &&
            ++pages > 3)
            _exit(0);
        return pwrite64(file, bytes, size, at);
    };
    sqlite3_vfs *files = sqlite3_vfs_find(nullptr);
    files->xSetSystemCall(files, "pwrite64", reinterpret_cast<sqlite3_syscall_ptr>(dying));
    if (spills) store.read("PRAGMA cache_size=5"); // pages are written before the commit
    store.write([&] { store.execute("UPDATE goods SET goodname='half stored'"); });
    // Reached only if the save needed no more than three pages; the exit code then differs from
    // the 0 above.
    _exit(1);
}
}

TEST(InstallationTest, AJournalUndoesItsOwnSaveAndNeverTouchesARestoredBackup) {
    TestMessages messages;
    if (Station::isThis()) {
        Installation till(Station::folder(), messages);
        dieInASave(till.shop.store, Station::folder().endsWith("spills"));
    }
    for (const QByteArray name : {"commits", "spills", "tears"})
        for (const bool restored : {false, true}) {
            QTemporaryDir top;
            const QString folder = top.filePath(name), data = folder + "/data/zaradido.db";
            {
                // The block closes this installation before the second process opens the same
                // folder.
                Installation till(folder, messages);
                addGoods(till.shop.store, 300);
                // The backup is taken between the two additions, so it holds 300 rows and the live
                // data 1000. The count at the end tells which of the two was opened.
                copyDataFolder(folder + "/data", top.filePath("backup"));
                addGoods(till.shop.store, 700);
            }
            ASSERT_TRUE(Station(folder).finishedWell());
            // A journal with content shows that the process died within its save.
            ASSERT_GT(QFileInfo(data + "-journal").size(), 0);
            if (QFile file(data); name == "tears") { // the power went while the header was written
                ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.write(QByteArray(100, '\0')) == 100);
            }
            if (restored) {
                ASSERT_TRUE(QFile::remove(data) && QFile::copy(top.filePath("backup/zaradido.db"), data));
            }

            Installation till(folder, messages);
            Store &store = till.shop.store;
            EXPECT_EQ(store.readValue("PRAGMA integrity_check").text(), "ok") << name.data() << restored;
            // Goods renamed by the broken save would be missing from this count.
            EXPECT_EQ(store.readValue("SELECT count(*) FROM goods WHERE goodname=''").integer(),
                      restored ? 300 : 1000);
        }
}

TEST(InstallationTest, TheJournalOfOneRestoredBackupNeverTouchesAnotherOfTheSameSize) {
    TestMessages messages;
    if (Station::isThis()) dieInASave(Installation(Station::folder(), messages).shop.store, false);
    QTemporaryDir top;
    const QString folder = top.filePath("shop"), data = folder + "/data/zaradido.db";
    const auto restore = [&](const QString &day) {
        return QFile::remove(data) && QFile::copy(top.filePath(day + "/zaradido.db"), data);
    };
    {
        Installation till(folder, messages);
        Store &store = till.shop.store;
        addGoods(store, 300);
        for (const char *day : {"mon", "tue"}) {
            // Both names have three letters, so the two backups differ in content but not in size.
            store.write([&] { store.execute("UPDATE goods SET unit=?", {day}); });
            copyDataFolder(folder + "/data", top.filePath(day));
        }
    }
    ASSERT_TRUE(restore("mon"));
    ASSERT_TRUE(Station(folder).finishedWell());
    // The journal left by the save on "mon" now lies beside the data of "tue" and must not be
    // played back into it.
    ASSERT_TRUE(restore("tue"));
    Installation till(folder, messages);
    EXPECT_EQ(till.shop.store.readValue("PRAGMA integrity_check").text(), "ok");
    EXPECT_EQ(till.shop.store.find("goods", "goodno", "7")["unit"].text(), "tue");
}

TEST(InstallationTest, SettingsWithoutTheirDataStopTheStart) {
    TestMessages messages;
    QTemporaryDir folder;
    // The temporary installation is closed at the end of the statement, before its data folder is
    // removed.
    Installation(folder.path(), messages).shop.settings.save();
    ASSERT_TRUE(QDir(folder.filePath("data")).removeRecursively());
    EXPECT_THROW(Installation(folder.path(), messages), std::runtime_error);
    // A refused start must not leave an empty data folder behind, which would look like a new
    // shop.
    EXPECT_FALSE(QDir(folder.filePath("data")).exists());
}
