/*
 * Tests the window chkstock, in which stock is counted, together with its file import and the
 * printed lists. The fixture starts with 10 of A and 4 of C in W1 and 3 of A in W2, so every
 * expected stock can be worked out from these three numbers. Tests type into the lines, save, and
 * compare held(), which gives warehouse:goods:quantity, or lines(), which gives number, goods,
 * warehouse, book quantity, counted quantity and cost. Answers to questions are queued before the
 * button that raises them is pressed.
 */
#include "base/big5.h"
#include "inventory/stock_desk.h"
#include "trade/goods/stock.h"
#include "trade/inventory/count.h"
#include <QLineEdit>
#include <QTableView>

namespace {
struct CountWindow : StockDesk {
    CountWindow() {
        move("W1", "A", 10);
        move("W1", "C", 4);
        move("W2", "A", 3);
    }
    void move(const char *warehouse, const char *goods, int quantity) {
        // Adds the quantity to what is there instead of setting it, so -3 stands for a sale.
        shop.store.write([&] { addToStock(shop.store, warehouse, {goods, quantity}); });
    }
    void save(RecordWindow &window) {
        // Saving a new count is followed by the question for another one, which is declined. In
        // other states the answers that the test has queued stay untouched.
        if (window.state() == Editing::Adding) shop.messages.answers = {Answer::No};
        window.press("savebtn");
    }
    /// Into the line whose count is about to be typed.
    static void enterWarehouse(RecordWindow &window, const char *warehouse) {
        // Two steps back lead from the count to the warehouse of the same line. Enter then returns
        // to the count, so the function can be called twice in a row.
        for (int i = 0; i < 2; ++i) press(window, Qt::Key_Backtab, Qt::ShiftModifier);
        type(window, warehouse + QString("\r"));
    }
    /// Imports a file of this name and content.
    void importFile(RecordWindow &window, const char *name, const QByteArray &content,
                    const std::function<void(QWidget &)> &inQuestion = {}) {
        QFile file(shop.folder.filePath(name));
        // Empty content leaves the file unwritten, which is how a test gets a name without a file.
        // Closing it below makes sure that the import reads the whole content.
        if (!content.isEmpty() && file.open(QFile::WriteOnly)) file.write(content);
        file.close();
        inDialog([&](QWidget &dialog) {
            choose(dialog, {{"file", file.fileName()}});
            picture(dialog, "chkstockin");
            // A question that the import itself asks has to be prepared before the button is
            // clicked.
            if (inQuestion) inDialog(inQuestion);
            click(dialog, "import");
            dialog.close();
        });
        click(window, "import");
    }
    void setUpImport(char format) {
        using enum Setting;
        for (Setting on : {stock_import_enabled, stock_imp_goods_sel, stock_imp_qty_sel, stock_imp_wh_sel})
            shop.settings.set(on, true);
        shop.settings.set(stock_import_format, format);
        // Positions for fixed columns count from 1: warehouse at 5 to 6, goods at 7 to 10,
        // quantity at 11 to 16. In a file with commas the quantity is column 1, the warehouse 2
        // and the goods 3.
        for (const auto &[setting, value] : {std::pair(stock_imp_wh_start, 5),
                                             {stock_imp_wh_len, 2},
                                             {stock_imp_goods_start, 7},
                                             {stock_imp_goods_len, 4},
                                             {stock_imp_qty_start, 11},
                                             {stock_imp_qty_len, 6},
                                             {stock_csv_goods_col, 3},
                                             {stock_csv_qty_col, 1},
                                             {stock_csv_wh_col, 2}})
            shop.settings.set(setting, value);
    }
    /// Without the empty one that follows a quantity.
    static QString lines(RecordWindow &window) {
        Rows counted = window.lines()->lines();
        std::erase_if(counted, [](const Row &line) { return line["goodno"].isBlank(); });
        return all(counted, {"pkno", "goodno", "stno", "baseqty", "factqty", "cost"});
    }
};
}

