/*
 * Tests the store against a process killed while it writes, a file size limit reached in the
 * middle of a sale, and data without write access. Two of the tests have a second role: Station
 * runs them as another process, where Station::isThis() selects the branch that works on the
 * parent's folder. Because a sale changes three tables in one write, comparing their counts
 * afterwards shows whether part of one was kept.
 */
#include "store/store.h"
#include "support/station.h"
#include <QDir>
#include <QTemporaryDir>
#include <QThread>
#include <csignal>
#include <sys/resource.h>
#include <unistd.h>

namespace {
/// A sale of three lines that takes three pieces from the stock.
void sell(Store &store, const QString &number) {
    store.write([&] {
        store.insert("outp", Row{{"tradeno", number}});
        for (int line = 1; line <= 3; ++line) {
            store.insert("opitem", Row{{"tradeno", number}, {"pkno", line}});
            store.execute("UPDATE goods SET quantity=quantity-? WHERE goodno=?", {Decimal(1), "A01"});
        }
    });
}

/// Every stored sale is whole: its lines are there, and the stock knows of them.
void expectWholeSales(Store &store) {
    const auto count = [&](const char *table) {
        return store.readValue(QString("SELECT count(*) FROM ") + table).integer();
    };
    const qint64 sales = count("outp");
    EXPECT_EQ(count("opitem"), sales * 3);
    // Holds only while A01 starts at 0 and all sales come from sell(): 5 sales need 15 lines and a
    // quantity of -15.
    EXPECT_EQ(store.find("goods", "goodno", "A01")["quantity"].integer(), -3 * sales);
    EXPECT_EQ(store.readValue("PRAGMA integrity_check").text(), "ok");
}
}

TEST(BadDaysTest, AKilledStationLeavesWholeSalesAndTheOthersGoOn) {
    if (Station::isThis()) {
        Store store(Station::folder() + "/shop.db");
        // The loop has no exit, so this process sells until it is killed or a write throws.
        for (int i = 0;; ++i) sell(store, QString("%1%2").arg(getpid() % 100000).arg(i));
    }
    QTemporaryDir folder;
    Store store(folder.filePath("shop.db"));
    store.write([&] { store.insert("goods", Row{{"goodno", "A01"}}); });
    const auto sales = [&] { return store.readValue("SELECT count(*) FROM outp").integer(); };
    for (int round = 0; round < 12; ++round) {
        // The count before the start tells when the new process has stored its first sale. Only
        // then does the delay begin, from 0 in the first round to 7700 microseconds in the last,
        // so the kills fall at different points of its work.
        const qint64 before = sales();
        Station station(folder.path());
        while (station.state() != QProcess::NotRunning && sales() == before) station.waitForFinished(1);
        QThread::usleep(700 * round); // somewhere in a write
        ASSERT_NE(station.state(), QProcess::NotRunning) << station.readAll().toStdString();
        station.kill();
        station.waitForFinished();
        // This connection was open during the kill, so a lock left behind by the dead process
        // would show here.
        sell(store, QString("here%1").arg(round));
        expectWholeSales(store);
    }
}

TEST(BadDaysTest, AFullDiskTakesNothingWithIt) {
    QTemporaryDir folder;
    Store store(folder.filePath("shop.db"));
    store.write([&] { store.insert("goods", Row{{"goodno", "A01"}}); });
    // By default this signal ends the process when a write crosses the limit. Ignored, it lets the
    // write fail with an error instead, which the store can report.
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    rlimit tight = usual;
    // Only the soft limit goes down, so the process may raise it again below. The database file
    // can grow by about 20000 bytes.
    tight.rlim_cur = rlim_t(QFileInfo(store.file()).size() + 20000);
    setrlimit(RLIMIT_FSIZE, &tight);
    int sold = 0;
    bool full = false;
    while (!full && sold < 10000) {
        try {
            sell(store, QString::number(sold));
            ++sold;
        } catch (const StoreError &error) {
            full = true;
            EXPECT_TRUE(QString(error.what()).startsWith("磁碟空間已滿")) << error.code << error.what();
        }
    }
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_TRUE(full);
    // The sale that failed was not added to sold, so equal numbers mean that nothing of it was
    // stored.
    EXPECT_EQ(store.readValue("SELECT count(*) FROM outp").integer(), sold);
    sell(store, "later");
    expectWholeSales(store);
}

TEST(BadDaysTest, DataWithoutWriteAccessAreRefusedAtTheStart) {
    if (Station::isThis()) {
        // Permission bits do not hold back the superuser. A process started as root therefore
        // becomes user 65534 first, to whom the ReadOther bits set below apply.
        ASSERT_TRUE(geteuid() != 0 || setuid(65534) == 0) << "the superuser may write anywhere";
        for (const char *file : {"/shop.db", "/none.db"}) {
            try {
                Store store(Station::folder() + file);
                ADD_FAILURE() << "opened " << file;
            } catch (const StoreError &error) {
                EXPECT_TRUE(QString::fromUtf8(error.what()).startsWith("資料無法寫入")) << error.what();
            }
        }
        return;
    }
    QTemporaryDir folder;
    { Store store(folder.filePath("shop.db")); }
    QFile::setPermissions(folder.filePath("shop.db"), QFile::ReadOwner | QFile::ReadOther);
    QFile::setPermissions(folder.path(),
                          QFile::ReadOwner | QFile::ExeOwner | QFile::ReadOther | QFile::ExeOther);
    EXPECT_TRUE(Station(folder.path()).finishedWell());
    // Without write permission on the folder, QTemporaryDir could not remove the files in it.
    QFile::setPermissions(folder.path(), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}
