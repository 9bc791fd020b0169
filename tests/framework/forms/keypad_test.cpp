/*
 * Works the touch keypad of a record window, alone and mixed with the keyboard. With the target
 * EntryLine the touched keys gather in a line of their own, which goes into the current field when
 * it is taken back, when another field is touched or when the record is saved. The tests follow
 * that path: open the window, start adding or editing, touch a field, touch keys, then look at the
 * line, the form or the stored record. With the target Focus the erasing key works in the field
 * itself.
 */
#include "framework/forms/form.h"
#include "framework/forms/keypad.h"
#include "framework/kinds/record_window.h"
#include "framework/widgets/key.h"
#include "support/test_desk.h"
#include <QLineEdit>

namespace {
using namespace field;

struct KeypadTest : testing::Test, TestDesk {
    const RecordSpec spec{
        .name = "goods",
        .title = "商品",
        .table = "goods",
        .key = "goodno",
        .fields = {section("基本資料"), key("商品代號", "goodno"), text("商品名稱", "goodname"),
                   number("標準售價", "listprice"), date("建檔日期", "datadate"),
                   text("商品規格", "spec").phrases("備註片語")},
        .list = {{"商品代號", "goodno", 10}, {"商品名稱", "goodname", 20}},
        .keypad = KeypadSpec{.words = {"中班", "晚班", "夜班"}},
    };
    // Declared last and so destroyed first, ahead of the spec and of the desk it was built with.
    std::unique_ptr<RecordWindow> window;

    // Changes a copy, so the shared spec stays as it is. A second call replaces the window: the
    // new one is built before the old one is destroyed.
    void open(KeypadSpec::Target target) {
        RecordSpec its = spec;
        its.keypad->target = target;
        window = std::make_unique<RecordWindow>(desk, its);
        // Has to come before show, since Qt doesn't change the modality of a window that is
        // already visible.
        window->setModal(true);
        show(*window);
    }
    /// Touches keys, given with blanks between them.
    void touch(const QString &keys) {
        for (const QString &key : keys.split(' ')) {
            // Keys are found by object name: "7" is key7, and "letter" alone has a name of its
            // own. A missing or hidden key ends this call through ASSERT_TRUE, but the test goes
            // on after it. Two blanks in a row would ask for a key without a name.
            auto *button = window->findChild<Key *>(key == "letter" ? "albtn" : "key" + key);
            ASSERT_TRUE(button && button->isVisible()) << key.toStdString();
            QTest::mouseClick(button, Qt::LeftButton);
        }
    }
    void touchField(const char *name) {
        QTest::mouseClick(window->form().editor(name), Qt::LeftButton);
        QCoreApplication::processEvents();
    }
    QLineEdit &entry() { return *window->findChild<QLineEdit *>("stextbox1"); }
};
}

TEST_F(KeypadTest, ARecordIsMadeByTouchAlone) {
    open(KeypadSpec::EntryLine);
    EXPECT_FALSE(entry().isVisible());
    QTest::mouseClick(window->commands().findChild<QWidget *>("newbtn"), Qt::LeftButton);
    // The letter key adds an A after a digit and repeats a letter that is already there. So 701
    // becomes 701A, A+ makes it 701B, and the second touch gives 701BB.
    touch("7 0 1 letter A+ letter 取回");
    touchField("goodname");
    // The arrow erases the dash just added, which leaves the word and the @.
    touch("中班 － ← @ 取回");
    touchField("listprice");
    EXPECT_EQ(entry().text(), "");
    touch("1 2 . 5 取回");
    touchField("datadate");
    touch("1 1 5 . 3 . 1 6");
    picture(*window, "keypad");
    touch("取回");
    // The answer has to lie ready before the save that asks for it.
    shop.messages.answers = {Answer::No};
    QTest::mouseClick(window->commands().findChild<QWidget *>("savebtn"), Qt::LeftButton);
    const Row stored = shop.store.find("goods", "goodno", "701BB");
    ASSERT_TRUE(stored);
    EXPECT_EQ(stored["goodname"].text(), "中班@");
    EXPECT_EQ(stored["listprice"].number().text(), "12.5");
    EXPECT_EQ(stored["datadate"].date(), QDate(2026, 3, 16));
    EXPECT_FALSE(entry().isVisible());
}

