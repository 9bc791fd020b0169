#include "core/accounts.h"
#include "devices/real_devices.h"
#include "framework/widgets/window_care.h"
#include "pos/sales_lines.h"
#include "pos/sales_window.h"
#include "support/test_desk.h"
#include "trade/sample.h"
#include <QLineEdit>
#include <QTableView>

namespace {
struct SalesWindowTest : testing::Test, TestDesk {
    SalesWindowTest() {
        loadSample(shop);
        care.scannerPause = 0; // a test types faster than any scanner
        qApp->installEventFilter(&care);
        shop.devices.openPrinter = realDevices(shop.folder).openPrinter;
        shop.session.user = "S01";
        shop.session.shift = "早班";
        window = std::make_unique<SalesWindow>(desk);
        window->setModal(true);
        show(*window);
    }
    WindowCare care;
    std::unique_ptr<SalesWindow> window;
};
}

TEST_F(SalesWindowTest, SellsWhatIsScannedAndTouched) {
    picture(*window, "sale-empty");
    const Row goods = shop.store.readOne("SELECT * FROM goods WHERE gbarcode<>'' ORDER BY goodno");
    type(*window, goods["gbarcode"].text() + "\r");
    ASSERT_EQ(window->sale().lineCount(), 1);
    EXPECT_EQ(window->sale().line(0).code(), goods["goodno"].text());
    QTest::mouseClick(window->findChild<QWidget *>("Thobj3"), Qt::LeftButton);
    EXPECT_EQ(window->sale().lineCount(), 2);
    EXPECT_EQ(QApplication::focusWidget()->objectName(), "Stextbox4") << "a scan after a touch must arrive";
    picture(*window, "sale");
}

TEST_F(SalesWindowTest, TakesAThousandDollarsAndStoresTheSale) {
    type(*window, "A002\r");
    press(*window, Qt::Key_4, Qt::AltModifier);
    type(*window, "90\r"); // the customer pays 90 %
    ASSERT_EQ(window->sale().total(), Decimal(342));

    inDialog([](QWidget &payment) {
        type(payment, "1000");
        picture(payment, "payment");
        press(payment, Qt::Key_F3);
    });
    press(*window, Qt::Key_F3);
    EXPECT_EQ(shop.messages.asked, QStringList());
    const Row stored = shop.store.readOne("SELECT * FROM outp");
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored["tamount"].number(), Decimal(342));
    EXPECT_EQ(stored["cashpay"].number(), Decimal(1000));
    EXPECT_EQ(stored["retcash"].number(), Decimal(658));
    EXPECT_EQ(stored["recpno"].text().size(), 10);
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM opitem").integer(), 2);
    EXPECT_FALSE(QDir(shop.folder.filePath("invoices")).entryList({"*.pdf"}).isEmpty()) << "the invoice";
    EXPECT_EQ(window->sale().lineCount(), 0) << "the next sale is open";
    picture(*window, "after");
}

TEST_F(SalesWindowTest, AShopMayNumberItsSalesByHand) {
    shop.settings.set(Setting::num_sales_mode, '1');
    press(*window, Qt::Key_F10);
    for (const char *typed : {"B7\r", "B7\rB8\r"}) { // the second time B7 is refused
        type(*window, "A002\r");
        press(*window, Qt::Key_F5);
        type(*window, typed);
        press(*window, Qt::Key_F5);
    }
    EXPECT_EQ(shop.messages.asked, QStringList("S 此編號已存在檔內"));
    EXPECT_EQ(shop.store.readValue("SELECT group_concat(tradeno) FROM outp").text(), "B7,B8");
}

TEST_F(SalesWindowTest, CustomersFollowSaleAndPayment) {
    shop.settings.set(Setting::disp_enabled, true);
    shop.settings.set(Setting::disp_model, '1');
    type(*window, "A002\r");
    const QString price = window->sale().total().text(0), total = "TOTAL:" + price.rightJustified(14);
    QByteArray sent;
    const auto shows = [&](const QString &text) { // the display has a thread of its own
        return QTest::qWaitFor([&] { return (sent += shop.devices.takeSent(1)).endsWith(text.toLatin1()); });
    };
    EXPECT_TRUE(shows("PRICE:" + price.rightJustified(14) + total));
    inDialog([&](QWidget &payment) {
        EXPECT_TRUE(shows(total + QString(20, ' ')));
        type(payment, "1000");
        const QString change = (Decimal(1000) - window->sale().total()).text(0);
        EXPECT_TRUE(shows(total + "CA:   1000CH:" + change.rightJustified(7)));
        press(payment, Qt::Key_Escape);
    });
    press(*window, Qt::Key_F3);
}