TEST_F(CountWindow, CostsAreShownOnlyToThoseWhoMaySeeThem) {
    shop.settings.set(Setting::rights_enabled, true);
    for (const bool sees : {true, false}) {
        shop.session.seesCost = sees;
        in("chkstock", [&](RecordWindow &window) {
            const QAbstractItemModel &grid = *window.lines()->findChild<QTableView *>()->model();
            QStringList captions;
            // The captions come from the model, so the cost column must be absent from it and not
            // just hidden in the view.
            for (int i = 0; i < grid.columnCount(); ++i)
                captions << grid.headerData(i, Qt::Horizontal).toString();
            EXPECT_EQ(captions.contains("成本"), sees);
        });
    }
}

TEST_F(CountWindow, WhoCountedIsLockedByItsOwnSwitchAndNotByThoseOfThePayments) {
    // Both payment switches are on in either round; if they had a say, the field would be locked
    // in the round that expects it open.
    shop.settings.set(Setting::pos_pay_off_allowance, true);
    shop.settings.set(Setting::pos_pay_off_other1, true);
    for (const bool locked : {false, true}) {
        shop.settings.set(Setting::stock_count_staff_locked, locked);
        in("chkstock", [&](RecordWindow &window) {
            window.press("newbtn");
            EXPECT_EQ(window.findChild<QLineEdit *>("salesno")->isReadOnly(), locked);
            window.press("abortbtn");
        });
    }
}

TEST_F(CountWindow, EnterAsksForTheWarehouseOnlyWhereTheCountHasNone) {
    in("chkstock", [&](RecordWindow &window) {
        press(window, Qt::Key_A, Qt::AltModifier);
        press(window, Qt::Key_F6);
        // The new count has the warehouse W1, so Enter goes from the goods straight to the
        // quantity. Once the warehouse is emptied, the same key stops at the warehouse of the line
        // first.
        type(window, "A\r8\r");
        window.form().setValue("stno", "");
        type(window, "A\rW2\r5\r");
        save(window);
    });
    EXPECT_EQ(held(), "W1:A:8 W1:C:4 W2:A:5");
}

TEST_F(CountWindow, ACountMovesItsDifferenceOnceHoweverOftenItIsEdited) {
    shop.settings.set(Setting::log_change_log, true);
    in("chkstock", [&](RecordWindow &window) {
        press(window, Qt::Key_A, Qt::AltModifier);
        press(window, Qt::Key_F6);
        type(window, "A\r8\r");
        // Counted 8 against a book of 10 is a difference of -2. After the sale of 3 the stock is
        // 7, and saving applies the difference: 7 - 2 = 5, not 8.
        EXPECT_EQ(lines(window), "1:A:W1:10:8:90");
        picture(window, "chkstock-adding");
        move("W1", "A", -3); // sold meanwhile
        save(window);
        picture(window, "chkstock");
        EXPECT_EQ(held(), "W1:A:5 W1:C:4 W2:A:3");

        press(window, Qt::Key_E, Qt::AltModifier);
        press(window, Qt::Key_F6);
        type(window, "\r\r");
        save(window);
        EXPECT_EQ(held(), "W1:A:5 W1:C:4 W2:A:3") << "passing the cells reads nothing";

        const auto change = [&](const QString &sql, const Values &values) {
            int changed = 0;
            shop.store.write([&] { changed = shop.store.execute(sql, values); });
            return changed;
        };
        // Takes the stock row away behind the window's back. Saving the unchanged count must
        // create it again, otherwise the UPDATE below would change no row.
        EXPECT_EQ(change("DELETE FROM dgoods WHERE stno='W1' AND goodno=?", {"A"}), 1);
        press(window, Qt::Key_E, Qt::AltModifier);
        save(window);
        EXPECT_EQ(change("UPDATE dgoods SET quantity=? WHERE stno='W1' AND goodno='A'", {Decimal(5)}), 1)
            << "what was counted has its place in the warehouse";

        press(window, Qt::Key_E, Qt::AltModifier);
        press(window, Qt::Key_F6);
        type(window, "\r");
        enterWarehouse(window, "W2");
        // Another warehouse brings its own book quantity, while the typed count stays 8.
        EXPECT_EQ(lines(window), "1:A:W2:3:8:90");
        enterWarehouse(window, "W1");
        // The stock is 5 and this count has taken 2 from it, so the book without it is 7. Against
        // the 8 counted the difference becomes +1, and the stock after saving is 8.
        EXPECT_EQ(lines(window), "1:A:W1:7:8:90") << "the book without this count";
        save(window);
        EXPECT_EQ(held(), "W1:A:8 W1:C:4 W2:A:3");

        shop.messages.answers = {Answer::Yes};
        window.press("delbtn");
    });
    // Deleting takes back the +1, which leaves 7. With the 3 in W2 the total kept with the goods
    // is 10.
    EXPECT_EQ(held(), "W1:A:7 W1:C:4 W2:A:3");
    EXPECT_EQ(shop.store.find("goods", "goodno", "A")["quantity"].number(), 10);
    const auto logged = [](const Row &entry) {
        QStringList values;
        // Looks through the whole entry, whatever column the number of the count and COMMIT stand
        // in.
        for (int i = 0; i < entry.size(); ++i) values << entry.at(i).text();
        return values.contains("C00001") && values.contains("COMMIT");
    };
    EXPECT_EQ(std::ranges::count_if(shop.log.entries(), logged), 4);
}

