/*
 * Checks what happens when several stations share one data file: which network drives are fit, how
 * a store waits for a lock, when it calls the file damaged, and how a station learns that it was
 * forgotten. The second store of the fixture plays the other station, in the same process and
 * thread.
 */
#include "store/presence.h"
#include "store/shared_drive.h"
#include "store/store.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sqlite3.h>
#include <unistd.h>

namespace {
struct StationsTest : testing::Test {
    QTemporaryDir folder;
    const QString file = folder.filePath("shop.db");
    Store other{file};
};
}

TEST(DriveTest, OnlyAShareThatKeepsItsLocksIsFit) {
    const struct {
        Drive drive;
        const char *named; ///< in the refusal; nullptr for a drive that is fit
    } cases[] = {
        {{"ext4", "rw,relatime"}, nullptr},
        {{"nfs4", "rw,vers=4.2,hard,proto=tcp,local_lock=none"}, nullptr},
        {{"nfs4", "rw,vers=4.2,soft,proto=tcp,local_lock=none"}, "soft"},
        {{"nfs", "rw,vers=3,hard,local_lock=posix"}, "local_lock=posix"},
        {{"cifs", "rw,vers=3.1.1,nobrl"}, "SMB"},
    };
    for (const auto &[drive, named] : cases)
        EXPECT_TRUE(named ? drive.fault().contains(named) : drive.fault().isEmpty())
            << drive.options.toStdString();
    // The folder does not exist, so the answer comes from the mount above it, /proc.
    EXPECT_EQ(Drive::of("/proc/no/such/folder").kind, "proc");
}

TEST_F(StationsTest, ALongWaitIsToldAndTheWorkGoesOnAfterIt) {
    const struct {
        const char *lock; ///< that the other station holds
        bool writes;
    } cases[] = {{"BEGIN EXCLUSIVE", false}, {"BEGIN IMMEDIATE", true}, {"BEGIN", true}};
    for (const auto &[lock, writes] : cases) {
        QString told;
        Store store(file, schema::tables(), {.waiting = [&](bool waiting) {
                        told += waiting ? 'w' : '.';
                        // The other station lets go at the second notice. This has to happen
                        // inside the callback, because the waiting store holds the only thread.
                        if (told == "ww") other.read("COMMIT");
                    }});
        other.read(lock);
        // A plain BEGIN takes no lock until something is read. This read takes the shared lock
        // that keeps the store from committing.
        other.read("SELECT id FROM goods");
        if (writes) store.write([&] { store.insert("goods", {{"goodno", lock}}); });
        EXPECT_EQ(store.read("SELECT id FROM goods WHERE goodno=?", {lock}).size(), size_t(writes));
        EXPECT_EQ(told, "ww.") << lock;
    }
}

TEST_F(StationsTest, OnlyAFileThatIsDamagedIsCalledSo) {
    static int garbled = 0; // reads that a bad network spoils
    sqlite3_vfs *files = sqlite3_vfs_find(nullptr);
    ssize_t (*reading)(int, void *, size_t, off64_t) = [](int from, void *bytes, size_t size, off64_t at) {
        const ssize_t count = pread64(from, bytes, size, at);
        // Spoils whole pages past the first one and counts down just for those, so the header of
        // the file still reads well.
        if (at > 0 && size >= 4096 && garbled > 0 && garbled--) memset(bytes, 0xFF, size);
        return count;
    };
    other.write([&] { other.insert("goods", {{"goodno", "A01"}}); });
    Store store(file);
    const auto problem = [&]() -> QString {
        try {
            return store.find("goods", "goodno", "A01")["goodno"].text();
        } catch (const StoreError &error) {
            return error.words();
        }
    };
    // Loads the table definitions while reads are still good, so the spoiled page is one of goods.
    store.read("SELECT id FROM stock");
    files->xSetSystemCall(files, "pread64", reinterpret_cast<sqlite3_syscall_ptr>(reading));
    // One bad read must be told as a failed transfer, since the same page is good the next time.
    garbled = 1;
    EXPECT_TRUE(problem().startsWith("磁碟讀寫失敗"));
    EXPECT_EQ(problem(), "A01");
    // A change by the other station makes SQLite drop the pages it has cached. Otherwise A01 would
    // come from memory and nothing would be spoiled.
    other.write([&] { other.insert("goods", {{"goodno", "A02"}}); });
    garbled = 1000;
    EXPECT_TRUE(problem().startsWith("資料檔已損壞"));
    // The replaced call serves the whole process; a null pointer brings back SQLite's own.
    files->xSetSystemCall(files, "pread64", nullptr);
}

TEST_F(StationsTest, AStationThatWasForgottenFindsOutBeforeItWrites) {
    Presence till(folder.path());
    ASSERT_TRUE(till.enter());
    till.trusted = {};
    const auto forget = [&] { QFile::remove(folder.filePath("stations.lock")); };
    forget();
    till.confirm();
    EXPECT_FALSE(Presence(folder.path()).beAlone()) << "it has come in again";

    forget();
    Presence office(folder.path());
    ASSERT_TRUE(office.beAlone());
    // Someone was alone in the folder since the till was forgotten, so it may not slip back in as
    // it did above.
    EXPECT_THROW(till.confirm(), std::runtime_error);
    office.enter();
    EXPECT_THROW(till.confirm(), std::runtime_error) << "nor after the maintenance";
}
