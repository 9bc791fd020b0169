/*
 * Checks how books of invoice numbers are bought, used up, adjusted and corrected, and how many
 * pages an invoice needs. A book covers two months and holds two ranges with a counter each; which
 * range serves an invoice depends on its kind and on settings. The shop's clock decides the period
 * of a purchase, so tests move it before they call buy(). Numbers found on stored sales and
 * prepayments count as issued whatever the counters say, and many tests insert such rows directly
 * to bring that about.
 */
#include "support/test_shop.h"
#include "trade/invoice/blank_numbers.h"
#include "trade/invoice/invoice_book.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/new_sale.h"

namespace {
// The books work on the shop, so the shop has to be declared first.
struct InvoiceBookTest : testing::Test {
    TestShop shop; // March 2026
    InvoiceBooks books{shop};

    InvoiceBookTest() { shop.add("company", {{"titleno", "01"}}); }

    // Stores a sale bearing this number, dated by the shop's clock. take() alone only moves the
    // counter; it is the stored document that makes a number count as issued.
    void sold(const QString &document, const QString &invoice) {
        shop.add("outp", {{"tradeno", document}, {"recpno", invoice}, {"tradedate", shop.clock.today()}});
    }
};
const QDate march(2026, 3, 16);
}

TEST_F(InvoiceBookTest, BoughtBookIsUsedToItsEnd) {
    EXPECT_EQ(books.next(InvoiceKind::Roll), "");
    // Tried while there is no book at all, so the refusal rests on the typed range itself.
    EXPECT_EQ(refusalOf([&] { books.buy({"AB", "00000020", "00000010"}); }), "W發票終止號碼不可小於啟始號碼");
    // The track is typed in small letters and expected back in capitals.
    const QString key = books.buy({"ab", "00000001", "00000005"});

    // next() only looks: the take() after it still starts with the same number.
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB00000001");
    // Three of five numbers go, leaving two. Another three must then be refused without using up
    // those two or closing the book.
    EXPECT_EQ(books.take(InvoiceKind::Roll, march, 3),
              (QStringList{"AB00000001", "AB00000002", "AB00000003"}));
    // All pages or none.
    EXPECT_EQ(refusalOf([&] { books.take(InvoiceKind::Roll, march, 3); }),
              "S發票號碼已用完,請輸入另一組新的號碼");
    EXPECT_FALSE(books.current()["clsmark"].on());
    EXPECT_EQ(books.take(InvoiceKind::Roll, march, 2), (QStringList{"AB00000004", "AB00000005"}));
    EXPECT_TRUE(books.current()["clsmark"].on());
    // Once the range has run out even a single page is refused.
    EXPECT_TRUE(books.refusal(InvoiceKind::Roll, march, 1));
    // The other range of the book isn't used up.
    EXPECT_EQ(books.take(InvoiceKind::ThreePartForm, march, 1), QStringList("AB00000001"));

    // The next start finds the same book.
    EXPECT_EQ(Settings(shop.folder.path()).text(Setting::inv_current_roll), key);
}

TEST_F(InvoiceBookTest, ServesItsTwoMonths) {
    books.buy({"AB", "1", "50"});
    // The days lie just inside and just outside March and April. The last one has the right month
    // but the wrong year, which must not be enough.
    const struct {
        QDate day;
        bool served;
    } cases[] = {{{2026, 2, 28}, false},
                 {{2026, 3, 1}, true},
                 {{2026, 4, 30}, true},
                 {{2026, 5, 1}, false},
                 {{2025, 3, 1}, false}};
    for (const auto &c : cases)
        EXPECT_EQ(!books.refusal(InvoiceKind::Roll, c.day, 1), c.served) << c.day.toString().toStdString();

    // Moves to the last evening of the year to show that the period is stored as 1 November to 31
    // December. A second purchase in it adds another item under the same period.
    shop.clock.time = QDateTime(QDate(2026, 12, 31), QTime(23, 0));
    books.buy({"CD", "1", "50"});
    const Row period = shop.store.find("rphead", "monthno", "11512");
    EXPECT_EQ(period["rpbdate"].date(), QDate(2026, 11, 1));
    EXPECT_EQ(period["rpedate"].date(), QDate(2026, 12, 31));
    books.buy({"CD", "51", "99"});
    EXPECT_EQ(shop.store.readValue("SELECT count(*) FROM rphitem WHERE monthno='11512'").integer(), 2);
}