TEST_F(CountWindow, AHugeCountIsNotDeletedBeforeItIsSaidThatOtherStationsWillWait) {
    shop.add("sgoods", {{"tradeno", "C1"}, {"datadate", shop.clock.today()}});
    shop.store.write([&] {
        // The recursive query makes 10000 lines in one statement, numbered from 1.
        shop.store.execute("INSERT INTO sgitem (tradeno, pkno, stno, goodno) "
                           "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i+1 FROM n WHERE i<10000) "
                           "SELECT 'C1', i, 'W1', 'G' || i FROM n");
    });
    const auto stored = [&] { return shop.store.read("SELECT id FROM sgitem").size(); };
    // A second presence in the same data folder acts as another station. The round with it comes
    // first, so it has entered before it leaves.
    Presence other(shop.path + "/data");
    for (const bool othersWork : {true, false}) {
        othersWork ? void(other.enter()) : other.leave();
        in("chkstock", [&](RecordWindow &window) {
            shop.messages.asked.clear();
            window.press("editbtn");
            window.press("savebtn");
            EXPECT_FALSE(shop.messages.asked.join(' ').contains("須等候")) << "nothing has changed";
            // With others at work the warning is declined and the lines must survive; alone, the
            // question to delete is confirmed.
            shop.messages.answers = {othersWork ? Answer::No : Answer::Yes};
            window.press("delbtn");
            EXPECT_EQ(shop.messages.asked.join(' ').contains("共有 10000 筆資料要處理,期間其他工作站須等候"),
                      othersWork);
            if (!othersWork) return;
            shop.messages.asked.clear();
            // The No is for another count after saving, the Yes for deleting the one just saved.
            shop.messages.answers = {Answer::No, Answer::Yes};
            window.press("newbtn");
            window.press("savebtn");
            EXPECT_FALSE(shop.messages.asked.join(' ').contains("須等候")) << "a new count without lines";
            window.press("delbtn");
        });
        EXPECT_EQ(stored(), othersWork ? 10000 : 0);
    }
}

TEST_F(CountWindow, AsksBeforeASecondCountMovesTheSameGoods) {
    const auto count = [&](RecordWindow &window, const char *goods, const char *counted) {
        press(window, Qt::Key_F6);
        type(window, goods + QString("\r%1\r").arg(counted));
    };
    // What the other station does between the typing and the saving of the first count. Just the
    // first row touches different goods; an empty count means that a stored count is deleted.
    const struct {
        const char *button, *goods, *counted; ///< by another station
        bool asks;
    } others[] = {{"newbtn", "C", "2", false},
                  {"newbtn", "A", "8", true},
                  {"editbtn", "A", "9", true},
                  {"delbtn", "A", "", true}};
    for (const auto &other : others)
        in("chkstock", [&](RecordWindow &window) {
            window.press("newbtn");
            count(window, "A", "5");
            // The second window is opened inside the handler of the first, so its change is stored
            // while the first count is still unsaved.
            in("chkstock", [&](RecordWindow &second) {
                shop.messages.answers = {other.counted[0] ? Answer::No : Answer::Yes};
                // Goes to the last count, which the edit and the delete then work on. The rounds
                // share one shop, so counts from earlier rounds are there to be found.
                second.press("endbtn");
                second.press(other.button);
                if (!other.counted[0]) return;
                count(second, other.goods, other.counted);
                second.press("savebtn");
            });
            shop.messages.answers = {Answer::No}; // no next count, or not to move the stock twice
            window.press("savebtn");
            EXPECT_EQ(shop.messages.last().contains("另一張盤點單"), other.asks) << other.button;
            // Where the save was declined, the count is still being entered and has to be given
            // up.
            window.press("abortbtn");
        });
}

