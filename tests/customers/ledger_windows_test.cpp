/*
 * Checks the two customer ledgers, point adjustments (adpoint) and prepayments (preout), through
 * their document windows, pickers, queries and reports. The document tests enter, change and
 * delete through write and erase and compare the stored balances after each step. The other tests
 * start from addDocuments, which puts rows straight into the store, so a test that needs matching
 * balances calls recomputeBalances first. The opening entry under openingNumber runs through all
 * of this: it counts towards a balance but is not offered or totalled as a document.
 */
#include "customers/member.h"
#include <QTableView>

namespace {
struct LedgerWindows : MemberTest {
    /// Presses a button of a document window, fills fields and saves.
    void write(QWidget &window, const char *button, const std::map<const char *, QString> &fields) {
        click(window, button);
        // The map is ordered by the addresses of the field names, not by their text, so the fields
        // are filled in no dependable order. A test must not rely on one field being filled before
        // another.
        for (const auto &[field, text] : fields) fill(window, field, text);
        picture(window, window.objectName());
        // Queued before the save, so that a question raised by it is answered with No.
        shop.messages.answers = {Answer::No};
        click(window, "savebtn");
    }
    void erase(QWidget &window) {
        // The confirmation is asked during the click, so Yes has to be there beforehand.
        shop.messages.answers = {Answer::Yes};
        click(window, "delbtn");
    }
    // Stores the same five entries in both ledgers. The four documents add up to 100 (20 + 10 + 30
    // + 40) and the opening entry brings another 500. C0002 owns documents 2 and 1 and the opening
    // entry, together 530, and its number 2 is a day older than number 1.
    void addDocuments() {
        const QDate today = shop.clock.today();
        const struct {
            const char *number, *customer;
            QDate day;
            int figure;
        } all[] = {{"2", "C0002", today.addDays(-1), 20},
                   {"1", "C0002", today, 10},
                   {"3", "C0003", today, 30},
                   {"4", "C0004X", today, 40},
                   {openingNumber, "C0002", today.addDays(-9), 500}};
        for (const auto &each : all) {
            shop.add("adpoint", {{"tradeno", each.number},
                                 {"ctmno", each.customer},
                                 {"tradedate", each.day},
                                 {"addpoint", each.figure},
                                 {"remark", QString("生日%1禮").arg(each.figure)}});
            shop.add("preout", {{"cashino", each.number},
                                {"ctmno", each.customer},
                                {"datadate", each.day},
                                {"cashpay", each.figure},
                                {"preamt", each.figure}});
        }
    }
};
}

TEST_F(LedgerWindows, PointAdjustmentsMoveTheBalanceButTheirDeletionWaitsForTheRecompute) {
    in("adpoint", [&](QWidget &window) {
        write(window, "newbtn", {{"ctmno", "C0002"}, {"addpoint", "10"}, {"usepoint", "3"}});
        EXPECT_EQ(balances() + ' ' + shown(window, "pointchg"), "7 0 7");
        // An edit replaces what the document did before: the balance goes from 7 to 4, not to 11.
        write(window, "editbtn", {{"addpoint", "4"}, {"usepoint", "0"}});
        EXPECT_EQ(balances(), "4 0");
        click(window, "editbtn");
        // Picks another customer for the stored document. The save must take the 4 points back
        // from C0002 and book 4 - 9 = -5 for C0003.
        inDialog([](QWidget &query) { type(query, "C0003\r\r\r\r\r\r\r"); });
        click(window, "ctmno_search");
        fill(window, "usepoint", "9");
        click(window, "savebtn");
        EXPECT_EQ(balances() + ' ' + balances("C0003"), "0 0 -5 0");
        erase(window);
    });
    EXPECT_FALSE(shop.store.readOne("SELECT * FROM adpoint"));
    // Deleting the document leaves its -5 in the balance; the recompute below brings it to 0
    // because no document is left.
    EXPECT_EQ(balances("C0003"), "-5 0");
    in("chkctmpoint", [&](QWidget &window) {
        picture(window, "chkctmpoint");
        type(window, "\r\r");
    });
    EXPECT_EQ(shop.messages.last(), "S檢核完畢!");
    EXPECT_EQ(balances("C0003"), "0 0");
}

