#include "pos/sales_window.h"
#include "receipts/reprint.h"
#include "support/report_desk.h"
#include "support/test_outside.h"
#include "support/test_sales.h"
#include "trade/sample/sample.h"
#include <QPushButton>

namespace {
struct HistoryTest : testing::Test, ReportDesk {
    HistoryTest() {
        loadSample(shop);
        shop.settings.set(Setting::einv_printer, "file:" + papers);
    }
    void useReceiptPrinter() {
        shop.settings.set(Setting::prt_receipt1_enabled, true);
        shop.settings.set(Setting::prt_receipt1_name, "file:" + papers);
    }
    Row sellWithInvoice() {
        TestCashier cashier(shop);
        cashier.scan("A002");
        cashier.pay();
        return cashier.save().header;
    }
    bool marked(const Row &sale) {
        return shop.store.find("outp", "tradeno", sale["tradeno"])["prtmark"].on();
    }
};
}

TEST_F(HistoryTest, AfterAPowerCutTheLastSaleIsFoundAndPrintedAgain) {
    useReceiptPrinter();
    for (int i = 0; i < 160; ++i)
        sell(shop, {{"A001", 1, 35}, {"A003", 1, 20}}); // more than are listed at once
    const Row last = sellWithInvoice();
    const QString number = last["tradeno"].text(), invoice = last["recpno"].text();
    SalesWindow screen(desk);
    screen.setModal(true);
    show(screen);

    QString found;
    inDialog([&](QWidget &query) {
        click(query, "load");
        found = told(query.findChild<RowList *>()->rows().back(), {"tradeno", "recpno"});
        click(query, "exitbtn");
    });
    press(screen, Qt::Key_F6);
    ASSERT_EQ(found, number + ' ' + invoice);

    show(screen);
    inDialog([&](QWidget &history) {
        press(history, Qt::Key_End);
        picture(history, "lookoutph");
        press(history, Qt::Key_I, Qt::AltModifier);
        EXPECT_TRUE(QTest::qWaitFor([&] { return marked(last); }));
        EXPECT_TRUE(takePapers().contains(invoice.left(2) + '-' + invoice.mid(2)));

        press(history, Qt::Key_Home);
        for (QPushButton *button : history.findChildren<QPushButton *>())
            if (button->text() == "最後") QTest::mouseClick(button, Qt::LeftButton);
        QTest::mouseClick(history.findChild<QWidget *>("receipt"), Qt::LeftButton);
        EXPECT_TRUE(takePapers().contains(number));
        press(history, Qt::Key_Return);
    });
    press(screen, Qt::Key_B, Qt::AltModifier);
    EXPECT_TRUE(marked(last));
    EXPECT_EQ(shop.messages.asked, QStringList());
}

TEST_F(HistoryTest, ACustomerWithoutSalesHasNone) {
    sell(shop, {{"A001", 1, 35}});
    TestCashier cashier(shop);
    cashier.sale.set("ctmno", "C0002");
    desk.with(cashier.sale).open("lookoutph");
    EXPECT_EQ(shop.messages.last(), "S 目前尚無歷史資料");
}

TEST_F(HistoryTest, AnInvoiceKeepsThePeriodOfItsOwnBook) {
    const Row sale = sellWithInvoice();
    shop.clock.time = shop.clock.time.addMonths(2);
    InvoiceBooks(shop).buy({"ZZ", "0", "49"});
    reprintInvoice(shop, sale["tradeno"].text());
    EXPECT_TRUE(holds(takePapers(), {"115年03-04月"}));

    shop.messages.answers = {Answer::No};
    reprintInvoice(shop, sale["tradeno"].text());
    EXPECT_EQ(shop.messages.last(), "Y已列印過發票,是否繼續?");
    EXPECT_EQ(takePapers(), "");
}

TEST_F(HistoryTest, OnlyTheFirstProofPassesForTheOriginal) {
    const QString number = sellWithInvoice()["tradeno"].text();
    shop.store.write([&] { shop.store.execute("UPDATE outp SET transmk = 1 WHERE tradeno = ?", {number}); });
    reprintInvoice(shop, number);
    EXPECT_FALSE(takePapers().contains("補印"));
    EXPECT_TRUE(holds(shop.messages.last(), {"請重新轉檔"})) << "its file says that it isn't printed";
    shop.messages.answers = {Answer::Yes};
    reprintInvoice(shop, number);
    EXPECT_EQ(shop.messages.last(), "Y已列印過發票,是否繼續?");
    EXPECT_TRUE(holds(takePapers(), {"電子發票證明聯補印"}));
}