TEST_F(CountWindow, GoodsThatWereCountedSinceAreNamedWhenAnEarlierCountMovesTheirStock) {
    in("chkstock", [&](RecordWindow &window) {
        const auto tells = [&](const char *button, const char *counted) {
            // Old messages are cleared, so the result tells about this one action alone. An empty
            // count stands for deleting, which needs a Yes.
            shop.messages.asked.clear();
            shop.messages.answers = {counted[0] ? Answer::No : Answer::Yes};
            window.press(button);
            if (counted[0]) {
                press(window, Qt::Key_F6);
                type(window, QString("A\r%1\r").arg(counted));
                window.press("savebtn");
            }
            return shop.messages.asked.contains("S 這次盤點後又盤點過下列貨品,庫存會再變動,請重新盤點:\nA");
        };
        // Two counts of A are made, 8 and then 9. Changing the second tells nothing, as no count
        // follows it.
        EXPECT_FALSE(tells("newbtn", "8"));
        EXPECT_FALSE(tells("newbtn", "9"));
        EXPECT_FALSE(tells("editbtn", "7")) << "the last one";
        // From the first count on, the later one is affected: both editing and deleting it name A.
        // The last delete meets the count that remains, and nothing follows that one.
        window.press("topbtn");
        EXPECT_TRUE(tells("editbtn", "6"));
        EXPECT_TRUE(tells("delbtn", ""));
        EXPECT_FALSE(tells("delbtn", ""));
    });
}

TEST_F(CountWindow, BoxesThatAreCountedAsSuchAreToldBeforeTheirPiecesGetLost) {
    shop.settings.set(Setting::goods_unit_conv, true);
    // BOX holds 12 pieces of A, and the stock is kept in pieces. Counting 3 of BOX as such is
    // therefore questioned before it is saved.
    shop.add("goods", {{"goodno", "BOX"}, {"pgoodno", "A"}, {"pqty", 12}});
    in("chkstock", [&](RecordWindow &window) {
        window.press("newbtn");
        press(window, Qt::Key_F6);
        type(window, "BOX\r3\r");
        shop.messages.answers = {Answer::No};
        window.press("savebtn");
        EXPECT_TRUE(shop.messages.last().startsWith("N下列貨品的庫存記在單件。") &&
                    shop.messages.last().contains("BOX"));
        // No keeps the count open with nothing stored.
        EXPECT_EQ(window.state(), Editing::Adding);
        window.press("abortbtn");
    });
}

TEST_F(CountWindow, GoodsInSeveralLinesMoveTheStockToWhatWasCountedInAll) {
    // An exact copy of a line is dropped without a question. Two different counts, 5 and 6, are
    // added up to 11 if the user agrees; with No nothing is saved, and the 8 of the first round
    // remains.
    const struct {
        const char *typed;
        bool copies;
        Answer addsUp;
        const char *held;
    } counts[] = {{"A\r8\r", true, Answer::None, "W1:A:8 W1:C:4 W2:A:3"},
                  {"A\r5\rA\r6\r", false, Answer::No, "W1:A:8 W1:C:4 W2:A:3"},
                  {"A\r5\rA\r6\r", false, Answer::Yes, "W1:A:11 W1:C:4 W2:A:3"}};
    for (const auto &count : counts)
        in("chkstock", [&](RecordWindow &window) {
            window.press("newbtn");
            press(window, Qt::Key_F6);
            type(window, count.typed);
            if (count.copies) {
                press(window, Qt::Key_Up);
                click(window, "Scmdbtn3");
            }
            shop.messages.answers = {Answer::No};
            // Two questions come in this order: whether to add up, then whether to make another
            // count.
            if (count.addsUp != Answer::None) shop.messages.answers = {count.addsUp, Answer::No};
            window.press("savebtn");
            EXPECT_EQ(held(), count.held);
            if (count.addsUp == Answer::No) return window.press("abortbtn");
            EXPECT_EQ(window.lines()->lines().size(), 1u);
        });
}