TEST_F(LedgerWindows, PrepaymentsAreTakenBackAsTheyAreStored) {
    // The test types cashino itself in this mode; fill fails on a read-only field.
    shop.settings.set(Setting::num_prepay_mode, '1');
    // Plays a second workstation: the bonus and the balance change in one write while the open
    // window keeps the copy it read earlier. postDocument gets the new and the stored row and so
    // moves the balance by their difference.
    const auto otherStationAdds = [&](int bonus) {
        shop.store.write([&] {
            const Row stored = shop.store.find("preout", "cashino", "K1");
            Row changed = stored;
            changed.set("subpay", stored["subpay"].number() + bonus);
            postDocument(shop.store, Balance::Prepaid, changed, stored);
            shop.store.update("preout", stored, changed);
        });
    };
    in("preout", [&](QWidget &window) {
        // The blanks before K1 are dropped on saving, since the row is found under K1 afterwards.
        // Cash and bonus both count for the balance: 1000 + 200 = 1200.
        write(window, "newbtn",
              {{"cashino", "  K1"}, {"ctmno", "C0002"}, {"cashpay", "1000"}, {"subpay", "200"}});
        EXPECT_EQ(balances() + ' ' + shown(window, "mobtel"), "0 1200 0900-000-102");
        write(window, "editbtn", {{"cashpay", "800"}});
        EXPECT_EQ(balances(), "0 1000");
        // The taxed amount follows the cash of 800 and leaves out the bonus of 200.
        EXPECT_EQ(shop.store.find("preout", "cashino", "K1")["taxamount"].number(), 800);

        // Both numbers are refused: the first equals K1 once its blank is gone, the second is kept
        // for opening entries. abortbtn then leaves the unsaved entry.
        for (const char *taken : {" K1", openingNumber}) {
            write(window, "newbtn", {{"cashino", taken}, {"ctmno", "C0002"}, {"cashpay", "5"}});
            EXPECT_TRUE(shop.messages.last().startsWith('W')) << taken;
            click(window, "abortbtn");
        }
        EXPECT_EQ(balances(), "0 1000");
        // The stored document is now worth 1050 while the window still knows 1000. The deletion
        // has to take back the stored figure, or 50 would remain in the final balance.
        otherStationAdds(50);
        erase(window);
        write(window, "newbtn", {{"cashino", "K2"}, {"ctmno", ""}, {"cashpay", "300"}});
        EXPECT_EQ(shop.store.find("preout", "cashino", "K2")["preamt"].number(), 300) << "nobody's balance";
    });
    EXPECT_EQ(balances(), "0 0");
}

TEST_F(LedgerWindows, OpeningEntriesAreNoDocuments) {
    addDocuments();
    for (const auto &[name, key] : {std::pair("adpoint", "tradeno"), std::pair("preout", "cashino")}) {
        // The init capture gives the lambda a variable of its own, because C++17 does not let a
        // lambda capture a structured binding directly.
        const auto look = [&, key = key](QWidget &window) {
            EXPECT_NE(shown(window, key), openingNumber);
            click(window, "endbtn");
            EXPECT_EQ(shown(window, key), "4");
        };
        // The window is opened on the opening entry itself and must still show something else.
        in(name, look, {openingNumber});
    }
    for (const char *picker : {"seekadp", "seekpreout"})
        in(picker, [&](QWidget &window) {
            picture(window, picker);
            EXPECT_EQ(window.findChild<QTableView *>()->model()->rowCount(), 4);
        });
    EXPECT_TRUE(holds(report("pdchgpoint"), "總計 4 筆 100 0"));
    EXPECT_TRUE(holds(report("pdpreout"), "總計 4 筆 100 0 100"));
    EXPECT_TRUE(holds(report("ppointio", {{"lcctmno", "C0002"}}), "期初 生日500禮 500 0 500"));
    // 115.03.16 is 16 March 2026 (115 + 1911). From that day on C0002 has document 1 with 10
    // points; the line brought forward counts as a second record but adds nothing to the sum.
    // Without a start day the count is 3 and the sum 20 + 10 = 30.
    const QString prepaid = report("ppreoutio", {{"lcctmno", "C0002"}}),
                  points = report("ppointio", {{"lcctmno", "C0002"}, {"ldbdayno", "115.03.16"}});
    EXPECT_TRUE(holds(prepaid, "前期預收 0 0 0 0 500"));
    EXPECT_TRUE(holds(prepaid, "總計 3 筆 30 0 30 0")) << "without what is brought forward";
    EXPECT_TRUE(holds(points, "總計 2 筆 10 0")) << points.toStdString();
}

