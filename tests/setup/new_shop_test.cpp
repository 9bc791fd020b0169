/*
 * Sets up an empty shop through its windows, from the first account to settings, staff, rights and
 * one article, then signs in as the cashier, sells that article and examines the stored sale and
 * the printed e-invoice. Order matters, since later steps pick or name what earlier ones stored,
 * and the settings are read anew before the sale. Steps for a window are registered before the key
 * or push that opens it. The last part runs pdftoppm, zbarimg and openssl, which have to be
 * installed.
 */
#include "all_windows.h"
#include "devices/real_devices.h"
#include "home/sign_in.h"
#include "home/start.h"
#include "setup/settings_desk.h"
#include "support/output_of.h"
#include <QCheckBox>

namespace {
using User = const SettingsUser &;

/// Walks the steps of "Setting up your own shop" in the README, by windows only.
struct NewShopTest : testing::Test, TestDesk {
    TestCare care;
    // 32 hexadecimal digits, the 16 bytes that AES-128 takes. The settings window and openssl get
    // the same key, or the seals couldn't match.
    const QString key = "00112233445566778899AABBCCDDEEFF";

    NewShopTest() {
        windows = allWindows();
        // Only the printer is taken from the real devices, because the test reads the PDF it
        // leaves in the shop's folder. The other devices stay those of the test desk.
        shop.devices.openPrinter = realDevices(shop.folder).openPrinter;
    }

    static void settings(User menu, const char *entry, const std::function<void(User)> &steps) {
        // Registered first; the push at the end opens the window in which the steps run.
        asUser([&](User user) {
            steps(user);
            user.save();
        });
        menu.push(entry);
    }
    /// Adds a record in the window behind a menu entry. With `row` it starts in a list.
    void add(User menu, const char *entry, const std::function<void(User)> &steps, int row = -1) {
        asUser([&](User user) {
            // The list comes up on Alt+A, so its steps have to be waiting before that key is
            // pressed.
            if (row >= 0)
                asUser([row](User list) {
                    for (int i = 0; i < row; ++i) press(list.window, Qt::Key_Down);
                    press(list.window, Qt::Key_Return);
                });
            press(user.window, Qt::Key_A, Qt::AltModifier);
            steps(user);
            // For the question after saving whether to go on. It is set after the steps, so that
            // they can't use it up.
            shop.messages.answers = {Answer::No};
            press(user.window, Qt::Key_F3);
            user.cancel();
        });
        menu.push(entry);
    }

    void setUpSettings(User menu) {
        settings(menu, "公司抬頭", [](User user) { user.enter("title", "小麥烘焙"); });
        // The store W1 has to exist before the next window names it as the default store.
        add(menu, "庫別資料", [](User user) { type(user.window, "W1\rShop"); });
        settings(menu, "前檯參數", [](User user) {
            user.enter("titleno", "01");
            user.enter("idno", "12345675");
            user.enter("titlename", "小麥烘焙坊");
            user.choose("tax_default_kind", "內含");
            user.enter("tax_rate", "5");
            user.enter("pos_default_store", "W1");
            user.choose("staff_verify_password", "驗證帳號+密碼");
        });
        settings(menu, "進階參數", [&](User user) {
            user.push("電子發票");
            user.choose("einv_enabled", "啟動");
            user.choose("einv_print_format", "電子發票格式");
            user.enter("cpyaeskey", key);
            // The printer list opens on the click below; its last entry is taken.
            asUser([](User printers) {
                printers.push("最後");
                printers.save();
            });
            user.click("einv_printer_pick");
            user.push("權限精靈");
            user.choose("rights_enabled", "啟動");
        });
    }

    void addRecords(User menu) {
        add(menu, "班別資料", [](User user) { user.enter("schname", "早班"); });
        add(menu, "員工資料", [](User user) { type(user.window, "E1\rOwner"); });
        add(menu, "員工資料", [](User user) { type(user.window, "E2\rAmy"); });
        // The logid is what is typed as the password at sign-in, as "two" is for E2 below.
        const auto manager = [](User user) {
            user.enter("logid", "one");
            user.push("管理人員");
        };
        const auto cashier = [](User user) {
            user.enter("logid", "two");
            user.push("不可調整");
            // Alt+X opens the window with the cashier's limits. Blanks are removed from a copy of
            // each caption before the comparison, so the caption itself stays as it is. The tick
            // clicked here is the one that sell() tests with Alt+5.
            asUser([](User limits) {
                for (QCheckBox *function : limits.window.findChildren<QCheckBox *>())
                    if (function->text().remove(u' ').endsWith("贈品")) function->click();
                limits.cancel();
            });
            press(user.window, Qt::Key_X, Qt::AltModifier);
        };
        // The row picks from the staff list: 0 is E1, 1 is E2. Both have to be stored by now.
        add(menu, "帳號與權限", manager, 0);
        add(menu, "帳號與權限", cashier, 1);
        add(menu, "商品資料", [](User user) {
            user.enter("goodno", "B1");
            user.enter("goodname", "吐司");
            user.enter("listprice", "105");
        });
    }

