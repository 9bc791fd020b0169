#include "support/test_sales.h"
#include "trade/customers/ledger.h"
#include "trade/inventory/carry_forward.h"
#include "trade/inventory/movements.h"
#include "trade/invoice/einvoice_files.h"
#include "trade/sale/add_goods.h"
#include "trade/sample/sample.h"

namespace {
/// Every field of every row, except those that tell the time of day.
QStringList contentOf(Store &store, std::initializer_list<const char *> statements) {
    static const std::set<std::string> clockFields{"tradetime", "btime"};
    QStringList texts;
    for (const char *sql : statements)
        for (const Row &row : store.read(sql)) {
            QString &text = texts.emplace_back();
            for (int at = 0; at < row.size(); ++at)
                if (!clockFields.contains(row.name(at))) text += row.at(at).text() + '|';
        }
    return texts;
}

struct SampleHistory : testing::Test {
    TestShop shop;
    Store &store = shop.store;
    qint64 count(const QString &rows, const Values &values = {}) {
        return store.readValue("SELECT count(*) FROM " + rows, values).integer();
    }
};

struct SampleHistoryAt : SampleHistory, testing::WithParamInterface<const char *> {};
}

TEST_P(SampleHistoryAt, IsASoundShopThatSellsOn) {
    shop.clock.time = QDateTime::fromString(GetParam(), Qt::ISODate);
    const QDate today = shop.clock.today();
    loadSampleWithHistory(shop);

    EXPECT_EQ(count("dgoods WHERE quantity<0"), 0);
    EXPECT_EQ(count("ctm WHERE pointqty<0 OR prepay<0"), 0);
    EXPECT_EQ(count("opitem WHERE tradeqty>0 AND (saleprice<=cost OR cost=0)"), 0);
    EXPECT_EQ(count("outp WHERE tradedate>?1 OR tradedate=?1 AND tradetime>?2",
                    {today, shop.clock.now().toString("HH:mm")}),
              0);
    EXPECT_EQ(count("inp WHERE paydate>?", {today}), 0);
    EXPECT_EQ(
        told(store.read("SELECT DISTINCT schno FROM outp WHERE tradedate=? ORDER BY id", {today}), {"schno"}),
        "早班, 晚班");
    for (const TenderFacts &tender : tenders())
        EXPECT_GT(count(QString("outp WHERE tradedate=? AND outmark=0 AND %1>0").arg(tender.field), {today}),
                  0)
            << tender.field;
    EXPECT_TRUE(shop.log.entries().empty());

    // The next start finds the book of today's period, and goes on after today's last invoice.
    TestShop next(shop.path);
    next.clock.time = shop.clock.time;
    const qint64 last = store.readValue("SELECT max(recpno) AS recpno FROM outp").text().mid(2).toLongLong();
    TestCashier cashier(next);
    for (int scans = 0; scans < 2; ++scans) addGoods(next, cashier.sale, "A001", EntryRules::typed());
    EXPECT_EQ(cashier.sale.lineCount(), 1);
    stampPayment(next, cashier.sale);
    EXPECT_EQ(cashier.save().header["recpno"].text(), "ZZ" + QString::number(last + 1));
}

INSTANTIATE_TEST_SUITE_P(Days, SampleHistoryAt,
                         testing::Values("2027-01-01T00:00", "2026-05-01T07:30", "2028-02-29T23:59",
                                         "2026-08-01T12:00"));

TEST_F(SampleHistory, TheRebuildAndBothRecomputesChangeNothingBeforeOrAfterACarryForward) {
    loadSampleWithHistory(shop);
    const auto balances = [&] {
        return contentOf(store, {"SELECT goodno, quantity FROM goods ORDER BY goodno",
                                 "SELECT stno, goodno, quantity FROM dgoods ORDER BY stno, goodno",
                                 "SELECT ctmno, pointqty, prepay FROM ctm ORDER BY ctmno"});
    };
    const QStringList before = balances();
    ASSERT_GT(count("ctm WHERE pointqty>0 AND prepay>0"), 0);
    const auto recomputed = [&] {
        EXPECT_TRUE(rebuildStock(store, shop.settings));
        for (Balance balance : {Balance::Points, Balance::Prepaid})
            EXPECT_TRUE(recomputeBalances(store, balance, "C0001", "C9999"));
        return balances();
    };
    EXPECT_EQ(recomputed(), before);

    shop.settings.set(Setting::rights_check, false);
    for (const int daysAgo : {20, 5, 0}) { // each takes up the opening entries of the one before
        const qint64 sales = count("outp");
        ASSERT_TRUE(purgeDocuments(shop, Purge::CarryForward, shop.clock.today().addDays(-daysAgo)));
        EXPECT_LT(count("outp"), sales);
        EXPECT_EQ(recomputed(), before) << daysAgo;
    }
}

TEST_F(SampleHistory, IsTheSameAllDay) {
    TestShop later;
    later.clock.time = shop.clock.time.addSecs(9 * 3600);
    const auto documentsOf = [](TestShop &each) {
        loadSampleWithHistory(each);
        return contentOf(each.store, {"SELECT * FROM outp ORDER BY id", "SELECT * FROM opitem ORDER BY id",
                                      "SELECT * FROM ipitem ORDER BY id"});
    };
    EXPECT_TRUE(documentsOf(shop) == documentsOf(later));
}

TEST_F(SampleHistory, ItsInvoicesSayThatTheyAreMadeUpAndGoNowhereByThemselves) {
    loadSampleWithHistory(shop);
    const QString sale = store.readValue("SELECT tradeno FROM outp WHERE donamark=1").text();
    EXPECT_THROW(recptranxml(shop, sale, InvoiceMessage::Issue), std::runtime_error);

    shop.settings.set(Setting::einv_issue_export_path, shop.path);
    recptranxml(shop, sale, InvoiceMessage::Issue);
    QFile file(shop.folder.entryInfoList({"C0401*.xml"}).value(0).filePath());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.readAll().contains("(範例)</Name>"));
}
