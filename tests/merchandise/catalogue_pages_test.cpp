/*
 * Checks that a page of goods for the till can be entered, is refused while something is wrong,
 * and can be found again. The page is typed in and saved with F3, then another page is looked up
 * through the query and its picker, and the store is read last.
 */
#include "support/whole_program.h"
#include <QLabel>
#include <QTableView>

using CataloguePagesTest = WholeProgram;

TEST_F(CataloguePagesTest, GoodsArePutOnAPageThatIsFoundAgain) {
    shop.add("goods", {{"goodno", "TEA"}});
    shop.add("posgset", {{"thno", "0"}, {"thname", "麵包"}});
    in("posgset", [&](QWidget &window) {
        click(window, "newbtn");
        press(window, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "S設定編號未輸入");
        // Each return goes on to the next field: number, name, position and first goods.
        type(window, "1\rDrinks\r2\rTEA");
        EXPECT_EQ(window.findChild<QLabel *>("goodno22_caption")->text(), "[8-1]商品");
        put(window, "goodno24", "NONE");
        press(window, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "W此資料不在檔內");
        put(window, "goodno24", "TEA");
        picture(window, "posgset");
        press(window, Qt::Key_F3);

        // The inner dialog is prepared within the outer one, since it opens only when the query's
        // button is clicked.
        inDialog([](QWidget &query) {
            inDialog([](QWidget &picker) {
                auto *list = picker.findChild<QTableView *>();
                // The click in column 2 must leave the picker open; the one in column 1 chooses
                // the row.
                for (const int column : {2, 1}) {
                    EXPECT_TRUE(picker.isVisible()) << "the order chooses nothing";
                    QTest::mouseClick(list->viewport(), Qt::LeftButton, {},
                                      list->visualRect(list->model()->index(0, column)).center());
                }
            });
            click(query, "thno_pick");
            click(query, "確定");
        });
        click(window, "seabtn");
        EXPECT_EQ(shown(window, "thname"), "麵包");
    });
    const Row page = shop.store.find("posgset", "thno", "1");
    ASSERT_TRUE(page);
    EXPECT_EQ(page["tindex"].text() + page["goodno1"].text() + page["goodno24"].text(), "2TEATEA");
}
