#include "core/accounts.h"
#include "framework/forms/form.h"
#include "pos/sales_window.h"
#include "support/report_desk.h"
#include "support/test_sales.h"
#include "trade/goods/goods_code.h"
#include <QPushButton>
#include <QTableView>

namespace {
struct ReturnWindowTest : testing::Test, ReportDesk {
    std::unique_ptr<SalesWindow> screen;

    ReturnWindowTest() {
        TestCashier::stockUp(shop);
        shop.add("usermark", {{"logno", "boss"}, {"smark", 1}});
        shop.settings.set(Setting::staff_verify_password, '0');
        shop.session.user = "amy";
        sell(shop, {{"G1", 5, 100}, {"G2", 1, 300}}, {{"taxmark", 2}, {"crdpay", 300}});
        screen = std::make_unique<SalesWindow>(desk);
    }
    /// By the key of the sales screen and past the manager.
    void inReturns(const std::function<void(QWidget &)> &steps) {
        show(*screen);
        inDialog([&](QWidget &check) {
            type(check, "boss");
            inDialog([&](QWidget &window) {
                QCoreApplication::processEvents();
                steps(window);
            });
            for (QPushButton *button : check.findChildren<QPushButton *>())
                if (button->isDefault()) button->click();
        });
        press(*screen, Qt::Key_3, Qt::AltModifier);
    }
    static void touch(QWidget &window, int row, int column) {
        auto *view = window.findChild<QTableView *>();
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {},
                          view->visualRect(view->model()->index(row, column)).center());
    }
    static void chooseFirstSale(QWidget &window) {
        click(window, "search");
        touch(window, 0, 0);
    }
    Row lastStored() { return shop.store.readOne("SELECT * FROM outp ORDER BY id DESC"); }
};
}

TEST_F(ReturnWindowTest, ReturnsPartOfALineByKeys) {
    shop.store.write([&] { shop.store.execute("UPDATE goods SET gbarcode='96385074' WHERE goodno='G1'"); });
    for (const auto &[setting, value] : {std::pair{Setting::goods_varcode_enabled, "1"},
                                         {Setting::goods_varcode_mode, "1"},
                                         {Setting::goods_varcode_code_start, "1"},
                                         {Setting::goods_varcode_code_len, "8"}})
        shop.settings.set(setting, value);
    inReturns([&](QWidget &window) {
        for (const char *code : {"G1\r", "G2\r", "96385074\r", "9638507400100\r"}) {
            type(window, code);
            QCoreApplication::processEvents();
            EXPECT_EQ(window.findChild<QTableView *>()->model()->rowCount(), 1) << code;
        }
        press(window, Qt::Key_F3);
        type(window, "2\r");
        QCoreApplication::processEvents();
        click(window, "returnLines");
        EXPECT_EQ(shop.messages.last(), "S 未選擇任何一筆做退貨");
        type(window, " ");
        picture(window, "backoutp");
        click(window, "returnLines");
    });
    EXPECT_EQ(shop.messages.last(), "S存檔成功!\n本次退還:現金 200");
    EXPECT_EQ(told(lastStored(), {"tradeno", "mtradeno", "cashpay", "salesno"}), "A00002 A00001 -200 amy");
    EXPECT_EQ(screen->sale()["tradeno"].text(), "A00003");
}

TEST_F(ReturnWindowTest, PutsTheScannedUnitBackOnSaleAndNoOther) {
    for (const Setting on :
         {Setting::goods_serial_enabled, Setting::goods_serial_at_pos, Setting::pos_invoice_default})
        shop.settings.set(on, '1');
    for (const char *serial : {"FRAME-1", "FRAME-2"}) shop.add("pdsn", {{"sno", serial}, {"goodno", "G1"}});
    show(*screen);
    type(*screen, "FRAME-1\rFRAME-2\r");
    press(*screen, Qt::Key_F5);
    inReturns([&](QWidget &window) {
        type(window, "FRAME-2\r");
        QCoreApplication::processEvents();
        ASSERT_EQ(window.findChild<QTableView *>()->model()->rowCount(), 1);
        touch(window, 0, 8);
        click(window, "returnLines");
    });
    EXPECT_TRUE(findCode(shop, "FRAME-1").problem.startsWith("S 此序號已售出"));
    EXPECT_EQ(findCode(shop, "FRAME-2").serial, "FRAME-2");

    // In truth the customer took another one, and the records were corrected.
    const Row scanned = shop.store.find("pdsn", "sno", "FRAME-1");
    shop.add("pdsn", {{"sno", "FRAME-3"}, {"goodno", "G1"}, {"otradeno", scanned["otradeno"]}});
    shop.store.write(
        [&] { shop.store.execute("UPDATE pdsn SET otradeno = '' WHERE sno IN ('FRAME-1', 'FRAME-2')"); });
    inReturns([&](QWidget &window) {
        for (const auto &[code, lines] : {std::pair{"FRAME-1\r", 0}, {"FRAME-3\r", 1}}) {
            type(window, code);
            QCoreApplication::processEvents();
            EXPECT_EQ(window.findChild<QTableView *>()->model()->rowCount(), lines) << code;
        }
        press(window, Qt::Key_Escape);
    });
}

