/*
 * Tests how stations share a data folder and how that folder is copied. Presence lets many
 * stations in at once, but grants maintenance through Alone only when no other is in, and makes
 * later arrivals wait while the first looks at the data. The copy tests check that a copy shows
 * one moment of the database and that a failed replacement leaves the earlier copy in place.
 */
#include "store/data_folder.h"
#include "store/presence.h"
#include "store/store.h"
#include "support/test_outside.h"
#include <QDir>
#include <QTemporaryDir>
#include <future>
#include <gtest/gtest.h>

TEST(Presence, MaintenanceWorksAloneOrNotAtAll) {
    const QTemporaryDir folder;
    Presence first(folder.path()), third(folder.path());
    EXPECT_TRUE(first.enter());
    {
        Presence second(folder.path());
        EXPECT_TRUE(second.enter());
        EXPECT_FALSE(Alone(first)) << "the second is still here";
        EXPECT_FALSE(third.beAlone()) << "the refused one has stayed in";
    } // its program ends, however it ends
    {
        // It needs a name to last until the end of the block. The Alone(first) above is a
        // temporary that is gone after its own line.
        const Alone alone(first);
        EXPECT_TRUE(alone);
        EXPECT_FALSE(third.enter());
    }
    EXPECT_TRUE(third.enter());
}

TEST(Presence, AStationThatStartsWaitsForTheFirstOneToLookAtTheData) {
    const QTemporaryDir folder;
    Presence first(folder.path()), second(folder.path());
    // Declared outside the callback because a future from std::async waits in its destructor.
    // Inside, it would wait for the second arrival, which itself waits for the callback to end.
    std::future<bool> arrived;
    EXPECT_TRUE(first.arrive([&] {
        arrived =
            std::async(std::launch::async, [&] { return second.arrive([] { FAIL() << "not the first"; }); });
        EXPECT_EQ(arrived.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
    }));
    ASSERT_TRUE(arrived.valid());
    EXPECT_TRUE(arrived.get());
}

namespace {
struct DataFolderTest : testing::Test {
    QTemporaryDir folder;
    QString data = folder.filePath("data"), copy = folder.filePath("copy");

    QStringList filesOf(const QString &path) { return QDir(path).entryList(QDir::Files); }
};
}

TEST_F(DataFolderTest, CopiesWhileAStationWrites) {
    QDir().mkpath(data);
    Store store(data + "/zaradido.db");
    writeFile(data + "/notes.txt", "x");
    writeFile(data + "/stations.lock", "");
    writeFile(data + "/Thumbs.db", "small pictures");
    Row row = store.blank("stock");
    row.set("stno", "A");
    store.write([&] { store.insert("stock", row); });
    // The copy is made inside the write that adds B, before it is committed, so it must hold A
    // alone.
    store.write([&] {
        row.set("stno", "B");
        store.insert("stock", row);
        copyDataFolder(data, copy);
    });
    EXPECT_EQ(filesOf(copy), QStringList({"notes.txt", "zaradido.db"}));
    EXPECT_EQ(Store(copy + "/zaradido.db").read("SELECT * FROM stock").size(), 1u) << "as of one moment";
}

TEST_F(DataFolderTest, AFailedCopyLeavesTheOldOne) {
    writeFile(copy + "/old.txt", "the week before");
    writeFile(copy + "/20260101_120000/older.txt", "x");
    writeFile(data + "/new.txt", "x");
    writeFile(data + "/zaradido.db", "this is no database, whatever its name says");
    EXPECT_THROW(replaceDataFolder(data, copy), StoreError);
    EXPECT_EQ(filesOf(copy), QStringList("old.txt"));
    QFile::remove(data + "/zaradido.db");
    replaceDataFolder(data, copy);
    EXPECT_EQ(filesOf(copy), QStringList("new.txt"));
    // The subfolder named by a date and time outlives the replacement, while old.txt beside it is
    // gone.
    EXPECT_EQ(QDir(copy).entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("20260101_120000"));
}
