/*
 * Drives the sales screen with keys, clicks and scans against a sample shop, then checks the open
 * sale, the stored rows, the printed invoice and the customer display. The fixture builds a fresh
 * shop and window for each test. Dialogs are answered by handlers handed to inDialog before the
 * key that opens them is pressed, so these two steps must keep their order.
 */
#include "core/accounts.h"
#include "devices/real_devices.h"
#include "framework/windowcare.h"
#include "pos/saleswindow.h"
#include "support/windows.h"
#include "trade/sample.h"
#include <QLineEdit>

namespace {
struct SalesWindowTest : testing::Test, TestDesk {
    // The session is filled before the window is built, because the sale that opens with it
    // carries the user: S01, as the shift test expects.
    SalesWindowTest() {
        loadSample(shop);
        shop.session.user = "S01";
        shop.session.shift = "早班";
        window = std::make_unique<SalesWindow>(desk);
        show(*window);
    }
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
    QTemporaryDir papers;
    shop.settings.set(Setting::einv_printer, "file:" + papers.path());
    // Assigns only the Devices part of the shop's devices; whatever the test type adds to it stays
    // as it was.
    static_cast<Devices &>(shop.devices) = realDevices();
    type(*window, "A002\r");
    press(*window, Qt::Key_4, Qt::AltModifier);
    // 90 % of 380 is 342, so 1000 in cash gives 658 back.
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
    EXPECT_FALSE(QDir(papers.path()).entryList({"*.pdf"}).isEmpty()) << "the invoice";
    EXPECT_EQ(window->sale().lineCount(), 0) << "the next sale is open";
    picture(*window, "after");
}

TEST_F(SalesWindowTest, CustomersFollowSaleAndPayment) {
    shop.settings.set(Setting::disp_enabled, true);
    shop.settings.set(Setting::disp_model, '1');
    type(*window, "A002\r");
    const QString price = window->sale().total().text(0), total = "TOTAL:" + price.rightJustified(14);
    QByteArray sent;
    // Each poll appends what has newly arrived, so a text that comes in pieces still matches. The
    // text must stand at the very end: later output makes the wait fail.
    const auto shows = [&](const QString &text) { // the display has a thread of its own
        return QTest::qWaitFor([&] { return (sent += shop.devices.takeSent(1)).endsWith(text.toLatin1()); });
    };
    EXPECT_TRUE(shows("PRICE:" + price.rightJustified(14) + total));
    inDialog([&](QWidget &payment) {
        EXPECT_TRUE(shows(total + QString(20, ' ')));
        type(payment, "1000");
        const QString change = (Decimal(1000) - window->sale().total()).text(0);
        // Each half fills 20 columns: "CA:" and "CH:" take three each, the amounts seven. For 380
        // the change is 620 after four blanks.
        EXPECT_TRUE(shows(total + "CA:   1000CH:" + change.rightJustified(7)));
        press(payment, Qt::Key_Escape);
    });
    press(*window, Qt::Key_F3);
}

TEST_F(SalesWindowTest, TheNextShiftTakesOverTheOpenSale) {
    WindowCare care;
    care.scannerPause = 0;
    qApp->installEventFilter(&care);
    shop.add("usermark", {{"logno", "002"}, {"logid", storedPassword("7")}});
    // The inner handler is registered before Return opens the second dialog. A refused login
    // leaves dialogs standing, and Escape closes them so that the key press can return and the
    // shift can be read.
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