// Touching a field again marks its content for replacing, so 35 gives way to 45 and doesn't become
// 3545. A touch on the line itself does the same, and 6 replaces 45.
TEST_F(KeypadTest, ATouchedNumberIsReplaced) {
    const TestCare care;
    open(KeypadSpec::EntryLine);
    window->press("newbtn");
    touchField("listprice");
    type(*window, "35");
    touchField("listprice");
    touch("4 5");
    EXPECT_EQ(entry().text(), "45");
    QTest::mouseClick(&entry(), Qt::LeftButton);
    touch("6 取回");
    EXPECT_EQ(window->form().value("listprice").number(), 6);
}

TEST_F(KeypadTest, ThePhrasesAreThoseOfTheFieldsCaption) {
    // Both lists hand back their second argument at once. Whichever the key opens, the line then
    // shows what it was called with: the caption of the field, not the name given to phrases.
    for (const char *list : {"seekphra", "lookphrase"})
        windows.add(list,
                    [](const Desk &, const Values &arguments) { return std::optional(arguments.at(1)); });
    open(KeypadSpec::EntryLine);
    window->press("newbtn");
    touchField("spec");
    touch("片語");
    EXPECT_EQ(entry().text(), "商品規格");
}

TEST_F(KeypadTest, LettersStepWithinTheAlphabet) {
    open(KeypadSpec::EntryLine);
    press(*window, Qt::Key_A, Qt::AltModifier);
    // A+ and A- change only a letter at the end and stop at Z and A, so AZ, B7 and an empty line
    // stay as they are. Blanks are dropped on the way: "X B" with A- gives XA, and " 12 " with a
    // colon gives "12:".
    const struct {
        const char *text, *keys, *result;
    } cases[] = {{"AB", "A+ letter", "ACC"}, {"AZ", "A+", "AZ"}, {"A", "A-", "A"}, {"abc", "A+ A-", "abc"},
                 {"X B", "A-", "XA"},        {"B7", "A+", "B7"}, {"", "A+", ""},   {" 12 ", ":", "12:"}};
    for (const auto &c : cases) {
        entry().setText(c.text);
        touch(c.keys);
        EXPECT_EQ(entry().text(), c.result) << c.text;
    }
}

TEST_F(KeypadTest, AFieldTakesWhatItCanHold) {
    open(KeypadSpec::EntryLine);
    press(*window, Qt::Key_A, Qt::AltModifier);
    // A number keeps the part that can be read, 12.5 of 12.5kg, and text without a number or date
    // leaves the field empty. A code of 23 digits is cut to the 20 that fit.
    const struct {
        const char *field, *text, *result;
    } cases[] = {{"listprice", "12.5kg", "12.5"},
                 {"listprice", "kg", ""},
                 {"datadate", "soon", ""},
                 {"goodno", "12345678901234567890123", "12345678901234567890"}};
    for (const auto &c : cases) {
        touchField(c.field);
        entry().setText(c.text);
        touch("取回");
        EXPECT_EQ(window->form().value(c.field).text(), c.result) << c.text;
        EXPECT_TRUE(window->form().editor(c.field)->hasFocus());
    }
    touchField("listprice");
    // Unlike a code, a number that is too long isn't cut, as that would change its value. The form
    // refuses it and returns to the field, and the line still holds all the digits for correcting.
    entry().setText("4710088410037");
    touch("取回");
    touchField("goodname");
    EXPECT_EQ(shop.messages.last(), "S數字超過欄位長度");
    EXPECT_TRUE(window->form().editor("listprice")->hasFocus());
    EXPECT_EQ(entry().text(), "4710088410037");
}

// Code 7 is already on file. Having come through the line must not spare it the test for
// duplicates, and the focus has to return to the code.
TEST_F(KeypadTest, ACodeTakenBackIsTestedLikeATypedOne) {
    shop.add("goods", {{"goodno", "7"}});
    open(KeypadSpec::EntryLine);
    press(*window, Qt::Key_A, Qt::AltModifier);
    touch("7 取回");
    touchField("goodname");
    EXPECT_EQ(shop.messages.last(), "W此編號已存在檔內");
    EXPECT_TRUE(window->form().editor("goodno")->hasFocus());
}

TEST_F(KeypadTest, BackspaceMayWorkInTheField) {
    for (const auto target : {KeypadSpec::EntryLine, KeypadSpec::Focus}) {
        open(target);
        press(*window, Qt::Key_A, Qt::AltModifier);
        type(*window, "AB");
        touch("←");
        // The line is empty here, so with EntryLine the arrow finds nothing to erase and the typed
        // AB stays. With Focus it takes the B.
        EXPECT_EQ(window->form().value("goodno").text(), target == KeypadSpec::Focus ? "A" : "AB");
    }
}