TEST_F(HistoryTest, AnInvoiceThatIsVoidedOrDonatedStaysOffPaperAndACarrierIsAskedFor) {
    const QString number = sellWithInvoice()["tradeno"].text();
    const auto change = [&](const Row &fields) {
        const Row before = shop.store.find("outp", "tradeno", number);
        Row after = before;
        after.take(fields);
        shop.store.write([&] { shop.store.update("outp", before, after); });
    };
    change({{"outmark", 1}});
    EXPECT_TRUE(holds(refusalOf([&] { reprintInvoice(shop, number); }), {"已經作廢"}));
    change({{"outmark", 0}, {"donamark", 1}, {"loveid", "919"}});
    EXPECT_TRUE(holds(refusalOf([&] { reprintInvoice(shop, number); }), {"已經捐贈"}));
    change({{"donamark", 0}, {"loveid", ""}, {"carryid", "/ABC+123"}});
    shop.messages.answers = {Answer::No};
    reprintInvoice(shop, number);
    EXPECT_EQ(takePapers(), "");
    shop.messages.answers = {Answer::Yes};
    reprintInvoice(shop, number);
    EXPECT_TRUE(takePapers().contains("電子發票證明聯"));
}

TEST_F(HistoryTest, WhatIsNotPrintedSaysWhyAndSetsNoMark) {
    const Row sale = sellWithInvoice();
    const QString number = sale["tradeno"].text(), plain = sell(shop, {{"A001", 1, 35}});
    EXPECT_EQ(refusalOf([&] { reprintReceipt(shop, number); }), "S 尚未啟用結帳單印表機");
    EXPECT_TRUE(holds(refusalOf([&] { reprintReceipt(shop, "elsewhere"); }), {"沒有此筆銷貨"}));
    EXPECT_TRUE(holds(refusalOf([&] { reprintInvoice(shop, plain); }), {"沒有開立發票"}));
    shop.settings.set(Setting::einv_printer, "no such printer");
    EXPECT_TRUE(holds(refusalOf([&] { reprintInvoice(shop, number); }), {"no such printer"}));
    shop.store.write([&] { shop.store.execute("UPDATE recpseq SET rphead2 = 'QQ', rphead3 = 'QQ'"); });
    EXPECT_TRUE(holds(refusalOf([&] { reprintInvoice(shop, number); }), {"發票本"}));
    EXPECT_FALSE(marked(sale));
}

TEST_F(HistoryTest, AReceiptMergesItsLinesAndAddsNoCharge) {
    const QString number = sell(shop, {{"A001", 1, 100}, {"A001", 2, 100}}, {{"ctmno", "C0002"}});
    shop.store.write([&] {
        shop.store.execute("UPDATE outp SET addpoint = ?", {3});
        shop.store.execute("UPDATE ctm SET pointqty = ?", {40});
    });
    useReceiptPrinter();
    for (const Setting on : {Setting::prt_receipt_merge_lines, Setting::prt_slip_format,
                             Setting::pos_service_charge, Setting::pos_slip_service_charge})
        shop.settings.set(on, true);
    shop.settings.set(Setting::pos_service_charge_pct, "10");
    reprintReceipt(shop, number);
    const QString paper = takePapers();
    EXPECT_TRUE(holds(paper, {"100 300", "總計 300", "剩餘點數"}));
    EXPECT_FALSE(paper.contains("本次加點"));

    reprintReceipt(shop, sell(shop, {{"A001", 1, 100}}, {{"ctmno", "C0001"}}));
    EXPECT_FALSE(takePapers().contains("剩餘點數")) << "the points of all walk-in customers";
}

TEST_F(HistoryTest, AReceiptIsPrintedAgainAsNarrowAsTheRoll) {
    useReceiptPrinter();
    shop.settings.set(Setting::prt_receipt1_small, true);
    writeFile(shop.folder.filePath("rpt/rpoutfmtgs.json"),
              R"({"detail": {"height": 8, "items": [{"text": "narrow", "width": 40, "height": 6}]}})");
    reprintReceipt(shop, sell(shop, {{"A001", 1, 35}}));
    EXPECT_EQ(takePapers(), "narrow");
}
