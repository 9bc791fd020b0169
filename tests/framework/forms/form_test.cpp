/*
 * Tests a form without the window around it. Each test describes the fields, builds the form at a
 * desk of its own and then works it with values, keys, touches, the clipboard or input method
 * events. Results are read from form.value and from the messages the shop collected. The editing
 * state is set before anything is typed, and the form is shown before it takes focus, keys or
 * clicks.
 */
#include "framework/forms/form.h"
#include "framework/widgets/window_care.h"
#include "support/test_desk.h"
#include <QClipboard>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QRadioButton>

using namespace field;

// A range over a table starts with the smallest and the largest value found there, while one
// without a table stays blank. A right click on the end then takes over the beginning.
TEST(Form, ARangeStartsWithTheWholeAndTakesOverItsBeginning) {
    TestDesk desk;
    // The codes are added out of order, so C1 and C3 can't come from the first and last record.
    // The digit also gives the day of birth: C2 is born on 2 January 1990, and from the 1st to the
    // 3rd are 2 days.
    for (const char *code : {"C2", "C1", "C3"})
        desk.shop.add("ctm", {{"ctmno", code}, {"birthdate", QDate(1990, 1, code[1] - '0')}});
    Form form(desk.desk,
              {from("客戶代號 從", "seekctm", "ctm", "ctmno"), upTo("至", "seekctm", "ctm", "ctmno"),
               fromDate("生日 從", "ctm", "birthdate", "first"), upToDate("至", "ctm", "birthdate", "last"),
               fromDate("日期 從", "", "", "a"), upToDate("至", "", "", "b")});
    EXPECT_EQ(form.value("xbeginno").text() + form.value("xendno").text(), "C1C3");
    EXPECT_EQ(form.value("first").date().daysTo(form.value("last").date()), 2);
    EXPECT_TRUE(form.value("a").isBlank());

    form.setValue("xbeginno", "C2");
    // sendEvent delivers the click at once, so the end can be read on the next line. It changes
    // from C3 to C2.
    QContextMenuEvent click(QContextMenuEvent::Mouse, {2, 2}, {2, 2});
    QApplication::sendEvent(form.editor("xendno"), &click);
    EXPECT_EQ(form.value("xendno").text(), "C2");
}

// The picker throws instead of returning. The form has to tell the reason and must be left in a
// state in which leaving a field still checks it.
TEST(Form, StillChecksItsFieldsAfterAPickerFailed) {
    TestDesk desk;
    desk.windows.add("broken", [](const Desk &, const Values &) -> std::optional<Value> {
        throw std::runtime_error("no disk");
    });
    Form form(desk.desk, {date("日期", "datadate"), text("名稱", "goodname").opens("broken")}, "goods");
    form.setState(Editing::Adding);
    show(form);
    form.choose("goodname");
    EXPECT_EQ(desk.shop.messages.last(), "Wno disk");
    form.focusFirst();
    // Seven nines give no month and no day, so Tab has to refuse them.
    type(form, "9999999");
    press(form, Qt::Key_Tab);
    EXPECT_EQ(desk.shop.messages.last(), "S日期有誤,請重新輸入");
}

TEST(Form, AScanIntoATouchedBarcodeReplacesIt) {
    TestDesk desk;
    const TestCare care;
    Form form(desk.desk, {text("商品名稱", "goodname"), text("條碼編號", "gbarcode")}, "goods");
    form.setState(Editing::Changing);
    form.setValue("gbarcode", "4710099001074");
    show(form);
    // After the touch the eight digits must take the place of the thirteen. Were they inserted
    // instead, the field would hold both codes run together.
    QTest::mouseClick(form.editor("gbarcode"), Qt::LeftButton);
    type(form, "96385074");
    EXPECT_EQ(form.value("gbarcode").text(), "96385074");
}

// At rest the field shows 1,234, but the first key that changes it must find plain digits. Home
// and 5 give 51234, not 51,234, and Home with Delete takes the 1 and leaves 234.
TEST(Form, ASumIsEditedWithoutItsSeparators) {
    TestDesk desk;
    Form form(desk.desk, {number("實付", "moneypay").amount()}, "outp");
    form.setState(Editing::Changing);
    show(form);
    form.focusFirst();
    // Lets whatever the change of focus has posted run out before the first value is set.
    QCoreApplication::processEvents();
    const auto shown = [&] { return static_cast<QLineEdit *>(form.editor("moneypay"))->text(); };
    const std::tuple<Qt::Key, Qt::Key, QString> cases[] = {{Qt::Key_Home, Qt::Key_5, "51234"},
                                                           {Qt::Key_End, Qt::Key_5, "12345"},
                                                           {Qt::Key_Home, Qt::Key_Delete, "234"},
                                                           {Qt::Key_End, Qt::Key_Backspace, "123"}};
    for (const auto &[place, key, result] : cases) {
        // Setting the value anew brings the separator back, so each case starts from the same text
        // whatever the last one left.
        form.setValue("moneypay", Decimal(1234));
        EXPECT_EQ(shown(), "1,234");
        for (const Qt::Key each : {place, key}) press(form, each);
        EXPECT_EQ(shown(), result);
    }
}