TEST_F(InvoiceBookTest, NoNumberTwice) {
    books.buy({"AB", "1", "50"});
    // Moves the counter to 10, while the sale stored next makes number 10 count as issued as well.
    books.take(InvoiceKind::Roll, march, 10);
    sold("A1", "AB00000010");
    // The typed number is the last one used, so 4 would make 5 the next and run into 10, which the
    // refusal names. For the same reason 30 leads to 31 further down.
    EXPECT_EQ(refusalOf([&] { books.adjust("00000004"); }), "S 發票號碼:AB00000010已開過,請檢查");
    EXPECT_EQ(refusalOf([&] { books.adjust("1234567"); }), "S 新的購買序號未輸入或輸入長度不為8碼,請檢查");
    EXPECT_TRUE(
        refusalOf([&] { books.adjust("00000051"); }).startsWith("S 目前號碼不可大於終止號碼00000050"));
    books.adjust("00000030");
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB00000031");

    // Prepayments have invoices too, out of the other range of the book.
    shop.add("preout", {{"cashino", "P1"}, {"recpno", "AB00000011"}, {"datadate", march}});
    // This range's own counter never moved, but 10 is on a sale and 11 on a prepayment, so it goes
    // on at 12.
    EXPECT_EQ(books.next(InvoiceKind::ThreePartForm), "AB00000012");

    // The same range recorded a second time goes on after what was issued.
    books.buy({"AB", "1", "50"});
    // The new record starts after the highest issued number, 11. That the first record's counter
    // had been set to 30 doesn't matter.
    EXPECT_EQ(books.take(InvoiceKind::Roll, march, 1), QStringList("AB00000012"));
}

TEST_F(InvoiceBookTest, ARangeIsNotBoughtAgainForAnotherPeriod) {
    // One shared number is enough for a refusal: 10009999 ends the December range and starts the
    // third case. The range right behind it and the same digits on another track are accepted. The
    // last case shows that the numbers may come again two years later.
    const struct {
        QDate today;
        const char *track, *first, *last;
        bool taken;
    } cases[] = {
        {{2026, 12, 26}, "ZZ", "10000000", "10009999", true},
        {{2026, 12, 31}, "ZZ", "10000000", "10009999", true}, // the next till of the same period
        {{2027, 1, 1}, "ZZ", "10009999", "10010998", false},
        {{2027, 1, 1}, "ZZ", "10010000", "10019999", true},
        {{2027, 1, 1}, "ZY", "10000000", "10009999", true},
        {{2027, 7, 1}, "ZZ", "10000000", "10009999", false}, // a school was closed meanwhile
        {{2000, 1, 1}, "ZZ", "10000000", "10009999", false}, // the clock's battery is dead
        {{2029, 1, 1}, "ZZ", "10000000", "10009999", true},
    };
    // The order of the cases matters, as they share one shop and every accepted purchase stays
    // recorded for those after it.
    for (const auto &c : cases) {
        shop.clock.time = QDateTime(c.today, QTime(10, 0));
        const QString refusal = refusalOf([&] { books.buy({c.track, c.first, c.last}); });
        EXPECT_EQ(refusal.isEmpty(), c.taken) << c.today.toString().toStdString() << refusal.toStdString();
    }
    // January's range may have been typed in December. A range that was begun has the right months.
    shop.clock.time = QDateTime(QDate(2027, 1, 1), QTime(10, 0));
    // The refusal gives different advice depending on whether the earlier book was begun. Without
    // an invoice it says that none was issued yet; with one it says to lower that book's last
    // number to the last one issued.
    const auto typeAgain = [&] { books.buy({"ZZ", "10000000", "10009999"}); };
    EXPECT_TRUE(refusalOf(typeAgain).contains("還沒有開過發票"));
    shop.add("outp", {{"tradeno", "A1"}, {"recpno", "ZZ10000000"}, {"tradedate", QDate(2026, 12, 31)}});
    EXPECT_TRUE(refusalOf(typeAgain).contains("把那一本的終止號碼改成最後開出的號碼"));
    // A book with wrong months can still be corrected.
    const Row before = shop.store.find("recpseq", "tradeno", "000002");
    Row after = before;
    after.take({{"brecpmoth", "11601"}, {"erecpmoth", "11602"}});
    EXPECT_EQ(refusalOf([&] { books.correct(before, after); }), "");
    after.set("init3", "10000001");
    EXPECT_NE(refusalOf([&] { books.correct(before, after); }), "");
}