TEST_F(CountWindow, AProposedCountFollowsTheBooksAndATypedOneStays) {
    in("chkstock", [&](RecordWindow &window) {
        const auto typeAgain = [&](const char *keys) {
            // F6 leads back to the goods of the line, so the same line is changed each time.
            press(window, Qt::Key_F6);
            type(window, keys);
            return lines(window);
        };
        press(window, Qt::Key_A, Qt::AltModifier);
        // Nothing has been typed as a count yet, so the book quantity is proposed, and it changes
        // along with warehouse and goods.
        EXPECT_EQ(typeAgain("A\r"), "1:A:W1:10:10:90");
        enterWarehouse(window, "W2");
        EXPECT_EQ(lines(window), "1:A:W2:3:3:90");
        EXPECT_EQ(typeAgain("C\r"), "1:C:W2:0:0:0");
        enterWarehouse(window, "W1");
        type(window, "4\r");
        EXPECT_EQ(lines(window), "1:C:W1:4:4:0") << "typed, though it is what was proposed";
        // After the typed 4 just the book quantity follows the goods: 10 in the book, still 4
        // counted. Saving therefore brings A in W1 down to 4.
        EXPECT_EQ(typeAgain("A\r"), "1:A:W1:10:4:90");
        save(window);
    });
    EXPECT_EQ(held(), "W1:A:4 W1:C:4 W2:A:3");
}

TEST_F(CountWindow, IsFilledFromAWarehouseOrFromTickedGoods) {
    in("chkstock", [&](RecordWindow &window) {
        window.press("newbtn");
        window.form().setValue("stno", "");
        click(window, "fill");
        // Without a warehouse the lines come from the stock of every warehouse, ordered by goods.
        EXPECT_EQ(lines(window), "1:A:W1:10:10:100 2:A:W2:3:3:100 3:C:W1:4:4:40");
        window.form().setValue("stno", "W2");
        // Lines are there already, so filling asks first. No leaves the three lines alone, Yes
        // replaces them by those of W2.
        shop.messages.answers = {Answer::No, Answer::Yes};
        click(window, "fill");
        EXPECT_EQ(window.lines()->lines().size(), 3u);
        click(window, "fill");
        inDialog([](QWidget &list) {
            choose(list, {{"xbkindno", "M"}, {"xekindno", "O"}});
            click(list, "load");
            click(list, "all");
            picture(list, "ogoodadd");
            press(list, Qt::Key_F3);
        });
        click(window, "batch");
        // C comes from the ticked list. W2 holds none of it, so its book quantity and its proposed
        // count are 0.
        EXPECT_EQ(lines(window), "1:A:W2:3:3:100 2:C:W2:0:0:40");
        save(window);
        EXPECT_EQ(all({window.record()}, {"tradeno", "imaxno"}), "C00001:2");
    });
}

TEST_F(CountWindow, EnterLeadsFromOneQuantityOfAListToTheNext) {
    in("chkstock", [&](RecordWindow &window) {
        window.press("newbtn");
        window.form().setValue("stno", "");
        click(window, "fill");
        press(window, Qt::Key_F6);
        type(window, "\r9\r2\r5\r");
        save(window);
    });
    EXPECT_EQ(held(), "W1:A:9 W1:C:5 W2:A:2");
}

TEST_F(CountWindow, SheetsShowOneWarehouseAndTheFirstOneNoResult) {
    shop.add("sgoods", {{"tradeno", "COUNT-OF-MARCH"}, {"stno", "W1"}});
    for (const auto &[goods, warehouse] : {std::pair("A", "W1"), {"C", "W2"}})
        shop.add("sgitem", {{"tradeno", "COUNT-OF-MARCH"},
                            {"goodno", goods},
                            {"stno", warehouse},
                            {"baseqty", 10},
                            {"factqty", 77}});
    // The sheet to count by shows the book quantity 10 but not the result 77. It is limited to W1,
    // the warehouse of the count, so C, which stands in W2, is missing.
    const QString toCount = printed("pchkstock", {{"counted", 0}}, {"COUNT-OF-MARCH"});
    EXPECT_TRUE(holds(toCount, "烏龍茶 10"));
    EXPECT_FALSE(toCount.contains("77") || toCount.contains("花生"));
    EXPECT_TRUE(
        holds(printed("pchkstock", {{"stno", "W2"}, {"order", 3}}, {"COUNT-OF-MARCH"}), "花生 10 77"));
    // An empty warehouse does not mean all of them: neither line fits.
    printed("pchkstock", {{"stno", ""}}, {"COUNT-OF-MARCH"});
    EXPECT_EQ(shop.messages.last(), "S無資料");
}

