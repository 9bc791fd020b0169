#include "framework/kinds/picker.h"
#include "framework/kinds/query_dialog.h"
#include "framework/widgets/window_care.h"
#include "inventory/window_list.h"
#include "support/test_desk.h"
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QTableView>
#include <QToolButton>

namespace {
struct PickerTest : testing::Test, TestDesk {
    PickerTest() {
        addInventoryWindows(windows);
        for (const char *code : {"A1", "B1", "B2", "C1"})
            shop.add("stock", {{"stno", code}, {"stname", "庫房"}});
    }
};
}

TEST_F(PickerTest, ListsFromTheTypedValueOnAndAnswersTheTouchedRow) {
    inDialog([](QWidget &dialog) {
        auto *grid = dialog.findChild<QTableView *>();
        EXPECT_EQ(grid->model()->rowCount(), 3);
        picture(dialog, "picker");
        const QRect cell = grid->visualRect(grid->model()->index(1, 1));
        QTest::mouseClick(grid->viewport(), Qt::LeftButton, {}, cell.center());
    });
    EXPECT_EQ(desk.open("seekstock", {"B"})->text(), "B2");
}

TEST_F(PickerTest, WorksByKeyboardAlone) {
    inDialog([](QWidget &dialog) {
        press(dialog, Qt::Key_Down);
        press(dialog, Qt::Key_Return);
    });
    EXPECT_EQ(desk.open("seekstock")->text(), "B1");
}

TEST_F(PickerTest, ACancelledMasterPickerAnswersAnEmptyText) {
    inDialog([](QWidget &dialog) { press(dialog, Qt::Key_Escape); });
    const auto answer = desk.open("seekstock", {"B"});
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->text(), "");
}

TEST_F(PickerTest, ADoubleClickDoesNotPressWhatIsBelow) {
    WindowCare care;
    qApp->installEventFilter(&care);
    QPushButton below;
    int presses = 0;
    QObject::connect(&below, &QPushButton::clicked, [&] { ++presses; });
    show(below);
    QPoint place;
    quint64 time = 10000;
    const auto click = [&](QWidget &window) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, window.mapFromGlobal(place), place, Qt::LeftButton,
                              type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, {});
            event.setTimestamp(time += 50);
            QCoreApplication::sendEvent(window.windowHandle(), &event);
        }
    };
    inDialog([&](QWidget &dialog) {
        auto *grid = dialog.findChild<QTableView *>();
        place = grid->viewport()->mapToGlobal(grid->visualRect(grid->model()->index(1, 0)).center());
        click(dialog);
    });
    EXPECT_EQ(desk.under(&below).open("seekstock")->text(), "B1");
    click(below);
    EXPECT_EQ(presses, 0);
    time += 1000;
    click(below);
    EXPECT_EQ(presses, 1);
}

TEST_F(PickerTest, AQueryRefusesAnUnknownCodeAndKeepsIt) {
    inDialog([this](QWidget &dialog) {
        type(dialog, "ZZ");
        press(dialog, Qt::Key_Tab);
        picture(dialog, "query");
        EXPECT_EQ(shop.messages.last(), "W此資料不在檔內");
        type(dialog, "\b\b");
        press(dialog, Qt::Key_Escape);
    });
    EXPECT_FALSE(desk.open("stocksfmt"));
}

TEST_F(PickerTest, ATouchOnCancelLeavesAQueryWithAnUnknownCode) {
    inDialog([](QWidget &dialog) {
        type(dialog, "ZZ");
        for (auto *button : dialog.findChildren<QPushButton *>()) {
            if (button->text() != "取消") continue;
            QTest::mousePress(button, Qt::LeftButton);
            QCoreApplication::processEvents(); // a finger isn't off the glass at once
            QTest::mouseRelease(button, Qt::LeftButton);
        }
    });
    EXPECT_FALSE(desk.open("stocksfmt"));
    EXPECT_EQ(shop.messages.asked, QStringList());
}

TEST(Query, FindsByPartsAndMindsTheCase) {
    TestShop shop;
    shop.add("ctm", {{"ctmno", "1"}, {"ctmname", "Ann [1]"}, {"ctmkname", "VIP2"}});
    shop.add("ctm", {{"ctmno", "2"}, {"ctmname", "ann 10"}, {"ctmkname", "AVIP"}});
    const QuerySpec spec{.name = {},
                         .title = {},
                         .table = "ctm",
                         .key = "ctmno",
                         .fields = {field::text("", "ctmname"), field::text("", "ctmkname")},
                         .tests = {{"ctmkname", QuerySpec::Begins}}};
    const struct {
        const char *name, *category;
        size_t hits;
    } cases[] = {{"nn", "", 2}, {"Ann", "", 1}, {"[1]", "", 1},  {"n_1", "", 1}, {"a%0", "", 1},
                 {"*", "", 0},  {"", "VIP", 1}, {"", "VIP_", 0}, {"", "", 2}};
    for (const auto &c : cases) {
        Row criteria = shop.store.blank("ctm");
        criteria.set("ctmname", c.name);
        criteria.set("ctmkname", c.category);
        EXPECT_EQ(findMatches(shop.store, spec, criteria).size(), c.hits) << c.name << c.category;
    }
}