TEST_F(InvoiceBookTest, TheUnusedRestOfARangeThatWasTypedEarlyServesItsOwnPeriod) {
    shop.clock.time = QDateTime(QDate(2026, 12, 31), QTime(20, 0));
    const QString early = books.buy({"ZZ", "10000000", "10000049"});
    // One number is really used in December, so the book can't simply be moved to January.
    sold("A1", books.take(InvoiceKind::Roll, shop.clock.today(), 1).last());
    shop.clock.time = shop.clock.time.addDays(1);
    // The remaining numbers can't be bought while the December book still covers them.
    EXPECT_NE(refusalOf([&] { books.buy({"ZZ", "10000001", "10000049"}); }), "");
    // correct() checks and adjusts the edited row, but storing it is left to the caller. The
    // December book then ends at 10000000, the one number it used, which frees the other 49.
    shop.store.write([&] {
        const Row before = shop.store.find("recpseq", "tradeno", early);
        Row after = before;
        after.set("final3", "10000000");
        books.correct(before, after);
        shop.store.update("recpseq", before, after);
    });
    books.buy({"ZZ", "10000001", "10000049"});
    EXPECT_EQ(books.take(InvoiceKind::Roll, shop.clock.today(), 1), QStringList("ZZ10000001"));
    // With its only number on a sale the December period has nothing blank, and this is refused
    // rather than given as an empty list.
    EXPECT_THROW(findBlankNumbers(shop.store, "11512"), Refusal) << "none of them was December's";
}

TEST_F(InvoiceBookTest, ABookThatMayBeForTheNextPeriodIsAskedAbout) {
    books.buy({"AB", "1", "2"}); // March and April
    // Sets the clock to the evening of the given day and tells whether the purchase dialogue would
    // ask. The pages are those of a sale waiting for numbers, if there is one.
    const auto asks = [&](QDate day, int pages = 0) {
        shop.clock.time = QDateTime(day, QTime(21, 0));
        return books.earlyQuestion(pages).has_value();
    };
    // The question starts ten days before the period ends: 20 April is too early, 21 April is not.
    EXPECT_FALSE(asks({2026, 4, 20}));
    EXPECT_TRUE(asks({2026, 4, 21}));
    EXPECT_FALSE(asks({2026, 5, 1})) << "this period needs one";
    // Two numbers are left, so a sale of two pages can still use the present book and the new one
    // may be meant for May. A sale of three pages needs the new book now, and nothing is asked.
    EXPECT_TRUE(asks({2026, 4, 30}, 2));
    EXPECT_FALSE(asks({2026, 4, 30}, 3)) << "too few for the sale that waits";
    books.take(InvoiceKind::Roll, {2026, 4, 30}, 2);
    EXPECT_FALSE(asks({2026, 4, 30})) << "the book has run out";
}