TEST_F(CountWindow, StockIsPrintedAsStoredOrAsOfADay) {
    shop.settings.set(Setting::rpt_stock_recalc_option, true);
    // One receipt of C into W2 on each of two days, with the day as its quantity. They are added
    // as documents only, so the stored stock does not contain them.
    for (const int day : {10, 11}) {
        const QString number = QString::number(day);
        shop.add("inp", {{"tradeno", number}, {"stno", "W2"}, {"tradedate", QDate(2026, 3, day)}});
        shop.add("ipitem", {{"tradeno", number}, {"goodno", "C"}, {"tradeqty", day}});
    }
    // As stored: 10 and 3 of A make 13 in two rows.
    EXPECT_TRUE(holds(printed("pdgqty", {{"kindno", "T"}}), "總計 2 筆 13"));
    // Worked out from documents up to the first day, which leaves 10 of C. The 11 of the next day
    // come too late, and the stock of the fixture has no documents behind it.
    EXPECT_TRUE(holds(printed("pdgqty", {{"recompute", 1}, {"plain", 1}, {"lastday", QDate(2026, 3, 10)}}),
                      "C 花生 W2 倉庫 10 斤 總計 1 筆"));
    printed("pdgqty", {{"recompute", 1}, {"xestno", "W1"}});
    EXPECT_EQ(shop.messages.last(), "W無此資料");
    // One row for each of the goods, and 10 + 4 + 3 = 17 pieces. Leaving out the empty ones drops
    // a row but not a piece.
    EXPECT_TRUE(holds(printed("pgqty"), "總計 3 筆 17"));
    EXPECT_TRUE(holds(printed("pgqty", {{"noempty", 1}}), "總計 2 筆 17"));
}

TEST_F(CountWindow, AFileReplacesTheLinesOrIsMergedIntoThem) {
    setUpImport('0');
    in("chkstock", [&](RecordWindow &window) {
        window.press("newbtn");
        // Columns are measured in Big5 bytes: the two characters at the start fill the first four.
        // The code 471 stands for A, so 2 and 5 are added up to 7, and the unit behind the 2 is
        // ignored. X9 gets a line although it is named in the message.
        importFile(
            window, "a.txt",
            big5::encode(
                u"花生W1C        1\r\n    W1471    2kg\r\n\r\n    W1A        5\r\n    W2X9       6\r\n"));
        EXPECT_EQ(lines(window), "1:A:W1:10:7:100 2:C:W1:4:1:40 3:X9:W2:0:6:0");
        EXPECT_TRUE(holds(shop.messages.last(), "X9"));

        setUpImport('2');
        // No merges the file into the lines: C gets 9 instead of 1, A in W2 is added, and what the
        // file does not mention stays.
        shop.messages.answers = {Answer::No};
        importFile(window, "b.csv", "count,where,what\n9,W1,C\n2,W2,471\n");
        EXPECT_EQ(lines(window), "1:A:W1:10:7:100 2:C:W1:4:9:40 3:X9:W2:0:6:0 4:A:W2:3:2:100");
        save(window);

        window.press("editbtn");
        // Yes replaces all lines by the one in the file. Saving also takes back what the dropped
        // lines had moved, so C returns to 4 and W2 to 3.
        shop.messages.answers = {Answer::Yes};
        importFile(window, "c.csv", "count,where,what\n8,W1,A\n");
        EXPECT_EQ(lines(window), "1:A:W1:10:8:100");
        save(window);

        window.press("newbtn");
        importFile(window, "d.csv", "count,where,what\n8,w1,A\n1,W2,A\n1,,C\n2,w1,C\n");
        // Warehouse codes are case-sensitive here. The unknown w1 stands in two rows but is told
        // once, and the row with an empty warehouse is not reported.
        EXPECT_EQ(shop.messages.last(), "S 匯入檔內有 1 個代號查無庫別:\nw1");
        shop.messages.answers = {Answer::Yes};
        // Full-width digits and a letter l in place of a 1 are no numbers, while 2 with a unit is
        // taken and an empty quantity is passed over. Rows are numbered with the heading as the
        // first.
        importFile(window, "e.csv", "count,where,what\n１２,W1,A\nl5,W1,C\n2箱,W2,A\n,W2,C\n");
        EXPECT_TRUE(holds(shop.messages.last(), "有 2 行的數量不是數字"));
        EXPECT_TRUE(holds(shop.messages.last(), "\n第2行「１２」、第3行「l5」"));
    });
    EXPECT_EQ(held(), "W1:A:8 W1:C:4 W2:A:3");
}