// The blank record leaves both options off. The first Right must then choose the first option, not
// skip it, and the second Right moves on. The value is the option's number, not its caption.
TEST(Form, ArrowsChooseAlsoWhenNothingIsChosenYet) {
    TestDesk desk;
    Form form(desk.desk, {field::options("性別", "sex", {"男", "女"}, 1)}, "sales");
    form.show(desk.shop.store.blank("sales"));
    form.setState(Editing::Adding);
    show(form);
    form.focusFirst();
    for (const char *chosen : {"1", "2"}) {
        press(form, Qt::Key_Right);
        EXPECT_EQ(form.value("sex").text(), chosen);
    }
}

TEST(Form, ALongNameLeavesTheCodeItsRoom) {
    TestDesk desk;
    // W is among the widest letters, so 98 of them ask for far more room than the form has.
    desk.shop.add("goods", {{"goodno", "A1"}, {"goodname", QString(98, 'W')}});
    Form form(desk.desk,
              {lookup("庫存代號", "pgoodno", "seekgood", "goods", "goodno").shows("goodname").span(12)},
              "goods");
    show(form);
    // Measured while no name is shown yet. The layout is worked out again in the event loop, hence
    // processEvents before the second look.
    const int room = form.editor("pgoodno")->width();
    form.setValue("pgoodno", "A1");
    QCoreApplication::processEvents();
    EXPECT_EQ(form.editor("pgoodno")->width(), room);
}

TEST(Form, APastedTextLosesItsLineEndAndWhatDoesNotFitIsTold) {
    TestDesk desk;
    desk.shop.settings.set(Setting::ui_upper_case_codes, true);
    Form form(desk.desk, {key("代號", "goodno"), text("單位", "unit"), number("售價", "listprice")}, "goods");
    form.setState(Editing::Adding);
    show(form);
    const struct {
        // The first row loses its line end and turns to capitals through the setting above. In the
        // last one two of three characters fit, and the third has to be named in a message.
        const char *column, *pasted, *kept, *lost;
    } cases[] = {{"goodno", "a01\r\n", "A01", ""},
                 {"listprice", "120\n", "120", ""},
                 {"unit", "大包裝", "大包", "裝"}};
    for (const auto &[column, pasted, kept, lost] : cases) {
        QApplication::clipboard()->setText(pasted);
        form.focusOn(column);
        press(form, Qt::Key_V, Qt::ControlModifier);
        EXPECT_EQ(form.value(column).text(), kept);
        // Takes what stands between the first pair of corner brackets in all messages so far, or
        // nothing if there are none. The messages are never cleared, so the one case that loses
        // something has to come last.
        EXPECT_EQ(desk.shop.messages.asked.join("").section("「", 1).section("」", 0, 0), lost);
    }
    // The focus is still on unit, which the last paste has filled. The typed letter is dropped,
    // and the count stays at the one message from the paste.
    type(form, "x");
    QCoreApplication::processEvents();
    EXPECT_EQ(form.value("unit").text(), "大包");
    EXPECT_EQ(desk.shop.messages.asked.size(), 1) << "a key that finds no room is no news";
}

TEST(Form, OnlyWordsAreTypedWithTheInputMethod) {
    TestDesk desk;
    WindowCare care;
    qApp->installEventFilter(&care);
    Form form(desk.desk,
              {key("代號", "goodno"), text("條碼", "gbarcode"), text("名稱", "goodname"),
               text("類別", "kindno"), number("售價", "listprice"), date("日期", "datadate"),
               secret("密碼", "password"), text("發票", "first").width(8)},
              "goods");
    form.setState(Editing::Adding);
    QStringList composed;
    for (const std::string &column : form.columns()) {
        // Asks each editor as Qt does before it turns the input method on. A sent event passes the
        // application's filters too, so care sees the query. Codes, numbers, dates, the password
        // and the invoice field must say no.
        QInputMethodQueryEvent query(Qt::ImEnabled);
        QApplication::sendEvent(form.editor(column), &query);
        if (query.value(Qt::ImEnabled).toBool()) composed << QString::fromStdString(column);
    }
    EXPECT_EQ(composed, (QStringList{"goodname", "kindno"}));
}

// With AB1 and C1 on file, AB is no code of its own and is refused until the setting is on. B is
// refused even then: it occurs inside AB1 but begins no code.
TEST(Form, ARangeMayBeSetToTakeTheBeginningOfACode) {
    TestDesk desk;
    for (const char *code : {"AB1", "C1"}) desk.shop.add("ctm", {{"ctmno", code}});
    Form form(desk.desk, {from("從", "seekctm", "ctm", "ctmno"), upTo("至", "seekctm", "ctm", "ctmno")});
    form.setState(Editing::Changing);
    form.type("xbeginno", "AB");
    EXPECT_FALSE(form.check());
    // Changed while the form already exists, so the check has to look the setting up each time.
    desk.shop.settings.set(Setting::ui_range_exact_minmax, true);
    EXPECT_TRUE(form.check());
    form.type("xbeginno", "B");
    EXPECT_FALSE(form.check());
}