TEST_F(InvoiceBookTest, ATypedNumberThatSkipsManyIsAskedAbout) {
    books.buy({"AB", "1", "5000"});
    sold("A1", books.take(InvoiceKind::Roll, march, 8).last());
    // After 8 the expected number is 9. Typing 19 skips 10 numbers and passes, typing 20 skips 11
    // and is asked about. With several pages the first one counts, so 4008 skips 9 to 4007, which
    // is 3999. Gaps between pages count too, as with 9 followed by 4009. Lower numbers and other
    // tracks raise no question.
    const struct {
        const char *recpno, *rem;
        int skipped; ///< 0: no question
    } cases[] = {{"AB00000009", "/AB00000009", 0},    {"AB00000019", "/AB00000019", 0},
                 {"AB00000020", "/AB00000020", 11},   {"AB00004009", "/AB00004008/AB00004009", 3999},
                 {"AB00000009", "/AB00004009", 3999}, {"AB00000003", "/AB00000003", 0},
                 {"XY00004009", "/XY00004009", 0}};
    for (const auto &c : cases) {
        const auto question =
            books.skipQuestion({{"recpno", c.recpno}, {"rem", c.rem}, {"tradedate", march}});
        // The second word of the question is the count of skipped numbers; without a question the
        // conversion gives 0.
        EXPECT_EQ(question.value_or("").section(' ', 1, 1).toInt(), c.skipped) << c.recpno << c.rem;
    }
    // Here a counter is typed, not an invoice number, so 18 makes 19 the next and stays just
    // within the limit.
    EXPECT_FALSE(books.skipQuestion(books.current(), "00000018"));
    EXPECT_TRUE(books.skipQuestion(books.current(), "00000019"));
}

TEST_F(InvoiceBookTest, ABookBoughtAfterMidnightServesTheSalesOfThatNight) {
    for (const Setting on : {Setting::shift_overnight_enabled, Setting::shift_overnight})
        shop.settings.set(on, true);
    shop.settings.set(Setting::shift_overnight_rule, '1');
    shop.settings.set(Setting::shift_overnight_time, "04:00");
    // Half past midnight on New Year's Day, when the calendar has entered a new period while the
    // night's sales go by the business day. The book just bought has to serve that day.
    shop.clock.time = QDateTime(QDate(2027, 1, 1), QTime(0, 30));
    books.buy({"AB", "1", "50"});
    EXPECT_FALSE(books.refusal(InvoiceKind::Roll, presentBusinessDay(shop), 1));
}

TEST_F(InvoiceBookTest, OnlyNumbersOfItsOwnPeriodAreUsedWithAllTheirPages) {
    // The number lies in the range bought next, but its sale is three years old, so it must not
    // push the start beyond 11.
    shop.add("outp", {{"tradeno", "OLD"}, {"recpno", "AB00000030"}, {"tradedate", QDate(2023, 3, 16)}});
    books.buy({"AB", "11", "50"});
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB00000011");
    // One below the first number is the lowest counter allowed, since it makes the first number
    // the next.
    books.adjust("00000010");
    EXPECT_EQ(refusalOf([&] { books.adjust("00000009"); }),
              "S 目前號碼不可小於00000010(啟始號碼減一),請檢查");
    // An empty counter has to be read as a book not yet begun.
    shop.store.write([&] { shop.store.execute("UPDATE recpseq SET nowcount2=''"); });
    EXPECT_EQ(books.next(InvoiceKind::Roll), "AB00000011");

    // Its last page lies beyond the book.
    shop.add("outp", {{"tradeno", "LONG"},
                      {"recpno", "AB00000051"},
                      {"rem", "/AB00000049/AB00000050/AB00000051"},
                      {"tradedate", march}});
    // Number 51 is outside the book, but the pages 49 and 50 listed in rem are inside. The refusal
    // names the lowest of them, and as 50 is used nothing is left for another page.
    EXPECT_EQ(refusalOf([&] { books.adjust("00000020"); }), "S 發票號碼:AB00000049已開過,請檢查");
    EXPECT_TRUE(books.refusal(InvoiceKind::Roll, march, 1));
}