TEST_F(SalesWindowTest, TheNextShiftTakesOverTheOpenSale) {
    shop.add("usermark", {{"logno", "002"}, {"logid", storedPassword("7")}});
    const auto change = [&](const QString &keys) {
        inDialog([&](QWidget &dialog) {
            inDialog([&](QWidget &check) {
                type(check, keys);
                if (check.isVisible()) press(check, Qt::Key_Escape);
            });
            press(dialog, Qt::Key_Return);
            if (dialog.isVisible()) press(dialog, Qt::Key_Escape);
        });
        press(*window, Qt::Key_H, Qt::AltModifier);
        return shop.session.shift;
    };
    EXPECT_EQ(change("002\r7\r\r"), "早班");
    EXPECT_EQ(shop.messages.last(), "S 請輸入正確的登入資訊或班別有誤,無法換班");
    EXPECT_EQ(window->sale()["salesno"].text(), "S01");
    EXPECT_EQ(change("002\r7\rnight\r"), "night");
    EXPECT_EQ(window->sale()["salesno"].text(), "002");
    EXPECT_EQ(window->sale()["schno"].text(), "night");
}

TEST_F(SalesWindowTest, StatusWordsGiveEntriesTheirMeaning) {
    const Decimal one = shop.store.find("goods", "goodno", "A001")["listprice"].number(); // 35
    const struct {
        const char *what;
        std::function<void()> keys;
        Decimal total;
    } cases[] = {
        {"10 % off the sale", [&] { press(*window, Qt::Key_4, Qt::AltModifier), type(*window, "90\r"); }, 63},
        {"an amount off", [&] { press(*window, Qt::Key_9, Qt::AltModifier), type(*window, "20\r"); }, 50},
        {"more than the sale", [&] { press(*window, Qt::Key_9, Qt::AltModifier), type(*window, "71\r"); },
         70},
        {"half price for a line", [&] { press(*window, Qt::Key_8, Qt::AltModifier), type(*window, "50\r"); },
         36},
        {"5 off each unit", [&] { press(*window, Qt::Key_7, Qt::AltModifier), type(*window, "5\r"); }, 60},
        {"a gift", [&] { press(*window, Qt::Key_5, Qt::AltModifier); }, 0},
        {"line 1 leaves", [&] { press(*window, Qt::Key_F7), type(*window, "1\r"); }, 0},
        {"3 units of line 1", [&] { press(*window, Qt::Key_F8), type(*window, "1\r3\r\r\r"); }, 105},
        {"another price", [&] { press(*window, Qt::Key_F8), type(*window, "1\r\r30\r\r"); }, 60},
        {"a quantity that is refused",
         [&] {
             press(*window, Qt::Key_F8), type(*window, "1\r9999999999999\r\r\r");
             press(*window, Qt::Key_Escape);
         },
         70},
        {"no such line", [&] { press(*window, Qt::Key_F8), type(*window, "7\r"); }, 70},
        {"a code that waits is sold",
         [&] {
             type(*window, "A001");
             inDialog([](QWidget &payment) { press(payment, Qt::Key_Escape); });
             press(*window, Qt::Key_F3);
         },
         105},
    };
    for (const auto &each : cases) {
        SCOPED_TRACE(each.what);
        press(*window, Qt::Key_F10);
        shop.messages.asked.clear();
        type(*window, "A001\rA001\r");
        ASSERT_EQ(window->sale().total(), one * 2);
        each.keys();
        EXPECT_EQ(window->sale().total(), each.total) << shop.messages.last().toStdString();
    }
}

