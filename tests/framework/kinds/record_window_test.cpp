#include "framework/kinds/record_window.h"
#include "framework/widgets/window_care.h"
#include "inventory/window_list.h"
#include "support/test_desk.h"
#include <QToolButton>

namespace {
using namespace field;

const RecordSpec spec{
    .name = "stock",
    .title = "庫別資料建立系統",
    .table = "stock",
    .key = "stno",
    .fields = {section("基本資料"), key("庫別代號", "stno"), text("庫別名稱", "stname")},
    .list = {{"庫別代號", "stno", 8}, {"庫別名稱", "stname", 12}},
    .keyMissing = "S庫別代號未輸入",
};

struct RecordWindowTest : testing::Test, TestDesk {
    RecordWindowTest() {
        shop.add("stock", {{"stno", "A1"}, {"stname", "門市"}});
        shop.add("stock", {{"stno", "A2"}, {"stname", "倉庫"}});
        window = std::make_unique<RecordWindow>(desk, spec);
        show(*window);
    }
    QString name(const char *code) {
        const Row row = shop.store.find("stock", "stno", code);
        return row ? row["stname"].text() : "-";
    }
    std::unique_ptr<RecordWindow> window;
};
}

TEST_F(RecordWindowTest, KeepsRecordsByKeyboardAlone) {
    press(*window, Qt::Key_A, Qt::AltModifier);
    type(*window, "A3");
    press(*window, Qt::Key_Return);
    type(*window, "Back room");
    picture(*window, "record");
    shop.messages.answers = {Answer::No};
    press(*window, Qt::Key_F3);
    EXPECT_EQ(name("A3"), "Back room");
    EXPECT_EQ(window->state(), Editing::Browsing);
    EXPECT_EQ(window->record()["stno"].text(), "A3");

    press(*window, Qt::Key_J, Qt::AltModifier);
    EXPECT_EQ(window->record()["stno"].text(), "A2");
    shop.messages.answers = {Answer::Yes};
    press(*window, Qt::Key_D, Qt::AltModifier);
    EXPECT_EQ(name("A2"), "-");
    EXPECT_EQ(window->record()["stno"].text(), "A3") << "the next record is shown";
}

TEST_F(RecordWindowTest, RefusesAKnownCodeAndKeepsWhatWasTyped) {
    press(*window, Qt::Key_A, Qt::AltModifier);
    press(*window, Qt::Key_F3);
    EXPECT_EQ(shop.messages.last(), "S庫別代號未輸入");
    type(*window, "A1");
    press(*window, Qt::Key_Return);
    EXPECT_EQ(shop.messages.last(), "W此編號已存在檔內");
    EXPECT_EQ(window->state(), Editing::Adding);
    EXPECT_TRUE(window->form().editor("stno")->hasFocus());
    press(*window, Qt::Key_F4);
    EXPECT_EQ(name("A1"), "門市");
}

TEST_F(RecordWindowTest, TellsOfABadEntryWhenTheFieldIsLeft) {
    RecordSpec its = spec;
    its.table = "goods";
    its.key = "goodno";
    its.fields = {key("商品代號", "goodno"), date("建檔日期", "datadate"),
                  number("標準售價", "listprice").price(), number("標準成本", "scost"),
                  text("商品名稱", "goodname")};
    its.list = {{"商品代號", "goodno"}};
    RecordWindow goods(desk, its);
    show(goods);
    press(goods, Qt::Key_A, Qt::AltModifier);
    type(goods, "7");
    press(goods, Qt::Key_Return);
    const struct {
        const char *typed, *message, *corrected;
    } cases[] = {{"0800229", "S日期有誤,請重新輸入", "0800228"}, // 1991 had no such day
                 {"12.5", "S此欄位只能輸入整數", "12"},          // else it would become 125
                 {"4710088410037", "S數字超過欄位長度", "9"}};   // a scan
    for (const auto &c : cases) {
        type(goods, c.typed);
        press(goods, Qt::Key_Return);
        EXPECT_EQ(shop.messages.last(), c.message);
        EXPECT_EQ(goods.focusWidget()->property("text"), c.typed) << "what was typed stays";
        press(goods, Qt::Key_A, Qt::ControlModifier);
        type(goods, c.corrected);
        press(goods, Qt::Key_Return);
    }
    shop.messages.answers = {Answer::No};
    press(goods, Qt::Key_F3);
    EXPECT_EQ(shop.store.find("goods", "goodno", "7")["datadate"].date(), QDate(1991, 2, 28));
}

