/*
 * Runs one whole sale by keyboard and mouse, from the password to the printed pages, and compares
 * the stored rows and the text of the PDF files. The steps on the sale screen are handed over
 * before the sign-in is typed, since that is what opens the screen.
 */
#include "all_windows.h"
#include "core/accounts.h"
#include "devices/real_devices.h"
#include "home/sign_in.h"
#include "support/output_of.h"
#include "support/test_desk.h"
#include "trade/sample/sample.h"

static QString printed(const QString &file) { return textOfPdf(file).simplified(); }

TEST(CashierTest, SellsFromTheSignInToThePrintedPages) {
    TestDesk till;
    TestShop &shop = till.shop;
    till.windows = allWindows();
    loadSample(shop);
    TestCare care;
    const QString papers = shop.folder.filePath("papers");
    // Takes the real printers, which write to files here, so the pages can be read back as text.
    shop.devices.openPrinter = realDevices(shop.folder).openPrinter;
    shop.settings.set(Setting::einv_printer, "file:" + papers);
    shop.add("usermark", {{"logno", "amy"}, {"logid", storedPassword("a")}});
    const QString barcode = shop.store.find("goods", "goodno", "A001")["gbarcode"].text(); // 35 each

    SignInWindow home(till.desk);
    show(home);
    inDialog([&](QWidget &screen) {
        QCoreApplication::processEvents();  // nobody is as fast as to scan before the focus has moved
        type(screen, barcode + "\rA002\r"); // 380
        QTest::mouseClick(screen.findChild<QWidget *>("Thobj3"), Qt::LeftButton); // 30
        press(screen, Qt::Key_F8);
        type(screen, "1\r3\r\r\r"); // three of the first
        press(screen, Qt::Key_4, Qt::AltModifier);
        // Ninety percent of 3 x 35 + 380 + 30 = 515 would be 463.5. The discount is rounded to 52,
        // which leaves 463, and 1000 in cash gives 537 back.
        type(screen, "90\r");
        inDialog([](QWidget &payment) {
            type(payment, "1000");
            press(payment, Qt::Key_F3);
        });
        press(screen, Qt::Key_F3);
        press(screen, Qt::Key_F9);
    });
    type(home, "amy\ra\r");
    EXPECT_EQ(shop.messages.asked, QStringList());

    const Row sale = shop.store.readOne("SELECT * FROM outp");
    ASSERT_TRUE(sale);
    EXPECT_EQ(sale["salesno"].text(), "amy");
    EXPECT_EQ(sale["tamount"].number(), Decimal(463)); // 515 - 52
    EXPECT_EQ(sale["retcash"].number(), Decimal(537));
    QStringList lines;
    for (const Row &line : shop.store.read("SELECT * FROM opitem ORDER BY line_no"))
        lines << line["goodno"].text() + " " + line["tradeqty"].number().text(0);
    // Looks at the first three lines only; what follows them isn't compared.
    EXPECT_EQ(lines.mid(0, 3), QStringList({"A001 3", "A002 1", "A004 1"}));

    const QString number = sale["recpno"].text();
    const QString invoice = printed(papers + "/" + number + ".pdf");
    EXPECT_TRUE(invoice.contains(number.left(2) + "-" + number.mid(2))) << invoice.toStdString();
    EXPECT_TRUE(invoice.contains("總計 463")) << invoice.toStdString();
    // The details are a second document, told apart from the invoice by the -2 in its name.
    const QString details = printed(papers + "/" + number + "-2.pdf");
    EXPECT_TRUE(details.contains("105 TX")) << details.toStdString();
    EXPECT_TRUE(details.contains("現金 1,000 找零 537")) << details.toStdString();
}
