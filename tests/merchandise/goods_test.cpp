/*
 * Drives the goods windows by keys and clicks on a test shop and checks what ends up in the store.
 * A test adds its records first, runs its steps in the record window through inGoods, which closes
 * the window with Esc, and reads the result back with stored. The steps for a window are handed to
 * inDialog before the call, key or click that opens it, and nested dialogs keep the same order.
 * What is typed reaches the goods table with F3, so a test that expects a changed row presses it
 * before the steps end.
 */
#include "all_windows.h"
#include "base/big5.h"
#include "framework/forms/picture_box.h"
#include "framework/kinds/record_window.h"
#include "support/test_desk.h"
#include "trade/goods/stock.h"
#include "trade/sample/sample.h"
#include <QLineEdit>
#include <QTableView>
#include <QToolButton>

namespace {
struct GoodsTest : testing::Test, TestDesk {
    GoodsTest() {
        // Windows are opened by name through the desk, so they have to be registered before a test
        // opens its first one.
        windows = allWindows();
        shop.settings.set(Setting::ui_no_continue_after_save, true);
    }
    /// Does something in the goods master.
    void inGoods(const std::function<void(RecordWindow &)> &steps) {
        // The steps are handed over before desk.open, and the Esc after them closes the window so
        // that the call can come back. The cast is to a reference, so a window of another kind
        // throws std::bad_cast instead of passing on a null pointer.
        inDialog([&](QWidget &window) {
            steps(dynamic_cast<RecordWindow &>(window));
            press(window, Qt::Key_Escape);
        });
        desk.open("goods");
    }
    Row stored(const char *code) { return shop.store.find("goods", "goodno", code); }
};
// Four decimal places, so that rounding a price on its way through the form would show when the
// rows are compared.
const Decimal fine = *Decimal::parse(u"12.3456");
}

TEST_F(GoodsTest, AChangeTouchesNothingElse) {
    shop.add("goods",
             {{"goodno", "A"}, {"cost", fine}, {"listprice", fine}, {"promprice", 9}, {"stocks", "x"}});
    shop.settings.set(Setting::rights_enabled, true);
    // Without the right to see costs the form has no editor for the cost. The saved row must still
    // hold the old cost, not a blank for the field that was left out.
    shop.session.seesCost = false;
    const Row before = stored("A");
    inGoods([&](RecordWindow &window) {
        EXPECT_FALSE(window.form().editor("cost"));
        press(window, Qt::Key_E, Qt::AltModifier);
        type(window, "Tea");
        press(window, Qt::Key_F3);
    });
    const Row after = stored("A");
    // Goes through the columns of the row as it was read back, so a column that is added to the
    // table later is compared too. Only kindno, the field that took the typing, may differ.
    for (int i = 0; i < after.size(); ++i)
        EXPECT_EQ(after.at(i).text(), after.name(i) == "kindno" ? "Tea" : before.at(i).text())
            << after.name(i);
}

TEST_F(GoodsTest, WarnsOfABarcodeInUseAndSavesItAllTheSame) {
    shop.add("goods", {{"goodno", "A"}, {"gbarcode", "471"}});
    inGoods([&](RecordWindow &window) {
        press(window, Qt::Key_A, Qt::AltModifier);
        type(window, " B\r 471\r"); // nobody would find a code that begins with a blank
        EXPECT_EQ(shop.messages.last(), "S 有相同之條碼編號,貨品代號為 A");
        press(window, Qt::Key_F3);
    });
    // Both values are found without their leading blanks: " B" was saved as B and " 471" as 471.
    // The warning didn't stop F3 from saving.
    EXPECT_EQ(stored("B")["gbarcode"].text(), "471");
    EXPECT_EQ(stored("B")["datadate"].date(), shop.clock.today());
}

TEST_F(GoodsTest, ThatComeBackFindTheirStock) {
    shop.store.write([&] {
        // The stock is there before the goods record is. The new record for A has to start with
        // the sum of both stores, 61 + 2 = 63, and not with nothing.
        addToStock(shop.store, "W1", {"A", 61});
        addToStock(shop.store, "W2", {"A", 2});
    });
    inGoods([&](RecordWindow &window) {
        press(window, Qt::Key_A, Qt::AltModifier);
        type(window, "A\r");
        press(window, Qt::Key_F3);
    });
    EXPECT_EQ(stored("A")["quantity"].number(), 63);
}