TEST_F(SalesWindowTest, AScanIsGoodsWhateverIsBeingTyped) {
    const auto scan = [&](QWidget &front, const QString &code) {
        QTest::qWait(220);
        care.scannerPause = 200; // the machine may be busy
        type(front, code + "\r");
        care.scannerPause = 0;
    };
    const auto startChange = [&] {
        press(*window, Qt::Key_F8);
        type(*window, "1\r");
    };
    shop.settings.set(Setting::pos_quick_goods, "MISC");
    const struct {
        const char *what;
        std::function<void()> keys;
        Decimal total;
    } cases[] = {
        {"a quantity", [&] { startChange(), scan(*window, "A003"); }, 35 + 45},
        {"a quantity half typed", [&] { startChange(), type(*window, "2"), scan(*window, "A003"); }, 70 + 45},
        {"a price", [&] { startChange(), type(*window, "\r9"), scan(*window, "A003"); }, 9 + 45},
        {"a quantity in its own window",
         [&] {
             shop.settings.set(Setting::pos_qty_window_mode, '1');
             inDialog([&](QWidget &change) { type(change, "2"), scan(change, "A003"); });
             startChange();
         },
         70 + 45},
        {"a discount",
         [&] { press(*window, Qt::Key_4, Qt::AltModifier), scan(*window, "A003"), type(*window, "50\r"); },
         40},
        {"the kind of a line",
         [&] {
             auto *lines = window->findChild<QTableView *>("Xbrowse1");
             const QModelIndex kind = lines->model()->index(0, SalesLines::Kind);
             lines->edit(kind);
             type(*window, "x"), scan(*window, "A003");
             EXPECT_EQ(kind.data().toString(), "x");
         },
         35 + 45},
        {"a price for the goods without a code",
         [&] {
             shop.settings.set(Setting::pos_quick_input, '2');
             press(*window, Qt::Key_Escape);
             type(*window, "12\r"), scan(*window, "1001");
         },
         35 + 12 + 7},
    };
    shop.add("goods", {{"goodno", "1001"}, {"listprice", 7}});
    for (const auto &each : cases) {
        SCOPED_TRACE(each.what);
        press(*window, Qt::Key_F10);
        type(*window, "A001\r");
        each.keys();
        EXPECT_EQ(window->sale().total(), each.total) << shop.messages.last().toStdString();
        EXPECT_EQ(QApplication::focusWidget()->objectName(), "Stextbox4");
    }
}

TEST_F(SalesWindowTest, KeysMoveThroughTheLines) {
    const auto after = [&](std::initializer_list<Qt::Key> keys) {
        for (const Qt::Key key : keys) press(*window, key);
        return window->sale().current();
    };
    EXPECT_EQ(after({Qt::Key_PageUp, Qt::Key_Down}), -1) << "nothing there yet";
    for (int i = 1; i <= 12; ++i) type(*window, QString("A%1\r").arg(i, 3, 10, QChar('0')));
    EXPECT_EQ(after({Qt::Key_Up, Qt::Key_Up}), 9);
    EXPECT_EQ(after({Qt::Key_PageUp, Qt::Key_PageUp}), 0);
    EXPECT_GT(after({Qt::Key_PageDown}), 4);
    EXPECT_EQ(after({Qt::Key_PageDown, Qt::Key_PageDown}), 11);
}

TEST_F(SalesWindowTest, GoodsThatNeedWhatIsMissingAreNotSold) {
    shop.settings.set(Setting::scale_enabled, true);
    shop.settings.set(Setting::sys_custom_feature, '!');
    shop.add("goods", {{"goodno", "TEA"}, {"listprice", 50}, {"weightmk", 1}});
    shop.add("goods", {{"goodno", "SET"}, {"listprice", 90}, {"bommark", 1}});
    for (const char *code : {"TEA", "SET"}) {
        type(*window, QString(code) + "\r");
        EXPECT_TRUE(shop.messages.last().contains("尚未提供")) << code;
        EXPECT_EQ(window->sale().lineCount(), 0) << code;
    }
}

