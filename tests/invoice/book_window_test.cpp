/*
 * Tests the windows used at the counter for the book in use: buying one, switching to another,
 * adjusting its count and seeing what is left. Further dialogs open on top of the first, so the
 * handlers are nested, each given before the key or button that opens its dialog. What the windows
 * have done is then read through InvoiceBooks, mostly as the next number to be issued.
 */
#include "invoice_desk.h"
#include "trade/invoice/invoice_book.h"
#include <QLabel>

namespace {
struct BookWindowTest : InvoiceDesk {
    TestCare care;
    // Works on the same shop as the windows, so it sees what they store. The shop belongs to the
    // base and is therefore built first.
    InvoiceBooks books{shop};
};
}

TEST_F(BookWindowTest, TheCounterBuysABookAndGoesOn) {
    inDialog([&](QWidget &window) {
        // With no book to issue from, Return in recpall leads to the entry of a new one, so this
        // handler has to be waiting by then.
        inDialog([&](QWidget &entry) {
            for (const char *key : {"keyA", "keyB"}) click(entry, key);
            // The first Enter leaves the track, which the two keys have set to AB. Then 123 is
            // refused for being smaller than 1234567.
            type(entry, "\r1234567\r123\r");
            EXPECT_EQ(shop.messages.last(), "W發票終止號碼不可小於啟始號碼") << "and what was typed stays";
            picture(entry, "recpadd");
            // Adds to the 123 that stayed, giving 12345678: large enough now, but eight digits
            // against seven.
            type(entry, "45678\r");
            EXPECT_EQ(shop.messages.last(), "S 啟始號碼與終止號碼的位數不同,請檢查");
            // One backspace leaves 1234567, equal to the first number. A book of a single invoice
            // is accepted.
            type(entry, "\b\r");
        });
        picture(window, "recpall-none");
        press(window, Qt::Key_Return);
    });
    desk.open("recpall", {"二聯"});
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB01234567");
}

TEST_F(BookWindowTest, NothingIsStoredWhereTheNumbersWereTypedTooEarly) {
    books.buy({"AB", "1", "50"});
    // The last evening of the period March to April, when someone may already type in the numbers
    // of the next one.
    shop.clock.time = QDateTime(QDate(2026, 4, 30), QTime(21, 0));
    inDialog([&](QWidget &window) {
        inDialog([&](QWidget &entry) {
            // No stops the CD numbers from being stored, and Escape then leaves the entry. The
            // book AB must stay the only one and remain in use.
            shop.messages.answers = {Answer::No};
            type(entry, "CD\r1\r9\r");
            press(entry, Qt::Key_Escape);
        });
        click(window, "Scmdbtn1");
        press(window, Qt::Key_Escape);
    });
    desk.open("recpall");
    EXPECT_TRUE(shop.messages.last().contains("發票配號資料"));
    EXPECT_EQ(count("recpseq"), 1);
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB00000001");
}

TEST_F(BookWindowTest, SwitchesAndAdjustsTheBookInUse) {
    const QString first = books.buy({"AB", "1", "100"});
    const QString second = books.buy({"CD", "1", "100"});
    inDialog([&](QWidget &window) {
        inDialog([&](QWidget &entry) {
            type(entry, "\r");
            EXPECT_EQ(shop.messages.last(), "S 新的購買序號未輸入或輸入長度不為8碼,請檢查");
            type(entry, first + "\r");
            picture(entry, "recpseqset");
            // The dialog may have closed after the number was entered; a further Enter is sent
            // only if it is still open.
            if (entry.isVisible()) type(entry, "\r");
        });
        click(window, "Scmdbtn3");
        inDialog([&](QWidget &entry) {
            // The first Enter meets No, and the next number is still AB00000001. The second
            // confirms the same entry with Yes, which sets the count to 50, so 51 comes next.
            shop.messages.answers = {Answer::No, Answer::Yes};
            type(entry, "00000050\r");
            EXPECT_EQ(books.next(InvoiceKind::Roll), "AB00000001");
            type(entry, "\r");
        });
        click(window, "Scmdbtn4");
        picture(window, "recpall");
        press(window, Qt::Key_Escape);
    });
    desk.open("recpall", {"二聯"});
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB00000051");
}

TEST_F(BookWindowTest, ATouchOffersTheOpenBooksAndTheSearchAll) {
    books.buy({"AB", "1", "1"});
    // Takes the only number of the first book, so that it is used up and just the second is still
    // open.
    books.take(InvoiceKind::Roll, shop.clock.today(), 1);
    books.buy({"CD", "1", "100"});
    // Prepares for the next list to open, so it must be called before the click that opens it.
    const auto listed = [](const char *books) {
        inDialog([=](QWidget &list) {
            EXPECT_EQ(column(list, 0), books);
            press(list, Qt::Key_Return);
        });
    };
    in("recpseqset",
       [&](QWidget &window) {
           // The search button shows the used up book as well, while a touch on the field offers
           // only the open one.
           listed("000001|000002");
           click(window, "tradeno_search");
           listed("000002");
           QTest::mouseClick(form(window).editor("tradeno"), Qt::LeftButton);
           EXPECT_EQ(shown(window, "tradeno"), "000002");
       },
       {"1"});
}

TEST_F(BookWindowTest, WhatIsLeftCountsTheNumbersOfBothRanges) {
    books.buy({"AB", "1", "50"});
    // Ten of the 50 numbers are taken as three-part forms, so the window must show 11 as the next
    // number and 40 left.
    sell("S1", books.take(InvoiceKind::ThreePartForm, shop.clock.today(), 10).last());
    in("recpall", [](QWidget &window) {
        EXPECT_TRUE(window.findChild<QLabel *>("book")->text().endsWith("AB00000011\n40"));
    });
}

TEST_F(BookWindowTest, TheOnlineServiceFillsTheNumbersIn) {
    shop.devices.httpAnswer = "<body>NO:EF,10000000,10000049,07</body>";
    shop.settings.set(Setting::einv_enabled, true);
    shop.settings.set(Setting::einv_upload_channel, '1');
    shop.settings.set(Setting::einv_platform_url, "http://platform.test/");
    inDialog([&](QWidget &window) {
        inDialog([&](QWidget &entry) {
            QTest::mouseClick(entry.findChild<QWidget *>("fetch"), Qt::LeftButton);
            // Three Enters without typing accept the track and the two numbers that the fetch has
            // filled in.
            type(entry, "\r\r\r");
        });
        click(window, "Scmdbtn1");
    });
    desk.open("recpall");
    // The request names the period by ROC year and by its first and last month: 115, 03 and 04 for
    // March to April 2026.
    EXPECT_EQ(shop.devices.requests.value(0), "http://platform.test/getrecpseq.aspx?y=115&bm=03&em=04");
    EXPECT_EQ(books.next(InvoiceKind::Roll), "EF10000000") << shop.messages.last().toStdString();
}