TEST_F(RecordWindowTest, MeetsAnotherStationThatWasFaster) {
    press(*window, Qt::Key_E, Qt::AltModifier);
    const Row stored = shop.store.find("stock", "stno", "A1");
    Row theirs = stored;
    theirs.set("stname", "總店");
    shop.store.write([&] { shop.store.update("stock", stored, theirs); });

    window->form().setValue("stname", "分店");
    press(*window, Qt::Key_F3);
    EXPECT_TRUE(shop.messages.last().contains("其他工作站已修改"));
    EXPECT_EQ(name("A1"), "總店");
    EXPECT_EQ(window->form().value("stname").text(), "分店") << "what was typed stays";

    shop.messages.answers = {Answer::No};
    press(*window, Qt::Key_F3);
    EXPECT_EQ(name("A1"), "分店");
}

TEST_F(RecordWindowTest, ARecordThatAnotherStationDeletesIsSavedAnewOrToldAbout) {
    const auto theyDelete = [this](const char *code) {
        shop.store.write([&] { shop.store.remove("stock", shop.store.find("stock", "stno", code)); });
    };
    press(*window, Qt::Key_E, Qt::AltModifier);
    theyDelete("A1");
    window->form().setValue("stname", "分店");
    press(*window, Qt::Key_F3);
    EXPECT_TRUE(shop.messages.last().contains("已刪除"));
    EXPECT_EQ(name("A1"), "-");
    shop.messages.answers = {Answer::No};
    press(*window, Qt::Key_F3);
    EXPECT_EQ(name("A1"), "分店");

    theyDelete("A1");
    press(*window, Qt::Key_E, Qt::AltModifier);
    EXPECT_EQ(shop.messages.last(), "S其他工作站已刪除此筆資料");
    EXPECT_EQ(window->state(), Editing::Browsing);
    EXPECT_EQ(window->record()["stno"].text(), "A2");
}

TEST_F(RecordWindowTest, PagesPastRecordsThatAnotherStationHasDeleted) {
    for (int i = 100; i < 200; ++i) shop.add("stock", {{"stno", QString::number(i)}});
    window->refresh();
    window->goTo("100");
    shop.store.write([&] { shop.store.execute("DELETE FROM stock WHERE stno>'105' AND stno<'190'"); });
    for (int i = 0; i < 5; ++i) QTest::mouseClick(window->findChild<QWidget *>("pagedown"), Qt::LeftButton);
    EXPECT_EQ(window->record()["stno"].text(), "A2") << "the last one";
}

TEST_F(RecordWindowTest, HidesWhatTheUserHasNoRightTo) {
    shop.settings.set(Setting::rights_check, true);
    shop.session.rights = "1011111111";
    RecordWindow limited(desk, spec);
    show(limited);
    EXPECT_FALSE(limited.commands().button("newbtn")->isVisible());
    EXPECT_TRUE(limited.commands().button("editbtn")->isVisible());
    QTest::keyClick(limited.windowHandle(), Qt::Key_A, Qt::AltModifier);
    EXPECT_EQ(limited.state(), Editing::Browsing);

    RecordSpec open = spec;
    open.everybody = true;
    shop.session.rights = "1000000111";
    RecordWindow everybodys(desk, open);
    show(everybodys);
    EXPECT_TRUE(everybodys.commands().button("newbtn")->isVisible());
    EXPECT_FALSE(everybodys.commands().button("showbtn")->isVisible()) << "scripts stay a matter of rights";
}

TEST_F(RecordWindowTest, GoesToTheRecordThatAnotherWindowAnswers) {
    for (const char *name : {"query", "browse"})
        windows.add(name, [name](const Desk &, const Values &) -> std::optional<Value> {
            return Value(QByteArray(name) == "query" ? "A2" : "A1");
        });
    RecordSpec its = spec;
    its.query = "query";
    its.browse = "browse";
    RecordWindow finding(desk, its);
    show(finding);
    press(finding, Qt::Key_R, Qt::AltModifier);
    EXPECT_EQ(finding.record()["stno"].text(), "A2");
    press(finding, Qt::Key_M, Qt::AltModifier);
    EXPECT_EQ(finding.record()["stno"].text(), "A1");
}