    void sell(QWidget &screen) {
        QCoreApplication::processEvents();
        // The nested steps enter an invoice book of fifty numbers, AB12345600 to AB12345649. The
        // sale takes the first, which the PDF's file name shows later.
        asUser([](User books) {
            inDialog([](QWidget &book) { type(book, "AB\r12345600\r12345649\r"); });
            books.push("購買設定");
        });
        press(screen, Qt::Key_K, Qt::AltModifier);
        type(screen, "B1\r");
        // Emptied so that the count below covers only the attempt to give something away. That one
        // message stays first in the list, which is why the check after the payment looks from the
        // second on.
        shop.messages.asked.clear();
        press(screen, Qt::Key_5, Qt::AltModifier);
        EXPECT_EQ(shop.messages.asked.size(), 1) << "she may give nothing away";
        inDialog([](QWidget &payment) {
            type(payment, "200");
            press(payment, Qt::Key_F3);
        });
        press(screen, Qt::Key_F3);
        EXPECT_EQ(shop.messages.asked.mid(1), QStringList());
        press(screen, Qt::Key_F9);
    }
};
}

TEST_F(NewShopTest, IsSetUpByWindowsAndSellsWithAnEInvoice) {
    // The first start asks for an account, and its password is typed twice. The second start
    // further down has no such steps.
    inDialog([](QWidget &window) {
        SettingsUser{window}.enter("account", "boss");
        type(window, "\rpw\rpw\r\r");
    });
    ASSERT_TRUE(startShop(desk));
    {
        // The block ends this sign-in window before the settings are replaced and the cashier gets
        // a window of her own.
        SignInWindow home(desk);
        show(home);
        asUser([&](User menu) {
            setUpSettings(menu);
            addRecords(menu);
            menu.cancel();
        });
        type(home, "boss\rpw");
        press(home, Qt::Key_F5);
    }

    shop.settings = Settings(shop.path); // the next start
    ASSERT_TRUE(startShop(desk));
    SignInWindow home(desk);
    show(home);
    // F2 brings up the choice of shift, and Return takes the only one, 早班.
    inDialog([](QWidget &shifts) { press(shifts, Qt::Key_Return); });
    press(home, Qt::Key_F2);
    inDialog([&](QWidget &screen) { sell(screen); });
    type(home, "E2\rtwo\r");

    const Row sale = shop.store.readOne("SELECT * FROM outp");
    ASSERT_TRUE(sale);
    EXPECT_EQ(sale["salesno"].text() + sale["schno"].text() + sale["stno"].text(), "E2早班W1");
    // The price of 105 includes 5 percent tax: 105 / 1.05 is 100, which leaves 5.
    EXPECT_EQ(sale["tax2"].number(), Decimal(5));

    const QString paper = shop.folder.filePath("pdf/AB12345600.pdf"), dots = shop.folder.filePath("page");
    const QString printed = textOfPdf(paper);
    for (const char *line : {"小麥烘焙坊", "115年03-04月", "AB-12345600"})
        EXPECT_TRUE(printed.contains(line)) << printed.toStdString();
    // Draws the page in black and white at 203 dots per inch, so the codes have to be readable at
    // that coarseness. With -singlefile the name gets no page number and is exactly `dots` plus
    // ".png".
    outputOf("pdftoppm", {"-r", "203", "-mono", "-png", "-singlefile", paper, dots});
    const QString codes = outputOf("zbarimg", {"-q", "--raw", "-Sbinary", dots + ".png"}).trimmed();
    // Read from the stored sale, as the test can't know this code beforehand.
    const QString random = sale["chkcode"].text();
    // openssl works out the seal on its own from the invoice number and the random code, so a
    // mistake in the shop's encryption can't cancel itself out.
    const QString seal =
        outputOf("openssl",
                 {"enc", "-aes-128-cbc", "-K", key, "-iv", "0EDF25C93A28D7B5FF5E45DA42F8A1B8", "-base64"},
                 ("AB12345600" + random).toLatin1())
            .trimmed();
    // Number, date, random code, the amounts in hexadecimal, buyer, seller.
    const QString head = "AB12345600"
                         "1150316" +
                         random +
                         "00000069"
                         "00000069"
                         "00000000"
                         "12345675";
    // The date 1150316 is 16 March of the year 115, which is 2026, and 00000069 is the price: 6 *
    // 16 + 9 = 105.
    EXPECT_TRUE(codes.contains(head + seal)) << codes.toStdString();
}