TEST_F(InvoiceBookTest, ACorrectionReachesBothRangesWhereTheyWereTheSame) {
    // A fresh book stands at 10, one below its first number. An edit to the first range carries
    // over to the second if both were the same before, each keeping its counter: a new end of 99
    // leaves 10 and 25. A new start of 41 lifts both to 40, the lowest allowed. Where the tracks
    // differed the second range stays. Lowering the end below a counter is accepted, as 40 with 45
    // shows.
    const struct {
        Row stored, typed;
        QString expected; ///< both ranges with their counters, or the refusal
    } cases[] = {
        {{}, {{"rphead3", "cd"}, {"init3", "1"}}, "CD 1 50 0, CD 1 50 0"},
        {{}, {{"nowcount3", "30"}}, "AB 11 50 30, AB 11 50 30"},
        {{{"nowcount2", "00000025"}}, {{"final3", "99"}}, "AB 11 99 10, AB 11 99 25"},
        {{{"nowcount2", "00000025"}}, {{"init3", "41"}}, "AB 41 50 40, AB 41 50 40"},
        {{{"rphead2", "XY"}}, {{"final3", "99"}}, "AB 11 99 10, XY 11 50 10"},
        {{}, {{"nowcount3", "9"}}, "S 目前號碼不可小於00000010(啟始號碼減一),請檢查"},
        {{}, {{"nowcount3", "51"}}, "S 目前號碼不可大於終止號碼00000050,請檢查"},
        {{{"nowcount2", "00000045"}, {"nowcount3", "00000045"}},
         {{"final3", "40"}},
         "AB 11 40 45, AB 11 40 45"},
        {{}, {{"final3", "10"}}, "W發票終止號碼不可小於啟始號碼"},
        {{}, {{"erecpmoth", "11513"}}, "S 始迄月份輸入有問題,請檢查"},
    };
    const Row bought = books.add(InvoicePeriod::of(march), {"AB", "11", "50"});
    for (const auto &c : cases) {
        Row before = bought;
        before.take(c.stored);
        Row after = before;
        after.take(c.typed);
        // Reads the edited row after the call, because correct() writes its adjustments into it.
        const auto range = [&](const std::string &group) {
            const NumberRange numbers = NumberRange::ofBook(after, group);
            return QString("%1 %2 %3 %4")
                .arg(numbers.track)
                .arg(numbers.first)
                .arg(numbers.last)
                .arg(after["nowcount" + group].text().toInt());
        };
        const QString refusal = refusalOf([&] { books.correct(before, after); });
        // Only the first line of a refusal is compared.
        EXPECT_EQ(refusal.isEmpty() ? range("3") + ", " + range("2") : refusal.section('\n', 0, 0),
                  c.expected);
    }
}

TEST_F(InvoiceBookTest, ABookThatCantBePutToUseIsNotBought) {
    const QString file = shop.folder.filePath("sysinit.ovl");
    QDir().mkdir(file); // nothing can take the place of a folder
    // The purchase has to fail as a whole: no row stays in the store and no book becomes current.
    // The key 000001 given afterwards shows that the failed attempt didn't use one up.
    EXPECT_THROW(books.buy({"AB", "1", "50"}), std::runtime_error);
    EXPECT_FALSE(shop.store.readOne("SELECT id FROM recpseq"));
    EXPECT_FALSE(books.current());
    QDir().rmdir(file);
    EXPECT_EQ(books.buy({"AB", "1", "50"}), "000001");
}