TEST_F(GoodsTest, CopiesOtherGoods) {
    shop.add("goods", {{"goodno", "A"},
                       {"goodname", "茶"},
                       {"gbarcode", "471"},
                       {"cost", fine},
                       {"notaxmk", 1},
                       {"photopath", "jpg/a.jpg"}});
    shop.add("goods", {{"goodno", "B"}, {"stopmark", 1}, {"photopath", "jpg/b.jpg"}});
    inGoods([&](RecordWindow &window) {
        window.goTo("B");
        press(window, Qt::Key_E, Qt::AltModifier);
        // Answers the window that Alt+Q opens below: A is the record to copy from, while B is the
        // one being changed.
        inDialog([](QWidget &dialog) {
            type(dialog, "A");
            press(dialog, Qt::Key_Return);
        });
        press(window, Qt::Key_Q, Qt::AltModifier);
        press(window, Qt::Key_F3);
    });
    const Row goods = stored("B");
    EXPECT_EQ(goods["goodname"].text() + goods["gbarcode"].text(), "茶471");
    EXPECT_EQ(shop.messages.last(), "S 有相同之條碼編號,貨品代號為 A");
    EXPECT_EQ(goods["cost"].number(), fine);
    EXPECT_TRUE(goods["notaxmk"].on() && goods["stopmark"].on()) << "marks are only added";
    // B had a picture of its own, which the copy leaves alone, whereas its blank name and barcode
    // were filled from A.
    EXPECT_EQ(goods["photopath"].text(), "jpg/b.jpg");
}

TEST_F(GoodsTest, AQueryListsWhatMatches) {
    // A1 is to match as the beginning of a category: it finds A1 and A10 but not BA1, where it
    // stands further on. That makes two hits, and Down moves from A to B.
    for (const auto &[code, kind] : {std::pair{"A", "A1"}, {"B", "A10"}, {"C", "BA1"}})
        shop.add("goods", {{"goodno", code}, {"kindno", kind}, {"goodname", "100%"}});
    inDialog([](QWidget &query) {
        type(query, "\rA1\t%"); // category and a part of the name
        // Handed over while the query is still open, because the Return that ends the query brings
        // up the list of hits.
        inDialog([](QWidget &hits) {
            EXPECT_EQ(hits.findChild<QTableView *>()->model()->rowCount(), 2);
            press(hits, Qt::Key_Down);
            press(hits, Qt::Key_Return);
        });
        press(query, Qt::Key_Return);
    });
    EXPECT_EQ(desk.open("goodsfmt").value_or(Value()).text(), "B");
}

TEST_F(GoodsTest, PicturesAreCopiedUnderShortNames) {
    // Twenty times five characters make a folder name of 100, so the path of the source alone is
    // far beyond the limit of 50.
    const QString folder = shop.path + "/" + QString("long ").repeated(20);
    QDir().mkpath(folder);
    const auto make = [&](const QString &name, QColor colour) {
        QImage image(8, 8, QImage::Format_RGB32);
        image.fill(colour);
        EXPECT_TRUE(image.save(folder + name));
        return folder + name;
    };
    // Forty of these characters take 80 bytes in Big5, so the file name is too long as well and
    // has to be shortened, not just moved to another folder.
    const QString name = "/" + QString("茶").repeated(40) + ".jpg";
    const QString red = keepPicture(shop.folder, make(name, Qt::red), 50);
    EXPECT_LE(big5::width(red), 50);
    EXPECT_EQ(keepPicture(shop.folder, folder + name, 50), red) << "the same picture is kept once";
    // The same path now holds another picture. It must get a name of its own, so the name can't be
    // derived from the path alone.
    const QString blue = keepPicture(shop.folder, make(name, Qt::blue), 50);
    EXPECT_NE(blue, red);
    // Shows that the blue picture didn't overwrite the red one. JPEG loses a little colour, hence
    // a bound and not exactly 255.
    EXPECT_GT(QImage(shop.folder.filePath(red)).pixelColor(4, 4).red(), 200);
    // A picture that already lies in the shop's folder is answered with its name there, without a
    // second copy.
    EXPECT_EQ(keepPicture(shop.folder, shop.folder.filePath(blue), 50), blue);
}

TEST_F(GoodsTest, AChosenPictureIsSavedWithTheGoods) {
    shop.add("goods", {{"goodno", "A"}, {"photopath", "C:\\gone.jpg"}});
    const QString file = shop.path + "/tea.jpg";
    ASSERT_TRUE(QImage(8, 8, QImage::Format_RGB32).save(file));
    inGoods([&](RecordWindow &window) {
        press(window, Qt::Key_E, Qt::AltModifier);
        inDialog([&](QWidget &dialog) {
            dialog.findChild<QLineEdit *>()->setText(file);
            press(dialog, Qt::Key_Return);
        });
        window.form().editor("photopath")->findChild<QToolButton *>("choose")->click();
        press(window, Qt::Key_F3);
    });
    // The path is kept relative to the shop's folder, and it replaces the one to a file that
    // doesn't exist.
    EXPECT_EQ(stored("A")["photopath"].text(), "jpg/tea.jpg");
    EXPECT_TRUE(shop.folder.exists("jpg/tea.jpg"));
}