TEST_F(ReturnWindowTest, ReopensOnlyAfterTheSaveAndKeepsFourDigitsOfTheCard) {
    shop.store.write([&] {
        shop.store.execute(
            "CREATE TRIGGER full BEFORE INSERT ON opitem BEGIN SELECT raise(ABORT, 'full'); END");
    });
    inReturns([&](QWidget &window) {
        chooseFirstSale(window);
        inDialog([](QWidget &refund) { static_cast<QDialog &>(refund).accept(); });
        click(window, "reopen");
        EXPECT_TRUE(shop.messages.last().startsWith("S存檔不成功!請重存!"));
        ASSERT_TRUE(window.isVisible());
        press(window, Qt::Key_Escape);
    });
    EXPECT_EQ(screen->sale().lineCount(), 0);

    shop.store.write([&] { shop.store.execute("DROP TRIGGER full"); });
    inReturns([&](QWidget &window) {
        chooseFirstSale(window);
        inDialog([](QWidget &refund) {
            inDialog([](QWidget &card) {
                type(card, "411122223333444");
                click(card, "key5");
                picture(card, "idnoadd");
                type(card, "\r\r");
            });
            click(refund, "card");
            picture(refund, "backpay");
            click(refund, "ok");
        });
        click(window, "reopen");
    });
    EXPECT_EQ(told(lastStored(), {"tradeno", "tamount", "cashpay", "crdpay", "crdno", "cardtype"}),
              "A00002 -800 -500 -300 4445 1");
    EXPECT_EQ(screen->sale().lineCount(), 2);
    EXPECT_EQ(screen->sale().amount(), Decimal(800));
}

TEST_F(ReturnWindowTest, ARefundOfAnotherSumThanWasPaidIsAskedAbout) {
    Row sale = lastStored();
    inDialog([&](QWidget &refund) {
        shop.messages.answers = {Answer::No};
        type(refund, "5000");
        click(refund, "ok");
        EXPECT_EQ(shop.messages.last(), "N退款合計 5,300 與結帳時收的 800 不符,是否繼續");
        ASSERT_TRUE(refund.isVisible());
        refund.findChild<Form *>()->show({{"cashpay", 1000}, {"retcash", 200}, {"crdpay", 0}});
        click(refund, "ok");
    });
    EXPECT_TRUE(desk.with(sale).open("backpay"));
    EXPECT_EQ(told(sale, {"cashpay", "retcash", "crdpay"}), "1000 200 0");
}

TEST_F(ReturnWindowTest, LargeNumbersAreShownWhole) {
    shop.settings.set(Setting::sys_qty_decimals, 2);
    sell(shop, {{"G1", 1200, 850}}, {{"taxmark", 2}, {"discount", 120000}});
    inReturns([&](QWidget &window) {
        click(window, "search");
        picture(window, "backoutp-large");
        const auto *view = window.findChild<QTableView *>();
        for (const int column : {4, 5, 6, 7, 11, 12})
            EXPECT_GE(view->columnWidth(column),
                      view->sizeHintForIndex(view->model()->index(2, column)).width())
                << column;
        press(window, Qt::Key_Escape);
    });
}

TEST_F(ReturnWindowTest, ATouchBesideTheLittleBoxTicksItToo) {
    inReturns([&](QWidget &window) {
        click(window, "search");
        auto *view = window.findChild<QTableView *>();
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {},
                          view->visualRect(view->model()->index(1, 8)).bottomRight() - QPoint(2, 2));
        click(window, "returnLines");
    });
    EXPECT_EQ(lastStored()["cashpay"].number(), Decimal(-300));
}

TEST_F(ReturnWindowTest, AWholeReturnTakesTheSaleWhoseRowWasTouchedLast) {
    const QString second = sell(shop, {{"G3", 1, 40}});
    inReturns([&](QWidget &window) {
        chooseFirstSale(window);
        touch(window, 2, 3);
        EXPECT_EQ(window.findChild<Form *>()->value("tradeno").text(), second);
        touch(window, 0, 3);
        auto *view = window.findChild<QTableView *>();
        const QRect box = view->visualRect(view->model()->index(2, 8));
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, {box.left() + 16, box.center().y()});
        EXPECT_EQ(view->currentIndex().row(), 2);
        inDialog([](QWidget &refund) { click(refund, "ok"); });
        click(window, "returnWhole");
    });
    EXPECT_EQ(lastStored()["mtradeno"].text(), second);
}