// The long caption must get all the room it asks for, while the code field, in a form 1900 wide,
// still has to end left of 550.
TEST(Form, ACaptionGrowsAndAShortCodeStaysShort) {
    TestDesk desk;
    Form form(desk.desk, {key("代號", "ctmno").span(12)}, "ctm");
    form.setCaption("ctmno", "會員卡上所印的那個號碼");
    show(form, {1900, 200});
    const auto *caption = form.findChild<QWidget *>("ctmno_caption");
    EXPECT_GE(caption->width(), caption->sizeHint().width());
    EXPECT_LT(form.editor("ctmno")->geometry().right(), 550);
}

TEST(Form, ACheckEntersWhatIsStillUnderlined) {
    TestDesk desk;
    WindowCare care;
    qApp->installEventFilter(&care);
    Form form(desk.desk, {text("名稱", "goodname")}, "goods");
    form.setState(Editing::Adding);
    show(form);
    form.focusFirst();
    // Carries only text that is being composed and commits nothing, so the words are on the screen
    // but not yet in the field.
    QInputMethodEvent composing("你好", {});
    QApplication::sendEvent(form.editor("goodname"), &composing);
    // The first check has to enter the composed words, and the second shows that the form still
    // passes afterwards.
    EXPECT_TRUE(form.check() && form.check());
    EXPECT_EQ(form.value("goodname").text(), "你好");
}

TEST(Form, PastingFromAnEmptyClipboardPastesNothing) {
    TestDesk desk;
    Form form(desk.desk, {memo("備註", "remark")});
    form.setState(Editing::Adding);
    show(form);
    form.focusFirst();
    // The clipboard takes ownership of the object. It holds no format at all, which is not the
    // same as holding an empty text.
    QApplication::clipboard()->setMimeData(new QMimeData); // so it is after the start of a computer
    press(form, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(form.value("remark").text(), "");
}

TEST(Form, ATouchedOptionCountsAtOnce) {
    TestDesk desk;
    Form form(desk.desk, {options("稅別", "taxmark", {"三聯", "二聯"}, 1)}, "inp");
    form.setState(Editing::Adding);
    show(form);
    QString counted;
    // The value is read inside the signal, so the touched option must already count when left is
    // emitted, with no move to another field.
    QObject::connect(&form, &Form::left, &form,
                     [&](const QString &column) { counted = form.value(column.toStdString()).text(); });
    QTest::mouseClick(form.findChild<QRadioButton *>("2"), Qt::LeftButton);
    EXPECT_EQ(counted, "2");
}

// 1906 lies before 1912, the first year of the Republic, so the date has no ordinary year there.
// The form must keep it unchanged and let it pass, and a single Delete must empty the field.
TEST(Form, ABirthdayBeforeTheRepublicBlocksNothingAndCanBeEmptied) {
    TestDesk desk;
    Form form(desk.desk, {date("出生日期", "birthdate")}, "ctm");
    form.setState(Editing::Changing);
    form.setValue("birthdate", QDate(1906, 1, 31));
    show(form);
    EXPECT_TRUE(form.check());
    EXPECT_EQ(form.value("birthdate").date(), QDate(1906, 1, 31));
    form.focusFirst();
    press(form, Qt::Key_Delete);
    EXPECT_TRUE(form.check());
    EXPECT_TRUE(form.value("birthdate").isBlank());
}

TEST(Form, ADateIsReplacedByTypingAndTwoWrongOnesAreRefusedOnce) {
    TestDesk desk;
    Form form(desk.desk, {date("起日", "bpdate").today(), date("止日", "epdate")}, "goods");
    form.setState(Editing::Adding);
    show(form);
    form.focusFirst();
    // Years are counted from 1911: 115 and 1911 make 2026. The typed date must replace the one the
    // field started with.
    type(form, "115.4.1");
    EXPECT_EQ(form.value("bpdate").date(), QDate(2026, 4, 1));
    const TestCare care;
    QTest::mouseClick(form.editor("bpdate"), Qt::LeftButton);
    type(form, "115.5.1");
    EXPECT_EQ(form.value("bpdate").date(), QDate(2026, 5, 1)) << "after a touch";
    // Both fields hold a wrong date at once while the focus is in the first. Tab may complain only
    // once, and the comparison with the whole list shows that nothing else was told during the
    // test either.
    for (const char *column : {"bpdate", "epdate"}) {
        auto *line = static_cast<QLineEdit *>(form.editor(column));
        line->setText({});
        line->insert("99");
    }
    press(form, Qt::Key_Tab);
    EXPECT_EQ(desk.shop.messages.asked, QStringList{"S日期有誤,請重新輸入"});
}
