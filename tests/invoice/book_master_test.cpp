/*
 * Tests the windows in which a shop keeps its invoice books: recpseq, where a book is typed in,
 * fetched, edited or deleted, and getrecpseq2, which imports number tracks from a file. The tests
 * work in the window, then look at the stored rows or ask InvoiceBooks which number comes next.
 * Periods are written as ROC year and month, so 11503 is March 2026, and a book here covers two
 * months.
 */
#include "base/big5.h"
#include "invoice_desk.h"
#include "trade/invoice/invoice_book.h"

using BookMasterTest = InvoiceDesk;

TEST_F(BookMasterTest, AddsABookThatIssuesFromItsFirstNumber) {
    shop.settings.set(Setting::einv_roll_fetch, true);
    in("recpseq", [&](QWidget &window) {
        click(window, "newbtn");
        form(window).focusOn("brecpmoth");
        // The last number is one below the first, so F3 has to refuse. The other fields keep what
        // was typed, and putting final3 right is enough for the second F3. The track is typed in
        // small letters and shows up as CD later.
        type(window, "11503\r\rcd\r20000000\r19999999\r");
        press(window, Qt::Key_F3);
        EXPECT_EQ(shop.messages.last(), "W發票終止號碼不可小於啟始號碼");
        form(window).setValue("final3", "20000049");
        picture(window, "recpseq");
        EXPECT_LE(window.minimumSizeHint().width(), 1024);
        press(window, Qt::Key_F3);

        click(window, "newbtn");
        // No month has been entered in the new record yet, so the fetch must stop with a message.
        click(window, "fetch");
        EXPECT_EQ(shop.messages.last(), "S 始迄月份輸入有問題,請檢查");
        form(window).focusOn("brecpmoth");
        type(window, "11505\r");
        // The answer holds two entries that look alike. Only the one inside the Label1 span
        // counts, as the EF number taken from the second book shows.
        shop.devices.httpAnswer =
            R"(NO:XX,00000000,00000001 <span id="Label1">NO:EF,30000000,30000049,07</span>)";
        click(window, "fetch");
        press(window, Qt::Key_F3);

        // Waits for the list that browbtn opens; Return there brings the first book back into the
        // form.
        inDialog([&](QWidget &list) {
            picture(list, "lookrecpbrs");
            press(list, Qt::Key_Return);
        });
        click(window, "browbtn");
        EXPECT_EQ(form(window).value("rphead3").text(), "CD");
    });
    InvoiceBooks books(shop);
    books.use("000001");
    // The counter holds the number used last, so a fresh book stands one below its first:
    // 19999999, and the next one taken is 20000000.
    EXPECT_EQ(books.current()["nowcount2"].text(), "19999999");
    EXPECT_EQ(books.take(InvoiceKind::Roll, shop.clock.today(), 1), QStringList("CD20000000"));
    books.use("000002");
    // The last day of the period from 11505 to 11506 still belongs to the book.
    EXPECT_EQ(books.take(InvoiceKind::Roll, QDate(2026, 6, 30), 1), QStringList("EF30000000"));
    EXPECT_EQ(count("rphitem"), 4);
}

TEST_F(BookMasterTest, ShowsTheCounterOfTheEInvoicesAndNeverSetsItBack) {
    InvoiceBooks books(shop);
    books.buy({"AB", "1", "50"});
    // Seven numbers bring nowcount2 to 7, while nowcount3 stays at zero.
    books.take(InvoiceKind::Roll, shop.clock.today(), 7);
    in("recpseq", [&](QWidget &window) {
        EXPECT_EQ(shown(window, "nowcount3") + ' ' + shown(window, "nowcount2"), "00000000 00000007");
        click(window, "editbtn");
        put(window, "final3", "99");
        // The window still shows 7 while the store moves on to 8. Saving must write the new final3
        // without putting the old counter back.
        books.take(InvoiceKind::Roll, shop.clock.today(), 1); // a till sells meanwhile
        click(window, "savebtn");
        EXPECT_EQ(shown(window, "final3") + ' ' + shown(window, "nowcount2"), "00000099 00000008");
    });
}