TEST_F(PickerTest, ABrowseListIsSortedAndSearched) {
    const PickerSpec spec{.name = "browse",
                          .title = "盤點資料瀏覽",
                          .key = "no",
                          .columns = {{"盤點單號", "no"}, {"庫別名稱", "name", 20}, {"數量", "count"}},
                          .touch = PickerSpec::Double,
                          .sorts = {"no", "name", "count"}};
    const Rows rows{{{"no", "3"}, {"name", "夜市"}, {"count", 10}},
                    {{"no", "1"}, {"name", "門市"}, {"count", 9}},
                    {{"no", "2"}, {"name", "中正"}, {"count", 100}}};
    const struct {
        int order;
        const char *typed, *answer;
    } cases[] = {{0, "", "1"}, {0, "2", "2"}, {1, "", "2"}, {1, "門", "1"}, {2, "", "1"}, {0, "9", "3"}};
    for (const auto &c : cases) {
        inDialog([&](QWidget &dialog) {
            auto *order = dialog.findChild<QComboBox *>("order");
            order->setCurrentIndex(c.order);
            emit order->activated(c.order);
            auto *search = dialog.findChild<QLineEdit *>("search");
            search->setText(c.typed);
            emit search->textEdited(c.typed);
            picture(dialog, "browse");
            press(dialog, Qt::Key_Return);
        });
        EXPECT_EQ(pick(desk, spec, rows)->text(), c.answer) << c.order << c.typed;
    }
}

TEST(Query, ARangeMayBeOpenAtEitherEnd) {
    TestShop shop;
    for (int day : {1, 2, 3})
        shop.add("inp", {{"tradeno", QString::number(day)}, {"tradedate", QDate(2026, 3, day)}});
    const QuerySpec spec{
        .name = {},
        .title = {},
        .table = "inp",
        .key = "tradeno",
        .fields = {field::fromDate("從", "", "tradedate"), field::upToDate("至", "", "tradedate")}};
    const struct {
        QDate from, to;
        size_t hits;
    } cases[] = {{{}, {}, 3},
                 {{2026, 3, 2}, {}, 2},
                 {{}, {2026, 3, 1}, 1},
                 {{2026, 3, 2}, {2026, 3, 2}, 1},
                 {{2026, 3, 3}, {2026, 3, 1}, 0}};
    for (const auto &c : cases)
        EXPECT_EQ(findMatches(shop.store, spec, {{"xbeginno", c.from}, {"xendno", c.to}}).size(), c.hits);
}

TEST_F(PickerTest, AQueryMayLookInSeveralTables) {
    shop.add("sup", {{"supno", "S1"}, {"supname", "大同"}});
    shop.add("inp", {{"tradeno", "P1"}, {"supno", "S1"}});
    shop.add("inp", {{"tradeno", "P2"}});
    addQueryDialog(windows,
                   {.name = "bysupplier",
                    .title = "廠商進貨查詢處理",
                    .table = "inp",
                    .key = "tradeno",
                    .fields = {field::text("廠商名稱", "supname"), field::text("備註", "remark")},
                    .rows =
                        [](const Desk &desk, const Row &criteria) {
                            return desk.shop.store.read("SELECT inp.* FROM inp JOIN sup USING (supno) "
                                                        "WHERE supname = ?",
                                                        {criteria["supname"]});
                        },
                    .hits = {.name = "lookinp",
                             .title = "進貨單據瀏覽",
                             .key = "tradeno",
                             .columns = {{"進貨單號", "tradeno"}}},
                    .opened = [](Form &form, const Desk &) { form.setValue("supname", "大同"); }});
    inDialog([](QWidget &dialog) {
        press(dialog, Qt::Key_Return); // nobody has typed into this field
        EXPECT_TRUE(dialog.isVisible());
        auto &name = *dialog.findChild<QLineEdit *>("supname");
        name.setFocus();
        name.selectAll();
        name.insert("大同");
        press(dialog, Qt::Key_Return);
    });
    EXPECT_EQ(desk.open("bysupplier").value_or(Value("-")).text(), "P1");
}

TEST_F(PickerTest, EnterInTheLastFieldOfAQueryMeansOk) {
    inDialog([](QWidget &dialog) {
        type(dialog, "B2");
        press(dialog, Qt::Key_Return);
    });
    EXPECT_EQ(desk.open("stocksfmt").value_or(Value("-")).text(), "B2");
}

TEST_F(PickerTest, AFieldListsFromWhatIsTypedAndItsButtonEverything) {
    inDialog([](QWidget &query) {
        const auto cancel = [](int rows) {
            inDialog([rows](QWidget &picker) {
                EXPECT_EQ(picker.findChild<QTableView *>()->model()->rowCount(), rows);
                press(picker, Qt::Key_Escape);
            });
        };
        auto *code = query.findChild<QLineEdit *>("stno");
        type(query, "B2");
        cancel(4);
        query.findChild<QToolButton *>("stno_pick")->click();
        EXPECT_EQ(code->text(), "B2");
        cancel(2);
        press(query, Qt::Key_F2);
        EXPECT_EQ(code->text(), "");
        press(query, Qt::Key_Escape);
    });
    EXPECT_FALSE(desk.open("stocksfmt"));
}