TEST_F(SalesWindowTest, AFailedSaveKeepsThePaidSaleForAnotherTry) {
    type(*window, "A001\r");
    shop.store.write([&] {
        shop.store.execute(
            "CREATE TRIGGER broken BEFORE INSERT ON opitem BEGIN SELECT RAISE(ABORT, 'no disk'); END");
    });
    inDialog([](QWidget &payment) { type(payment, "100\r"); });
    press(*window, Qt::Key_F3);
    EXPECT_TRUE(shop.messages.last().startsWith("S存檔不成功")) << shop.messages.last().toStdString();
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM outp").integer(), 0);
    ASSERT_EQ(window->sale().lineCount(), 1);

    shop.store.write([&] { shop.store.execute("DROP TRIGGER broken"); });
    inDialog([](QWidget &payment) { type(payment, "\r"); });
    press(*window, Qt::Key_F3);
    const Row stored = shop.store.readOne("SELECT * FROM outp");
    ASSERT_TRUE(stored) << shop.messages.asked.join("/").toStdString();
    EXPECT_EQ(stored["cashpay"].number(), Decimal(100)) << "what was typed before";
    EXPECT_EQ(stored["retcash"].number(), Decimal(65));
}

TEST_F(SalesWindowTest, ACancelledPaymentLeavesTheSaleAsItWas) {
    shop.settings.set(Setting::tax_default_kind, '0');
    shop.settings.set(Setting::pos_noinvoice_tax, '0');
    shop.settings.set(Setting::pos_service_charge, true);
    shop.settings.set(Setting::pos_service_charge_pct, "10");
    shop.settings.set(Setting::pos_service_charge_goods, "SERVICE");
    press(*window, Qt::Key_F10);
    type(*window, "A002\r");
    const Row before = window->sale().header();
    ASSERT_EQ(window->sale().total(), Decimal(399)) << "with 5 % tax";
    inDialog([&](QWidget &payment) {
        EXPECT_EQ(window->sale().total(), Decimal(439)) << "and 10 % service charge";
        press(payment, Qt::Key_3, Qt::AltModifier);
        EXPECT_EQ(window->sale().total(), Decimal(418)) << "no invoice, no tax";
        type(payment, "500");
        press(payment, Qt::Key_F10);
    });
    press(*window, Qt::Key_F3);
    for (const char *field : {"amount", "tax", "tamount", "taxmark", "cashpay", "retcash"})
        EXPECT_EQ(window->sale()[field], before[field]) << field;
    EXPECT_EQ(window->sale().lineCount(), 1);
}

TEST_F(SalesWindowTest, HeldSalesComeBackFromTheirList) {
    addHeldList(windows);
    type(*window, "A001\r");
    press(*window, Qt::Key_O, Qt::AltModifier);
    ASSERT_EQ(window->sale().lineCount(), 0);
    inDialog([](QWidget &list) { type(list, "\r"); });
    QTest::mouseClick(window->findChild<QWidget *>("Shape34"), Qt::LeftButton);
    EXPECT_EQ(window->sale().lineCount(), 1);
    QTest::mouseClick(window->findChild<QWidget *>("Shape34"), Qt::LeftButton);
    EXPECT_EQ(shop.messages.last(), "S 查無保留資料");
}

TEST_F(SalesWindowTest, ReturnsNeedAnEmptySaleAndAManager) {
    int returns = 0;
    QString returned;
    windows.add("backoutp", [&](const Desk &, const Values &) {
        ++returns;
        return std::optional<Value>(returned);
    });
    shop.settings.set(Setting::staff_verify_password, '0');
    shop.add("usermark", {{"logno", "S01"}});
    shop.add("usermark", {{"logno", "S02"}, {"smark", 1}});
    const auto returnGoods = [&](const QString &account) {
        if (!account.isEmpty()) inDialog([&](QWidget &check) { type(check, account + "\r"); });
        QTest::mouseClick(window->findChild<QWidget *>("Shape39"), Qt::LeftButton);
    };
    type(*window, "A001\r");
    returnGoods({});
    EXPECT_EQ(shop.messages.last(), "S 有消費明細,故不可做作廢");
    inDialog([](QWidget &payment) { type(payment, "35\r"); });
    press(*window, Qt::Key_F3);
    returnGoods("S01");
    EXPECT_EQ(shop.messages.last(), "S 非管理者權限,無法進入後檯");
    EXPECT_EQ(returns, 0);
    returned = shop.store.readValue("SELECT tradeno FROM outp").text();
    returnGoods("S02");
    EXPECT_EQ(returns, 1);
    EXPECT_EQ(window->sale().total(), Decimal(35)) << "the returned sale is open again";
}