TEST_F(BookMasterTest, AsksBeforeInvoicesLoseTheirBook) {
    InvoiceBooks(shop).buy({"AB", "1", "50"});
    const QString bought = shop.store.readValue("SELECT brecpmoth FROM recpseq").text();
    in("recpseq", [&](QWidget &window) {
        // Returns the month as stored, not as shown, so a move that was refused gives the old
        // month.
        const auto move = [&](const char *first, const char *last) {
            click(window, "editbtn");
            put(window, "brecpmoth", first);
            put(window, "erecpmoth", last);
            click(window, "savebtn");
            return shop.store.readValue("SELECT brecpmoth FROM recpseq").text();
        };
        EXPECT_EQ(move("11505", "11506"), "11505") << "nothing was issued from it";
        EXPECT_EQ(move("11503", "11504"), bought);
        // A sale with a number from this book makes it one that has issued invoices. The same move
        // that went through above now raises a question, and No keeps the book where it was.
        shop.add("outp", {{"tradeno", "1"}, {"recpno", "AB00000001"}, {"tradedate", shop.clock.today()}});
        shop.messages.answers = {Answer::No};
        EXPECT_EQ(move("11505", "11506"), bought);
        // The refused save has left the record in editing, which must end before the delete button
        // is tried.
        click(window, "abortbtn");
        shop.messages.answers = {Answer::No};
        click(window, "delbtn");
        EXPECT_TRUE(shop.messages.last().startsWith("N這一本開過發票")) << shop.messages.last().toStdString();
        EXPECT_EQ(count("recpseq"), 1);
    });
}

TEST_F(BookMasterTest, AsksBeforeItImportsTheTracksOfAnotherBusiness) {
    // The business number has seven digits here, as its leading zero is lost. It must differ from
    // 12345675 but match 04595257.
    const QString file = fileWith(
        "vat,kind,name,months,track,first,last\r\n4595257,07,,115/03 ~ 115/04,AB,01000000,01000049\r\n");
    in("getrecpseq2", [&](QWidget &window) {
        put(window, "brecpmoth", "11503");
        put(window, "erecpmoth", "11504");
        form(window).setValue("file", file);
        const auto import = [&](const char *own, Answer answer) {
            shop.store.write([&] { shop.store.execute("UPDATE company SET idno = ?", {own}); });
            shop.messages.asked.clear();
            // The No matters only if the question about the other business comes up. For 04595257
            // it does not, so the import goes through despite this answer.
            shop.messages.answers = {answer};
            click(window, "import");
            return shop.messages.asked.front().contains("統一編號 4595257 的,本店是 12345675");
        };
        EXPECT_TRUE(import("12345675", Answer::No));
        EXPECT_EQ(count("recpseq"), 0);
        EXPECT_FALSE(import("04595257", Answer::No)) << "a spreadsheet has dropped the zero";
        EXPECT_EQ(count("recpseq"), 1);
    });
}

TEST_F(BookMasterTest, ImportsTheTracksOfOnePeriodWholeOrNotAtAll) {
    const QString head = "營業人統編,發票類別代號,發票類別,發票期別,發票字軌名稱,發票起號,發票迄號\r\n";
    // The form =\"...\" is how spreadsheets keep leading zeros. The last number comes without it
    // and has lost its zero, so the import has to cope with both in one line.
    const QString march = "=\"04595257\",07,一般稅額,115/03 ~ 115/04,AB,=\"01000000\",1000049\r\n";
    const QString may = "04595257,07,一般稅額,115/05 ~ 115/06,CD,20000000,20000049\r\n";
    in("getrecpseq2", [&](QWidget &window) {
        const auto import = [&](const QString &lines) {
            form(window).setValue("file", fileWith(big5::encode(QString(head + lines))));
            click(window, "import");
            return shop.messages.last();
        };
        // Without a period in the form there is nothing to choose the lines by, so even a good
        // file is refused.
        EXPECT_EQ(import(march), "S 起迄月份未輸入,請檢查");
        form(window).focusOn("brecpmoth");
        type(window, "11503\r");
        picture(window, "getrecpseq2");
        EXPECT_EQ(import(may), "S 檔案內沒有此期別的發票字軌,資料未匯入");
        // The first line is good and the second lacks its first number. Neither may be stored,
        // which the counts below confirm.
        EXPECT_TRUE(import(march + "04595257,07,一般稅額,115/03 ~ 115/04,EF,,30000049\r\n")
                        .contains("輸入資料不完整"));
        EXPECT_EQ(count("recpseq") + count("rphead"), 0);

        // The May line is passed over as another period, the first March line is stored, and its
        // repetition is reported and skipped. One book remains.
        EXPECT_EQ(import(may + march + march), "S 匯入完成");
        EXPECT_TRUE(shop.messages.asked.contains(
            "S 發票期別11503~11504字軌AB發票起號01000000發票迄號1000049重複不匯入"));
    });
    ASSERT_EQ(count("recpseq"), 1);
    InvoiceBooks books(shop);
    books.use("000001");
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB01000000");
}