TEST_F(InvoiceBookTest, WhichRange) {
    books.buy({"AB", "1", "50"});
    // Gives the two ranges different tracks, so the first two letters of a number tell which range
    // it came from.
    shop.store.write([&] { shop.store.execute("UPDATE recpseq SET rphead3='TH', rphead2='TW'"); });
    // Normally three-part forms use the first range and the other kinds the second. A merged book
    // serves everything from the first, while a shared track sends everything to the second.
    const struct {
        char shared;
        int merged;
        const char *threeForm, *twoForm, *roll;
    } cases[] = {{'0', 0, "TH", "TW", "TW"}, {'0', 1, "TH", "TH", "TH"}, {'1', 0, "TW", "TW", "TW"}};
    for (const auto &c : cases) {
        shop.settings.set(Setting::inv_shared_track, c.shared);
        shop.store.write([&] { shop.store.execute("UPDATE recpseq SET rfixmark=?", {c.merged}); });
        EXPECT_EQ(books.next(InvoiceKind::ThreePartForm).left(2), c.threeForm) << c.shared << c.merged;
        EXPECT_EQ(books.next(InvoiceKind::TwoPartForm).left(2), c.twoForm) << c.shared << c.merged;
        EXPECT_EQ(books.next(InvoiceKind::Roll).left(2), c.roll) << c.shared << c.merged;
    }
}

TEST_F(InvoiceBookTest, OnlineService) {
    // Spaces around the address are dropped, 2026 becomes year 115 and the months are written with
    // two digits.
    EXPECT_EQ(InvoiceBooks::serviceAddress(" http://a.tw/ ", InvoicePeriod::of(march)),
              "http://a.tw/getrecpseq.aspx?y=115&bm=03&em=04");
    // The numbers are found behind leading text. An answer with the same marker but no numbers
    // gives no value.
    const auto numbers = InvoiceBooks::serviceAnswer("...NO:AB,10000000,10000049,07 ");
    ASSERT_TRUE(numbers);
    EXPECT_EQ(numbers->track + numbers->first + numbers->last, "AB1000000010000049");
    EXPECT_FALSE(InvoiceBooks::serviceAnswer("NO: try later"));
}

TEST(InvoicePlan, PagesOfEachOutput) {
    // With the setting at 0 a roll takes 7 lines, so 8 need two pages and 15 need three. A summary
    // text brings 15 lines down to one page. A form with 5 lines a page needs two for 10.
    // Zero-rated sales take no form, a proof is one page however long, and no output means no
    // pages.
    const struct {
        InvoiceOutput output;
        TaxKind tax;
        const char *perPage, *summary;
        int lines, pages;
    } cases[] = {
        {InvoiceOutput::Roll, TaxKind::Included, "0", "", 7, 1},
        {InvoiceOutput::Roll, TaxKind::Included, "0", "", 8, 2},
        {InvoiceOutput::Roll, TaxKind::Included, "0", "", 15, 3},
        {InvoiceOutput::Roll, TaxKind::Included, "0", "SUM", 15, 1},
        {InvoiceOutput::Form, TaxKind::Added, "0", "", 9, 2},
        {InvoiceOutput::Form, TaxKind::Included, "5", "", 10, 2},
        {InvoiceOutput::Form, TaxKind::Zero, "5", "", 10, 0},
        {InvoiceOutput::Proof, TaxKind::Zero, "5", "", 99, 1},
        {InvoiceOutput::None, TaxKind::Added, "5", "", 10, 0},
    };
    TestShop shop;
    for (const auto &c : cases) {
        // Both settings have to be in place before the plan is made from them.
        shop.settings.set(Setting::inv_lines_per_page, c.perPage);
        shop.settings.set(Setting::inv_total_goods, c.summary);
        const InvoicePlan plan(shop.settings, c.output, c.tax, c.lines);
        EXPECT_EQ(plan.pages(), c.pages) << c.lines << " lines, output " << int(c.output);
    }
}
