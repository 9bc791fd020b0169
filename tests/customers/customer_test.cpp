/*
 * Drives the customer windows with simulated keys and then checks the stored rows, the code that a
 * query returns or the question that was asked. Each test puts its rows into the store, hands
 * inDialog the work for the next window and then calls desk.open, whose outcome is checked once
 * the window has gone. The work has to be queued first because the window is already running when
 * open is called.
 */
#include "all_windows.h"
#include "framework/kinds/record_window.h"
#include "support/test_desk.h"
#include "trade/sample/sample.h"

namespace {
struct CustomerTest : testing::Test, TestDesk {
    CustomerTest() {
        windows = allWindows();
        shop.settings.set(Setting::ui_no_continue_after_save, true);
    }
};
}

TEST_F(CustomerTest, ASaleMeanwhileKeepsItsPoints) {
    shop.add("ctm", {{"ctmno", "C1"}, {"pointqty", 10}, {"prepay", 500}});
    inDialog([&](QWidget &window) {
        press(window, Qt::Key_E, Qt::AltModifier);
        type(window, "Ann");
        // Moves the balance in the store while the window is still editing the record it read with
        // 10 points. The save must therefore write back the name but not its old copy of the
        // points: 10 + 5 has to stay 15.
        shop.store.write([&] { shop.store.execute("UPDATE ctm SET pointqty=pointqty+?", {Decimal(5)}); });
        press(window, Qt::Key_F3);
        press(window, Qt::Key_Escape);
    });
    desk.open("ctm");
    const Row customer = shop.store.find("ctm", "ctmno", "C1");
    EXPECT_EQ(customer["ctmname"].text(), "Ann");
    EXPECT_EQ(customer["pointqty"].number(), 15);
    EXPECT_EQ(customer["prepay"].number(), 500);
}

TEST_F(CustomerTest, IsFoundByWhatIsKnown) {
    // The two rows differ just enough to tell the matches apart: 2700 is found inside 02-2700,
    // card 12 matches the start of 12AB but not 312, and year 67 is 1978 (67 + 1911).
    shop.add("ctm",
             {{"ctmno", "C1"}, {"tel1", "02-2700"}, {"birthdate", QDate(1978, 3, 12)}, {"membno", "12AB"}});
    shop.add("ctm",
             {{"ctmno", "C2"}, {"tel1", "02-2701"}, {"birthdate", QDate(1978, 3, 13)}, {"membno", "312"}});
    // Typed into code, phone, name, address, birth date, card and category; "" when nobody is found.
    const struct {
        const char *window, *typed, *found;
    } cases[] = {{"ctmsfmt", "\r2700\r", "C1"},       {"ctmsfmt", "\r\r\r\r67.3.13\r", "C2"},
                 {"ctmsfmt", "\r\r\r\r\r12\r", "C1"}, {"ctmsfmt", "\r9\r", ""},
                 {"ctmsfmt", "C2\t2700\r", "C2"},     {"ctmsfmt2", "2\r", "C2"}};
    for (const auto &c : cases) {
        inDialog([&](QWidget &dialog) { type(dialog, c.typed); });
        // A query that returns nothing becomes an empty text here, so it can be compared with the
        // table like a found code.
        EXPECT_EQ(desk.open(c.window).value_or(Value()).text(), c.found) << c.window << c.typed;
    }
}

TEST_F(CustomerTest, Opens) {
    loadSample(shop);
    for (Setting on : {Setting::mail_enabled, Setting::sms_enabled, Setting::staff_comm_enabled,
                       Setting::staff_comm_show_rate, Setting::pts_show_referrer})
        shop.settings.set(on, true);
    for (const double scale : {1.0, 1.125}) {
        theme::apply(*qApp, scale);
        for (const char *name : {"ctm", "seekctm", "ctmsfmt", "ctmsfmt2", "ctmcopy"}) {
            inDialog([&](QWidget &window) {
                if (dynamic_cast<RecordWindow *>(&window))
                    window.resize(scale > 1 ? QSize(1920, 1080) : QSize(1024, 768));
                // Lets the resize and the layout take effect before the picture is taken.
                QCoreApplication::processEvents();
                picture(window, QString(name) + (scale > 1 ? "-wide" : ""));
                press(window, Qt::Key_Escape);
            });
            desk.open(name);
        }
    }
}

TEST_F(CustomerTest, DeletingNamesWhatIsStillOpen) {
    shop.add("ctm", {{"ctmno", "C1"}, {"pointqty", 7}, {"prepay", 1295}});
    shop.add("outp", {{"tradeno", "S1"}, {"ctmno", "C1"}, {"tamount", 258}});
    for (const char *question :
         {"N此客戶尚有預收餘額 1,295、點數 7、未收帳款 258,是否確定刪除?", "N是否確定刪除?"}) {
        // The answer must be waiting before the button asks. No keeps the customer in the store,
        // so the second round can ask again.
        shop.messages.answers = {Answer::No};
        inDialog(
            [&](QWidget &window) { dynamic_cast<RecordWindow &>(window).press("delbtn"), window.close(); });
        desk.open("ctm");
        EXPECT_EQ(shop.messages.last(), question);
        // With balances and open sales gone, the second round expects the plain question.
        shop.store.write([&] {
            shop.store.execute("UPDATE ctm SET pointqty = 0, prepay = 0");
            shop.store.execute("DELETE FROM outp");
        });
    }
}