TEST_F(LedgerWindows, QueriesFindByDaysAndCustomer) {
    addDocuments();
    inDialog([&](QWidget &dialog) {
        picture(dialog, "adpsfmt");
        type(dialog, "\rC0005\r\r\r");
        // A query without hits stays open, so the customer can be typed over and the search
        // repeated. The single hit for C0003 is then returned without a list to choose from.
        EXPECT_EQ(shop.messages.last(), "S 查無資料");
        fill(dialog, "ctmno", "C0003");
        press(dialog, Qt::Key_Return);
    });
    EXPECT_EQ(desk.open("adpsfmt").value_or(Value()).text(), "3");

    for (const char *query : {"adpsfmt", "preoutsfmt"}) {
        inDialog([&](QWidget &dialog) {
            fill(dialog, "xbeginno", "115.1.1");
            type(dialog, "\rC0002\r\r");
            // The work for the hit list must be queued before the last Return, which opens it.
            // C0002 has three entries in the period, but the opening entry is not among the two
            // rows.
            inDialog([&](QWidget &hits) {
                picture(hits, hits.objectName());
                EXPECT_EQ(hits.findChild<QTableView *>()->model()->rowCount(), 2);
                press(hits, Qt::Key_Return);
            });
            press(dialog, Qt::Key_Return);
        });
        // Return takes the row the list starts on, which is a different document in each query.
        // Comparing with a QString compares the text, not the two pointers.
        EXPECT_EQ(desk.open(query).value_or(Value()).text(), query == QString("adpsfmt") ? "2" : "1");
    }
}

TEST_F(LedgerWindows, ReportsHoldWhatIsChosen) {
    addDocuments();
    // The rows were stored without booking them, so the balances are computed first; the range C
    // to D covers all customers used here.
    for (Balance balance : {Balance::Points, Balance::Prepaid})
        recomputeBalances(shop.store, balance, "C", "D");
    EXPECT_TRUE(holds(report("pctmpoint", {{"dbbirthdate", "67.3.12"}, {"debirthdate", "67.3.12"}}),
                      "總計 1 筆 530"));
    EXPECT_TRUE(holds(report("pdchgpoint", {{"cremark", "30"}}), "陳志明 生日30禮 30"));
    in("pctmprepay", [&](QWidget &window) {
        click(window, "nonzero");
        click(window, "prtbtn");
    });
    // 560 is 530 for C0002 and 30 for C0003. The 40 of C0004X does not appear.
    EXPECT_TRUE(holds(takePapers(), "總計 2 筆 560"));
    EXPECT_TRUE(holds(report("ppreout", {}, {"2"}), "合計預收 20 預收餘額 530"));

    const struct {
        const char *report, *field, *typed, *said;
    } refused[] = {
        {"ppointio", "lcctmno", "", "W請輸入會員代號!"},      {"ppointio", "lcctmno", "C0005", "S查無資料"},
        {"ppreoutio", "lcctmno", "", "S客戶代號不可為空白!"}, {"ppreoutio", "lcctmno", "C0005", "S無資料"},
        {"pdchgpoint", "cremark", "%", "S 查無資料"},         {"pdpreout", "lcbctmno", "C0005", "S無資料"}};
    // Each choice must yield a message and no paper. The percent sign is searched for as a plain
    // character; as a wildcard it would match every remark.
    for (const auto &c : refused) {
        EXPECT_EQ(report(c.report, {{c.field, c.typed}}), "");
        EXPECT_EQ(shop.messages.last(), c.said);
    }
}