TEST_F(RecordWindowTest, SavesAndUndoesByKeyFromEveryKindOfField) {
    WindowCare care;
    qApp->installEventFilter(&care);
    RecordSpec choices = spec;
    choices.fields = {key("庫別代號", "stno"),
                      text("庫別名稱", "stname"),
                      choice("選擇", "choice", {"一", "二"}),
                      options("選項", "options", {"一", "二"}),
                      check("勾選", "check"),
                      memo("備註", "memo")};
    RecordWindow many(desk, choices);
    show(many);
    shop.messages.answers.assign(4, Answer::No);
    for (const char *field : {"choice", "options", "check", "memo"}) {
        press(many, Qt::Key_E, Qt::AltModifier);
        many.form().setValue("stname", field);
        many.form().focusOn(field);
        press(many, Qt::Key_F4);
        EXPECT_EQ(many.state(), Editing::Browsing) << field;
        const Value shown = many.form().value(field);
        press(many, Qt::Key_Space);
        EXPECT_EQ(many.form().value(field), shown) << "nothing changes while browsing";
        EXPECT_EQ(many.form().value("stname").text(), name("A1"));

        press(many, Qt::Key_E, Qt::AltModifier);
        many.form().setValue("stname", field);
        many.form().focusOn(field);
        press(many, Qt::Key_F3);
        EXPECT_EQ(name("A1"), field);
    }
}

TEST(DocumentWindow, HooksGetTheRecordAsItIsStoredNow) {
    TestDesk test;
    Store &store = test.shop.store;
    test.shop.add("inp", {{"tradeno", "A1"}, {"stno", "W1"}});
    const auto moveTo = [&](const char *warehouse) { // by another station
        store.write([&] { store.execute("UPDATE inp SET stno=?", {warehouse}); });
    };
    QStringList seen;
    RecordWindow window(
        test.desk, {.name = "input",
                    .title = "進貨",
                    .table = "inp",
                    .key = "tradeno",
                    .fields = {key("進貨單號", "tradeno"), text("備註", "remark")},
                    .list = {{"進貨單號", "tradeno"}},
                    .document = true,
                    .inSave = [&](RecordWindow &, const Row &before, Row &after,
                                  Rows &) { seen << before["stno"].text() << after["stno"].text(); },
                    .inDelete = [&](RecordWindow &, const Row &stored) { seen << stored["stno"].text(); }});
    window.press("editbtn");
    window.form().type("remark", "x");
    moveTo("W2");
    window.press("savebtn");
    moveTo("W3");
    test.shop.messages.answers = {Answer::Yes};
    window.press("delbtn");
    EXPECT_EQ(seen.join(' '), "W2 W2 W3");
    EXPECT_EQ(test.shop.messages.asked, QStringList("Y確定刪除本筆資料"));
}

TEST(RecordWindow, ANumberThatIsTooLargeIsNamedAndAnOldOneStopsNoSave) {
    TestDesk desk;
    desk.shop.settings.set(Setting::ui_no_continue_after_save, true);
    desk.shop.add("goods", {{"goodno", "A"}});
    desk.shop.store.write([&] { // as an older program may have left it
        desk.shop.store.execute("UPDATE goods SET cost=?", {Decimal::from(u"99999999999")});
    });
    const auto inMillions = [](RecordWindow &, Row &goods) {
        goods.set("listprice", goods["listprice"].number() * 1000000);
        return true;
    };
    RecordWindow window(desk.desk,
                        {.name = "goods",
                         .title = {},
                         .table = "goods",
                         .key = "goodno",
                         .fields = {field::key("商品代號", "goodno"), field::number("標準售價", "listprice")},
                         .list = {{"商品代號", "goodno"}},
                         .beforeSave = inMillions});
    show(window);
    const auto save = [&](const char *price) {
        window.press("editbtn");
        window.form().type("listprice", price);
        window.press("savebtn");
        return desk.shop.store.find("goods", "goodno", "A")["listprice"].number();
    };
    EXPECT_EQ(save("2"), 2000000);
    EXPECT_EQ(save("5000"), 2000000);
    EXPECT_TRUE(desk.shop.messages.last().contains("數字太大,請檢查「標準售價」"))
        << desk.shop.messages.last().toStdString();
    window.press("abortbtn");
}
