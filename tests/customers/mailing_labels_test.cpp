/*
 * Checks the window that prints address labels. Customers are chosen by address or as buyers of a
 * period, the print button then opens a list in which the number of labels can be changed, and
 * confirming that list prints. The listed helper cancels the list to look at the choice alone,
 * while the printing test edits a row and confirms.
 */
#include "framework/forms/line_grid.h"
#include "support/whole_program.h"

namespace {
struct MailingLabelsTest : WholeProgram {
    MailingLabelsTest() {
        shop.settings.setNamed("title", "好日子");
        shop.add("ctm", {{"ctmno", "C1"},
                         {"ctmname", "Wang"},
                         {"addressc", "台北市中山區南京東路二段100號5樓"},
                         {"attention", "王小明"}});
        shop.add("ctm", {{"ctmno", "C2"}, {"ctmname", "Lin"}, {"addressc", "台北市大安區"}});
        shop.add("ctm", {{"ctmno", "C3"}, {"ctmname", "Chen"}, {"addressc", "高雄市"}});
    }
    /// The codes that the list offers; it is cancelled.
    static QString listed(QWidget &window) {
        QString codes;
        // The lambda fills codes while the click below is still running, so it has to be queued
        // before that click.
        inDialog([&](QWidget &list) {
            for (const Row &row : list.findChild<LineGrid *>()->lines()) codes += row["ctmno"].text();
            click(list, "取消");
        });
        click(window, "prtbtn");
        return codes;
    }
};
}

TEST_F(MailingLabelsTest, EachCustomerGetsAsManyAsTheListSays) {
    in("plabelc", [&](QWidget &window) {
        put(window, "addressc", "台北");
        click(window, "客戶名稱");
        picture(window, "plabelc");
        EXPECT_FALSE(window.findChild<QWidget *>("exportbtn")->isVisible());
        // Sorted by name, Lin (C2) comes before Wang (C1), so Wang is row 1 in the loop below.
        EXPECT_EQ(listed(window), "C2C1");
        EXPECT_FALSE(QFile::exists(paper("客戶郵寄標籤列印")));
        for (const auto &[kind, pages] : {std::pair{"連續標籤紙", 4}, {"A4", 1}}) {
            click(window, kind);
            inDialog([](QWidget &list) {
                auto *grid = list.findChild<LineGrid *>();
                // This is a copy of the row; the change reaches the grid through setLine.
                Row wang = grid->lines()[1];
                wang.set("outside", 3);
                grid->setLine(1, wang);
                picture(list, "plabbroc");
                click(list, "確定");
            });
            click(window, "prtbtn");
            const QString labels = takePaper("客戶郵寄標籤列印");
            // Three labels for Wang and one for Lin make four, each with the shop's title. Label
            // paper gives each its own page, A4 holds them all on one.
            EXPECT_EQ(labels.count(u'\f'), pages);
            EXPECT_EQ(labels.count("Wang"), 3);
            EXPECT_EQ(labels.count("好日子"), 4);
        }
    });
}

TEST_F(MailingLabelsTest, BuyersOfAPeriodAreListedOnce) {
    in("plabelc", [&](QWidget &window) {
        click(window, "buyers");
        EXPECT_EQ(shop.messages.last(), "W無銷貨資料,無法選取此功能");
        // Without any sales the choice of buyers is refused and the list keeps all customers.
        EXPECT_EQ(listed(window), "C1C2C3");
    });
    int day = 0;
    for (const char *buyer : {"C1", "C3", "C25", "C3", ""})
        shop.add("outp",
                 {{"tradeno", QString::number(++day)}, {"ctmno", buyer}, {"tradedate", QDate(2026, 3, day)}});
    in("plabelc", [&](QWidget &window) {
        click(window, "buyers");
        put(window, "xbdate", "1150302");
        // 1150302 is 2 March 2026, which leaves out C1's sale of the 1st. C3 bought twice and
        // appears once, the sale without a buyer adds nothing, and C25 is listed without a
        // customer record. The order is that of text, so C25 precedes C3.
        EXPECT_EQ(listed(window), "C25C3");
    });
}
