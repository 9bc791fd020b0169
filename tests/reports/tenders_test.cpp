/*
 * Takes the tenders from the table tenders(), so that a new entry is tested without a change here.
 * The first test pays one sale with each tender, looks it up in the day summary, checks its points
 * and returns the whole sale. The second gives the tenders that can be renamed a name of their own
 * and searches two windows for it.
 */
#include "aftercare/window_list.h"
#include "reports/day_summary.h"
#include "reports/window_list.h"
#include "support/test_desk.h"
#include "support/test_sales.h"
#include "trade/stored_sale/refund.h"
#include "trade/stored_sale/returns.h"
#include <QLabel>
#include <QTableView>

/// One that the report or the return didn't know would be missing in the drawer.
TEST(Tenders, EachIsReportedEarnsItsPointsAndIsGivenBack) {
    for (const TenderFacts &tender : tenders()) {
        SCOPED_TRACE(tender.word);
        // A fresh shop for each tender, so that the day's sums hold this one sale and nothing of
        // the tender before.
        TestShop shop;
        TestCashier::stockUp(shop);
        shop.add("ctm", {{"ctmno", "C1"}});
        for (const Setting setting : {Setting::pts_enabled, Setting::pts_earn_mode, Setting::pts_earn_points})
            shop.settings.set(setting, "1");
        // A sale of 100 against a step of 100 dollars and 1 point, so whatever earns points here
        // earns exactly one.
        shop.settings.set(Setting::pts_earn_dollars, "100");
        // A summary without the tender's line reads as zero. That fails the check for 100 after
        // the sale, yet is accepted after the return, where the sum has to be back at zero.
        const auto reported = [&] {
            const Rows rows = daySummary(shop, shop.clock.today()).rows;
            const auto line = std::ranges::find(rows, QString(tender.word) + "金額",
                                                [](const Row &row) { return row["rem"].text(); });
            return line == rows.end() ? Decimal() : (*line)["amount"].number();
        };
        const QString sale =
            sell(shop, {{"G1", 1, 100}}, {{"ctmno", "C1"}, {"taxmark", 2}, {tender.field, 100}});
        EXPECT_EQ(reported(), 100);
        EXPECT_EQ(shop.store.find("outp", "tradeno", sale)["addpoint"].number(), tender.excluded ? 1 : 0);

        const Row returned = returnWholeSale(shop, {"boss", "S1"}, wholeSaleToReturn(shop, sale));
        EXPECT_EQ(tenderedIn(returned), -100);
        // Only the discount leaves the refund text empty.
        EXPECT_EQ(refundText(shop.settings, {returned}).isEmpty(), tender.tender == Tender::Discount);
        EXPECT_EQ(reported(), Decimal());
    }
}

TEST(Tenders, BearTheShopsOwnNamesInTheWindowsThatListThem) {
    TestDesk test;
    addAftercareWindows(test.windows);
    addSalesReports(test.windows);
    QStringList names;
    // The tender's field name serves as the shop's own name for it. The settings are written
    // before the windows open below.
    for (const TenderFacts &tender : tenders())
        if (tender.ownName) test.shop.settings.set(*tender.ownName, names.emplace_back(tender.field));
    for (const char *window : {"chkgoods2", "outpadj"}) {
        QStringList captions;
        // A name may stand in a label or in a column heading, so both are gathered. The steps are
        // handed over before desk.open, which opens the window they work in.
        inDialog([&](QWidget &opened) {
            for (const auto *label : opened.findChildren<QLabel *>()) captions << label->text();
            if (const auto *list = opened.findChild<QTableView *>())
                for (int column = 0; column < list->model()->columnCount(); ++column)
                    captions << list->model()->headerData(column, Qt::Horizontal).toString();
            press(opened, Qt::Key_Escape);
        });
        test.desk.open(window);
        for (const QString &name : names)
            EXPECT_TRUE(captions.contains(name)) << window << ' ' << name.toStdString();
    }
}