TEST_F(CountWindow, AColumnThatTheSettingsLeaveOutIsTold) {
    setUpImport('2');
    in("chkstock", [&](RecordWindow &window) {
        window.press("newbtn");
        for (const auto &[column, told] : {std::pair(Setting::stock_imp_qty_sel, "未選擇數量"),
                                           {Setting::stock_imp_wh_sel, "未選擇庫別"}}) {
            // Sets all columns again, as the round before has switched one off. The lines are
            // emptied so that there is nothing to replace or merge.
            setUpImport('2');
            shop.settings.set(column, false);
            window.lines()->setLines({});
            importFile(window, "a.csv", "count,where,what\n8,W1,A\n");
            EXPECT_TRUE(holds(shop.messages.last(), told));
        }
    });
}

TEST_F(CountWindow, AFileWithTabsIsOfTheWarehouseInItsName) {
    setUpImport('1');
    // Even with goods numbered 471 in the shop, the code is taken as A, as the expected line
    // shows.
    shop.add("goods", {{"goodno", "471"}});
    in("chkstock", [&](RecordWindow &window) {
        window.press("newbtn");
        for (const auto &[key, expected] :
             {std::pair(Qt::Key_Escape, ""), {Qt::Key_Return, "1:A:W2:3:5:100"}}) {
            const auto answer = [key = key](QWidget &warehouse) { press(warehouse, key); };
            // The file has no warehouse, so one is asked for, and Enter accepts W2 from the name.
            // Escape imports nothing. The quantity 4.8 becomes 5, and the unknown X9 is told but
            // gets no line.
            importFile(window, "w2.txt", "471\t4.8\nX9\t1\n", answer);
            EXPECT_EQ(lines(window), expected);
        }
        EXPECT_TRUE(holds(shop.messages.last(), "X9"));
    });
}

TEST_F(CountWindow, AFileThatCannotBeTakenIsToldAndChangesNoLine) {
    // The third case sets the goods column to 0, the others keep 3. In the last one A and 471 are
    // the same goods, so 60000 and 40000 add up to 100000 and exceed the limit, though neither
    // does alone.
    const struct {
        const char *name, *content, *told;
        int goodsColumn = 3;
    } cases[] = {{"a.txt", "-\n1,W1,A", "與選擇的標準型態不一致"},
                 {"none.csv", "", "找不到檔案"},
                 {"a.csv", "-\n1,W1,A", "未設定貨品代號的位置", 0},
                 {"a.csv", "-\n1,W1,A\n1,W1", "第3行第3欄"},
                 {"a.csv", "-\n60000,W1,A\n40000,W1,471", "超過 99999.9999"}};
    setUpImport('2');
    in("chkstock", [&](RecordWindow &window) {
        window.press("newbtn");
        // Gives the window lines that a faulty import could damage. The Yes below would allow
        // replacing them, so it is the file that prevents it and not the answer.
        click(window, "fill");
        const QString before = lines(window);
        for (const auto &c : cases) {
            shop.settings.set(Setting::stock_csv_goods_col, c.goodsColumn);
            shop.messages.answers = {Answer::Yes};
            importFile(window, c.name, c.content);
            EXPECT_TRUE(holds(shop.messages.last(), c.told));
            EXPECT_EQ(lines(window), before);
        }
    });
}
