/*
 * Tests phrases from where they are typed to where they are used. The window phrase stores a group
 * in phmst and its lines in phrase; lookphrase lists the phrases that a field offers, from the
 * shop's own table or, depending on ui_phrase_lookup_mode, from a server. The last test also takes
 * phrases into a form by F2.
 */
#include "framework/forms/field_extras.h"
#include "framework/kinds/record_window.h"
#include "setup/phrases.h"
#include "support/test_desk.h"
#include <QKeyEvent>
#include <QTableView>

namespace {
struct PhraseTest : testing::Test, TestDesk {
    PhraseTest() { addPhraseWindows(windows); }
    Rows lines() { return shop.store.read("SELECT * FROM phrase ORDER BY pkno"); }
};
}

TEST_F(PhraseTest, StoresAGroupWithItsLinesTypedByKeyboard) {
    // One No for each of the two saves. After the first the window stays open, so the group can be
    // changed with Alt+E.
    shop.messages.answers = {Answer::No, Answer::No};
    inDialog([this](QWidget &window) {
        press(window, Qt::Key_A, Qt::AltModifier);
        type(window, "Pay\r\r");
        type(window, "cash\rC1\rcheque\rC2\r");
        const Rows typed = dynamic_cast<RecordWindow &>(window).lines()->lines();
        EXPECT_EQ(typed.at(1)["pkno"].integer(), 2) << "already before the save";
        picture(window, "phrases");
        press(window, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "Y存檔完畢!是否繼續");
        press(window, Qt::Key_E, Qt::AltModifier);
        // F6 leads to the lines, where "coins" replaces "cash" in the first one.
        press(window, Qt::Key_F6);
        type(window, "coins\r");
        press(window, Qt::Key_F3);
        press(window, Qt::Key_Escape);
    });
    desk.open("phrase");
    // The Return after C2 had begun a third line.
    ASSERT_EQ(lines().size(), 2u) << "the empty line is dropped";
    EXPECT_EQ(lines()[0]["phrasename"].text(), "coins");
    EXPECT_EQ(lines()[1]["phraseno"].text(), "C2");
    EXPECT_EQ(lines()[1]["pkno"].integer(), 2);
    EXPECT_EQ(shop.store.find("phmst", "phmstno", "Pay")["imaxno"].integer(), 2);
}

TEST_F(PhraseTest, AFieldOffersItsOwnAndTheSharedPhrases) {
    // Five groups with one phrase each, of which exactly four have to be offered for 備註.
    for (const char *group : {"備註", "備註二", "共用片語", "COMMDATA", "付款"})
        shop.add("phrase", {{"phmstno", group}, {"phrasename", group}});
    inDialog([](QWidget &list) {
        EXPECT_EQ(list.findChild<QTableView *>()->model()->rowCount(), 4);
        press(list, Qt::Key_Escape);
    });
    desk.open("lookphrase", {"", "備註"});
}

TEST_F(PhraseTest, TheServerGivesThePhrasesOfAGroupAndAReference) {
    shop.settings.set(Setting::ui_phrase_lookup_mode, '2');
    // In this mode a missing server is reported with a message.
    desk.open("lookphrase", {"", "備註"});
    EXPECT_EQ(shop.messages.last(), "W無法連接資料通道,請重新執行");

    shop.devices.server = shop.devices.headOffice.connect({});
    for (const char *sql :
         {"CREATE TABLE pub_phrase (phmstno text, phraseno text, phrasename text, phrefdata text)",
          "INSERT INTO pub_phrase VALUES ('備註', '', 'd', 'C1'), ('共用片語', '', 'b', ''), "
          "('付款', '', 'a', 'C1'), ('備註', '', 'c', 'C2')"})
        shop.devices.server->execute(sql);
    Form form(desk, {field::text("客戶", "ctmno"), field::text("備註", "rem").phrases()});
    form.setState(Editing::Changing);
    // Returns the whole text of the field, not just the phrase taken, so a second call shows both.
    const auto takeFirst = [&] {
        inDialog([](QWidget &list) { press(list, Qt::Key_Return); });
        QKeyEvent key(QEvent::KeyPress, Qt::Key_F2, {});
        QCoreApplication::sendEvent(form.editor("rem"), &key);
        return form.value("rem").text();
    };
    // "a" would sort first but belongs to 付款. Of the rest, the shared "b" comes before "c" and
    // "d".
    EXPECT_EQ(takeFirst(), "b");
    shop.settings.set(Setting::ui_phrase_lookup_mode, '1');
    // Now the customer's number narrows the list: "d" has the reference C1, while "c" has C2 and
    // "b" has none. It is added behind the "b" already there.
    offerServerPhrases(form, "rem", {}, "ctmno");
    form.setValue("ctmno", "C1");
    EXPECT_EQ(takeFirst(), "bd");
}
