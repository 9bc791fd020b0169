#include "core/maintenance.h"
#include "store/rows.h"
#include "support/test_shop.h"
#include "trade/inventory/carry_forward.h"
#include "trade/inventory/movements.h"
#include <thread>

namespace {
const QDate early(2024, 12, 1), lastDay(2024, 12, 31), late(2025, 1, 1);

struct StockDocuments : testing::Test {
    TestShop shop;

    /// Of every kind, sound and broken. The stored stock is wrong.
    StockDocuments() {
        for (const char *code : {"A", "BOX", "IDLE"}) shop.add("goods", {{"goodno", code}, {"quantity", 77}});
        for (const char *code : {"A", "A", "IDLE"})
            shop.add("dgoods", {{"stno", "W1"}, {"goodno", code}, {"quantity", 77}});
        shop.add("inp", {{"tradeno", "P1"}, {"stno", "W1"}, {"tradedate", early}, {"tamount", 5}});
        shop.add("ipitem", {{"tradeno", "P1"},
                            {"goodno", "BOX"},
                            {"goodno2", "A"},
                            {"tradeqty", 2},
                            {"wtradeqty", 24},
                            {"tradedate", late}});
        shop.add("ipitem", {{"tradeno", "LOST"}, {"goodno", "GONE"}, {"tradeqty", 3}, {"tradedate", early}});
        sell("S1", lastDay, 5, {{"debtamt", 9}, {"tamount", 9}});
        sell("S2", early, 100, {{"outmark", 1}, {"tamount", 9}});
        sell("S3", early, 100, {{"stmark", 1}});
        sell("S4", late, -1);
        shop.add("opitem", {{"tradeno", "LOST"}, {"goodno", "A"}, {"tradeqty", 100}});
        shop.add("sgoods", {{"tradeno", "C1"}, {"stno", "W1"}, {"datadate", early}});
        for (const char *found : {"0.0005", "0.0005", "-0.002"})
            shop.add("sgitem", {{"tradeno", "C1"},
                                {"stno", "W2"},
                                {"goodno", "A"},
                                {"tradeqty", Decimal::from(QString(found))}});
    }
    void sell(const char *number, QDate day, int quantity, const Row &more = {}) {
        shop.add("outp", joined({{"tradeno", number}, {"stno", "W1"}, {"tradedate", day}}, more));
        shop.add("opitem",
                 {{"tradeno", number}, {"goodno", "A"}, {"tradeqty", quantity}, {"tradedate", early}});
    }
    QString all(const QString &sql) {
        QStringList rows;
        for (const Row &row : shop.store.read(sql)) {
            QStringList values;
            for (int i = 0; i < row.size(); ++i) values << row.at(i).text();
            rows << values.join(':');
        }
        return rows.join(' ');
    }
    QString stock() {
        return all("SELECT stno, goodno, quantity FROM dgoods ORDER BY 1, 2") + " | " +
               all("SELECT quantity FROM goods");
    }
    QString documents() {
        return all(
            "SELECT tradeno FROM inp UNION ALL SELECT tradeno FROM ipitem UNION ALL SELECT tradeno FROM outp "
            "UNION ALL SELECT tradeno FROM opitem UNION ALL SELECT tradeno FROM sgoods "
            "UNION ALL SELECT DISTINCT tradeno FROM sgitem");
    }
    QStringList backups() {
        return QDir(shop.folder.filePath("bak")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    }
    void failOn(const QString &change) {
        shop.store.write([&] {
            shop.store.execute("CREATE TRIGGER broken BEFORE " + change +
                               " BEGIN SELECT RAISE(ABORT, 'disk'); END");
        });
    }
};
}

TEST_F(StockDocuments, TheRebuildCountsWhatTheDocumentsMove) {
    ASSERT_TRUE(rebuildStock(shop.store, shop.settings));
    EXPECT_EQ(stock(), ":GONE:3 W1:A:-4 W1:BOX:2 W2:A:0 | -4 2 0");
    shop.settings.set(Setting::goods_unit_conv, true);
    ASSERT_TRUE(rebuildStock(shop.store, shop.settings));
    EXPECT_EQ(stock(), ":GONE:3 W1:A:20 W2:A:0 | 20 0 0");
}

TEST_F(StockDocuments, ARebuildThatIsStoppedOrFailsChangesNothing) {
    const QString before = stock();
    EXPECT_FALSE(rebuildStock(shop.store, shop.settings, [](double done) { return done < 1; }));
    failOn("UPDATE ON goods");
    EXPECT_THROW(rebuildStock(shop.store, shop.settings), StoreError);
    EXPECT_EQ(stock(), before);
}

TEST_F(StockDocuments, ASaleDuringTheRebuildIsNotLost) {
    std::jthread till;
    const auto sellMeanwhile = [&](double done) {
        if (done < 0.7 || till.joinable()) return true; // the sales have been read
        till = std::jthread([&] {
            Store store(shop.store.file());
            store.write([&] {
                const Row header{{"tradeno", "S9"}, {"stno", "W1"}};
                store.insert("outp", header);
                store.insert("opitem", {{"tradeno", "S9"}, {"goodno", "A"}, {"tradeqty", 10}});
                postStock(store, shop.settings, Document::Sale, store.find("outp", "tradeno", "S9"),
                          Posting::Apply);
            });
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        return true;
    };
    ASSERT_TRUE(rebuildStock(shop.store, shop.settings, sellMeanwhile));
    till.join();
    EXPECT_EQ(stock(), ":GONE:3 W1:A:-14 W1:BOX:2 W2:A:0 | -14 2 0");
}

TEST_F(StockDocuments, ACarryForwardLeavesOpeningPurchasesOfItsLastDay) {
    shop.settings.set(Setting::goods_unit_conv, true);
    shop.settings.set(Setting::num_pur_mode, '3');
    shop.settings.set(Setting::stock_carry_supplier, "OPEN");
    const auto atLastDay = stockByDocuments(shop.store, shop.settings, lastDay);
    const QString stored = stock();
    EXPECT_EQ(unpaidInPurge(shop.store, Purge::CarryForward, lastDay), 2);

    ASSERT_TRUE(purgeDocuments(shop, Purge::CarryForward, lastDay));
    EXPECT_EQ(all("SELECT tradeno, stno, h.tradedate, i.supno, goodno, tradeqty FROM inp h JOIN ipitem i "
                  "USING (tradeno)"),
              "B13120001::2024-12-31:OPEN:GONE:3 B13120002:W1:2024-12-31:OPEN:A:19 "
              "B13120003:W2:2024-12-31:OPEN:A:0");
    EXPECT_TRUE(documents().endsWith("B13120003 S4 S4")) << documents().toStdString();
    EXPECT_TRUE(stockByDocuments(shop.store, shop.settings, lastDay) == atLastDay);
    EXPECT_EQ(stock(), stored);
    ASSERT_EQ(backups(), QStringList("20260316_100000"));
    EXPECT_TRUE(Store(shop.folder.filePath("bak/20260316_100000/zaradido.db")).find("outp", "tradeno", "S1"));
}

TEST_F(StockDocuments, AWarehouseWithManyGoodsGetsSeveralOpeningsAlsoWhereNumbersAreTyped) {
    shop.settings.set(Setting::num_pur_mode, '1');
    shop.settings.set(Setting::num_pur_prefix, "P");
    shop.store.write([&] {
        for (int i = 0; i < 1000; ++i)
            shop.add("sgitem", {{"tradeno", "C1"}, {"stno", "W2"}, {"goodno", QString::number(i)}});
    });
    ASSERT_TRUE(purgeDocuments(shop, Purge::CarryForward, lastDay));
    EXPECT_EQ(all("SELECT tradeno, stno, count(*) AS [lines:count] FROM inp JOIN ipitem USING (tradeno) "
                  "GROUP BY 1"),
              "P00001::1 P00002:W1:2 P00003:W2:999 P00004:W2:2");
}

TEST_F(StockDocuments, APurgeTakesOnlyItsKindAndCustomersKeepTheirPoints) {
    shop.add("ctm", {{"ctmno", "K"}});
    sell("S5", early, 1, {{"ctmno", "K"}, {"addpoint", 7}});
    shop.settings.set(Setting::pts_enabled, true);
    ASSERT_TRUE(purgeDocuments(shop, Purge::Sales, lastDay));
    EXPECT_EQ(documents(), "P1 LOST P1 S4 S4 C1 C1");
    EXPECT_EQ(all("SELECT tradeno, ctmno, addpoint FROM adpoint"), "期初:K:7");
    ASSERT_TRUE(purgeDocuments(shop, Purge::Purchases, lastDay));
    EXPECT_EQ(documents(), "S4 S4 C1 C1");
    EXPECT_EQ(backups().size(), 2);
}

TEST_F(StockDocuments, NothingGoesWithoutRightSolitudeBackupAndAWholeTransaction) {
    const QString before = documents();
    const auto carry = [&] { purgeDocuments(shop, Purge::CarryForward, lastDay); };
    shop.settings.set(Setting::rights_check, true);
    shop.session.rights = "1111011111";
    EXPECT_THROW(carry(), Refusal);
    shop.session.rights = "1111111111";

    Presence other(shop.folder.filePath("data"));
    ASSERT_TRUE(other.enter());
    EXPECT_THROW(carry(), maintenance::InUse);
    other.leave();

    QFile inTheWay(shop.folder.filePath("bak"));
    ASSERT_TRUE(inTheWay.open(QFile::WriteOnly));
    EXPECT_THROW(carry(), std::runtime_error);
    inTheWay.remove();

    EXPECT_FALSE(purgeDocuments(shop, Purge::CarryForward, lastDay, [&](double) { return other.enter(); }))
        << "nobody comes in meanwhile";
    failOn("DELETE ON sgoods");
    try {
        carry();
        ADD_FAILURE();
    } catch (const Refusal &refusal) {
        EXPECT_TRUE(refusal.text().startsWith("S存檔不成功!請重存!(111101)")) << refusal.what();
    }
    EXPECT_EQ(backups(), QStringList()) << "copies of data that are unchanged";
    EXPECT_EQ(documents(), before);
}
