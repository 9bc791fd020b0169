#include "framework/forms/form.h"
#include "support/test_desk.h"
#include <QContextMenuEvent>

using namespace field;

TEST(Form, ARangeStartsWithTheWholeAndTakesOverItsBeginning) {
    TestDesk desk;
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
    QContextMenuEvent click(QContextMenuEvent::Mouse, {2, 2}, {2, 2});
    QApplication::sendEvent(form.editor("xendno"), &click);
    EXPECT_EQ(form.value("xendno").text(), "C2");
}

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
    type(form, "9999999");
    press(form, Qt::Key_Tab);
    EXPECT_EQ(desk.shop.messages.last(), "S日期有誤,請重新輸入");
}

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
    desk.shop.add("goods", {{"goodno", "A1"}, {"goodname", QString(98, 'W')}});
    Form form(desk.desk,
              {lookup("庫存代號", "pgoodno", "seekgood", "goods", "goodno").shows("goodname").span(12)},
              "goods");
    show(form);
    const int room = form.editor("pgoodno")->width();
    form.setValue("pgoodno", "A1");
    QCoreApplication::processEvents();
    EXPECT_EQ(form.editor("pgoodno")->width(), room);
}