TEST_F(KeypadTest, ASaveTakesTheLineButNotOneThatWasUndone) {
    shop.settings.set(Setting::ui_no_continue_after_save, true);
    open(KeypadSpec::EntryLine);
    window->press("newbtn");
    touch("7 取回");
    touchField("goodname");
    // Not taken back on purpose: the save has to fetch the 12 from the line itself.
    touch("1 2");
    window->press("savebtn");
    EXPECT_EQ(shop.store.find("goods", "goodno", "7")["goodname"].text(), "12");
    // The 9 is touched during the first edit and undone with it. The second edit saves without a
    // touch, so a line that outlived the undoing would show up as a changed name.
    for (const char *button : {"editbtn", "abortbtn", "editbtn", "savebtn"}) {
        if (button == QString("abortbtn")) touch("9");
        window->press(button);
    }
    EXPECT_EQ(shop.store.find("goods", "goodno", "7")["goodname"].text(), "12");
}

TEST_F(KeypadTest, ItsLineGoesOnFromWhatIsTypedAndErasesNoDate) {
    shop.settings.set(Setting::ui_no_continue_after_save, true);
    shop.add("goods", {{"goodno", "7"}, {"listprice", 35}, {"datadate", QDate(2026, 3, 1)}});
    // Reads the store anew at each call, so it tells what was saved and not what the window shows.
    const auto stored = [&](const char *field) { return shop.store.find("goods", "goodno", "7")[field]; };
    open(KeypadSpec::EntryLine);
    window->press("editbtn");
    touchField("listprice");
    // Marks the old 35, so that the typed 120 replaces it. The touched 0 must then continue that
    // number to 1200, not begin a new one.
    press(*window, Qt::Key_A, Qt::ControlModifier);
    type(*window, "120");
    touch("0");
    window->press("savebtn");
    EXPECT_EQ(stored("listprice").number(), 1200);

    window->press("editbtn");
    touchField("listprice");
    touch("清除 4 2 . 5");
    touchField("goodname");
    touch("7");
    touchField("datadate");
    window->press("savebtn");
    EXPECT_EQ(stored("listprice").number().text(), "42.5") << "it isn't lost on the way to the next field";
    EXPECT_EQ(stored("goodname").text(), "7");

    window->press("editbtn");
    touchField("listprice");
    // In a number field the words and the letter are left out and only 5 and 9 arrive, which makes
    // 59.
    touch("清除 中班 5 letter 晚班 9");
    window->press("savebtn");
    EXPECT_EQ(stored("listprice").number(), 59) << "what begins with a letter would be 0";

    window->press("editbtn");
    touchField("listprice");
    // A dash alone is no number. The save is refused, and the undoing below lets the next edit
    // start from the stored record.
    touch("清除 －");
    window->press("savebtn");
    EXPECT_EQ(shop.messages.last(), "S數字有誤,請重新輸入");
    window->press("abortbtn");

    window->press("editbtn");
    touchField("datadate");
    press(*window, Qt::Key_A, Qt::ControlModifier);
    // Typed and touched parts make one date: 115.3. and 16 give 16 March 2026. The record began
    // with 1 March, so the change can be seen.
    type(*window, "115.3.");
    touch("1 6");
    window->press("savebtn");
    EXPECT_EQ(stored("datadate").date(), QDate(2026, 3, 16));

    window->press("editbtn");
    touchField("datadate");
    // 99 is no date. It has to be refused, and the stored date must neither change nor be emptied.
    touch("清除 9 9");
    window->press("savebtn");
    EXPECT_EQ(shop.messages.last(), "S日期有誤,請重新輸入");
    EXPECT_EQ(stored("datadate").date(), QDate(2026, 3, 16));
    window->press("abortbtn");
}

// In a window marked as a till, a scan must not run into the number being touched. The line keeps
// its 5, and 5 is also the price that gets stored.
TEST_F(KeypadTest, AScanOverATillIsNoNumberInItsLine) {
    TestCare care;
    shop.settings.set(Setting::ui_no_continue_after_save, true);
    shop.add("goods", {{"goodno", "7"}, {"listprice", 35}});
    open(KeypadSpec::EntryLine);
    window->setProperty("till", true);
    window->press("editbtn");
    touchField("listprice");
    touch("清除 5");
    scan(care, *window, "96385074");
    EXPECT_EQ(entry().text(), "5");
    window->press("savebtn");
    EXPECT_EQ(shop.store.find("goods", "goodno", "7")["listprice"].number(), 5);
}