/// Every window of the goods opens on a shop's data, at both sizes.
TEST_F(GoodsTest, Opens) {
    loadSample(shop);
    const Values code{"A001", int(Editing::Changing)};
    for (const double scale : {1.0, 1.125}) {
        theme::apply(*qApp, scale);
        for (const char *name : {"goods", "seekgood", "goodsfmt", "chogood", "goodref", "lookpgood",
                                 "lookkind", "lookunit", "looksqty", "goodspg"}) {
            inDialog([&](QWidget &window) {
                // Only record windows are stretched to the screen size; the others keep the size
                // they open with.
                if (dynamic_cast<RecordWindow *>(&window))
                    window.resize(scale > 1 ? QSize(1920, 1080) : QSize(1024, 768));
                // Lets the pending layout and painting happen first, or the picture could show a
                // window that is half built.
                QCoreApplication::processEvents();
                picture(window, QString(name) + (scale > 1 ? "-wide" : ""));
                press(window, Qt::Key_Escape);
            });
            desk.open(name, code);
        }
    }
}

TEST_F(GoodsTest, EnterInTheListOfUnitsTakesTheGoodsThatWereTyped) {
    shop.add("goods", {{"goodno", "PIECE"}});
    shop.add("goods", {{"goodno", "BOX"}, {"pgoodno", "PIECE"}, {"pqty", 12}});
    // Enter is pressed without moving in the list, so the answer must be the goods that were asked
    // for and not the BOX that holds 12 of them.
    inDialog([](QWidget &units) { press(units, Qt::Key_Return); });
    EXPECT_EQ(desk.open("lookpgood", {"PIECE"})->text(), "PIECE");
}

TEST_F(GoodsTest, ADoubleClickOnTheCaptionMakesABarcode) {
    inGoods([&](RecordWindow &window) {
        const auto make = [&](const QString &column) {
            QTest::mouseDClick(window.findChild<QWidget *>(column + "_caption"), Qt::LeftButton);
            return window.form().value(column.toStdString()).text();
        };
        EXPECT_EQ(make("gbarcode"), "");
        EXPECT_TRUE(shop.messages.asked.isEmpty()) << "not while browsing";
        window.press("newbtn");
        // The check digit is still missing: 2 x 1 + 1 x 3 = 5, and 5 more make 10, so 200000000001
        // becomes 2000000000015.
        window.form().setValue("gbarcode", "200000000001");
        EXPECT_EQ(make("gbarcode"), "2000000000015");
        EXPECT_EQ(make("goodname"), "");
        // The field was empty, so a new number is made. It follows the one in gbarcode although
        // that isn't saved yet: 200000000002 with check digit 2, since 2 + 2 x 3 = 8.
        EXPECT_EQ(make("sgoodno"), "2000000000022");
        window.press("abortbtn");
    });
}

TEST_F(GoodsTest, APromotionThatEndsBeforeItBeginsIsTold) {
    shop.add("goods", {{"goodno", "A"}, {"bpdate", QDate(2026, 3, 25)}});
    inGoods([&](RecordWindow &window) {
        press(window, Qt::Key_E, Qt::AltModifier);
        inDialog([](QWidget &promotion) {
            // Year 115 of the Republic is 2026, so the promotion ends on 2 March, 23 days before
            // it begins on the 25th.
            promotion.findChild<Form *>()->type("epdate", "1150302");
            press(promotion, Qt::Key_Escape);
        });
        press(window, Qt::Key_X, Qt::AltModifier);
        EXPECT_EQ(shop.messages.asked, QStringList("S 促銷止日早於促銷起日,促銷不會生效"));
        press(window, Qt::Key_F3);
    });
}

TEST_F(GoodsTest, EscLeavesAPromotionAndDropsOnlyWhatIsWrong) {
    const QDate day(2026, 3, 1);
    shop.add("goods", {{"goodno", "A"}, {"bpdate", day}});
    inGoods([&](RecordWindow &window) {
        press(window, Qt::Key_E, Qt::AltModifier);
        inDialog([](QWidget &promotion) {
            promotion.findChild<Form *>()->type("promprice", "30");
            // Typed into the field that has the focus after the price. It isn't a date, and Esc
            // must drop it without a message, keeping the old date as well as the new price.
            type(promotion, "99");
            press(promotion, Qt::Key_Escape);
        });
        press(window, Qt::Key_X, Qt::AltModifier);
        press(window, Qt::Key_F3);
    });
    EXPECT_EQ(stored("A")["bpdate"].date(), day);
    EXPECT_EQ(stored("A")["promprice"].number(), 30);
    EXPECT_EQ(shop.messages.asked, QStringList());
}
