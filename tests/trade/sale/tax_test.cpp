/*
 * Works out the tax of a sale for each tax kind, goods mark and setting, and checks that the total
 * the sale keeps while goods go in agrees with what storeTax writes at the end. Settings come
 * first, then open() with the tax kind, then the goods, and store() runs storeTax on copies of
 * header and lines. Fixed tables cover the rounding and the split into classes, and a long run of
 * random sales checks that the sums still agree.
 */
#include "trade/open_sale.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/discounts.h"
#include "trade/sale/line_changes.h"
#include "trade/sale/tax.h"
#include "trade/stored_sale/held.h"
#include <random>

namespace {
// T is priced for easy sums: 105 contains exactly 5 tax. The small prices test rounding, the marks
// the tax classes, and LEVY and SOFT both carry a levy of 10. CENTS gets listprice as a field, for
// a price with a fraction.
struct Tax : OpenSale {
    Tax() {
        goods("T", 105), goods("T10", 10), goods("T7", 7);
        goods("FREE", 20, {{"notaxmk", 1}});
        goods("ZERO", 30, {{"zmark", 1}});
        goods("BOTH", 30, {{"zmark", 1}, {"notaxmk", 1}});
        goods("LEVY", 100, {{"staxmk", 1}, {"stax", 10}});
        goods("SOFT", 100, {{"staxmk", 1}, {"stax", 10}, {"shmark", 1}});
        goods("CENTS", 0, {{"listprice", Decimal::from(u"10.4")}});
        goods("OFF", 0), goods("OFFFREE", 0, {{"notaxmk", 1}}), goods("OFFZERO", 0, {{"zmark", 1}});
        shop.settings.set(Setting::tax_backcalc_decimals, "2");
    }
    void sell(const QStringList &codes) {
        for (const QString &code : codes) addGoods(shop, *sale, code, EntryRules::typed());
    }
    struct Stored {
        Row header;
        std::vector<SaleLine> lines;
        StoredTax tax;

        Decimal sum(const char *field) const {
            Decimal sum;
            for (const SaleLine &line : lines) sum += line[field].number();
            return sum;
        }
    };
    // storeTax gets copies to change, so the sale stays as it was and store() can be called again
    // or compared with it.
    Stored store() const {
        Stored stored{sale->header(), sale->lines(), {}};
        stored.tax = storeTax(stored.header, stored.lines, sale->rules());
        return stored;
    }
};
}

TEST_F(Tax, OfEachKindOfGoodsAndSale) {
    struct Case {
        const char *goods, *settings; ///< p: tax per item, e: e-invoice, b: the buyer has a business number
        TaxKind kind;
        const char *header; ///< tax total tax2 tax3 saleamo freeamo zeroamo taxamount taxamount0
        const char *lines;  ///< tax and class
    };
    // The tax is rounded once for the sale, and the first line takes the difference: T T gives
    // 10.5, so 11, as 6 and 5. Per item the lines are rounded alone: LEVY LEVY is taxed on 2 x
    // (100 - 10) = 180, which is 9, yet shows 5 and 5. The levy of SOFT isn't taken off. Two CENTS
    // make 20 and not 21, as line amounts are rounded before they are added. In a zero-rated sale
    // FREE counts as zero-rated too.
    const TaxKind added = TaxKind::Added, included = TaxKind::Included, zero = TaxKind::Zero;
    for (const Case &c : std::initializer_list<Case>{
             {"T7 T7 T7", "", added, "1 22 0 0 0 0 0 21 0", "1 0 0"},
             {"T T", "", added, "11 221 0 0 0 0 0 210 0", "6 5"},
             {"T10 T10 T10", "", included, "0 30 1 0 0 0 0 30 0", "1 0 0"},
             {"T", "", zero, "0 105 0 0 0 0 0 105 0", "0"},
             {"T ZERO FREE", "", added, "8 163 0 0 0 0 0 155 0", "5 2 1"},
             {"T ZERO FREE", "p", added, "5 160 0 0 0 0 0 105 30", "5 2TZ 1TN"},
             {"T BOTH", "p", added, "5 140 0 0 0 0 0 105 30", "5 2TZ"},
             {"LEVY LEVY", "p", added, "9 209 0 0 0 0 0 180 0", "5 5"},
             {"SOFT", "p", added, "5 105 0 0 0 0 0 100 0", "5"},
             {"T FREE", "e", included, "0 125 6 0 105 20 0 125 0", "5 1TN"},
             {"T", "eb", included, "0 105 5 5 100 0 0 105 0", "5"},
             {"T ZERO", "epb", included, "0 135 6 5 100 0 30 105 30", "4 1TZ"},
             {"CENTS CENTS", "e", included, "0 20 1 0 20 0 0 20 0", "1 0"},
             {"FREE T", "e", added, "5 130 0 5 105 20 0 125 0", "0TN 5"},
             {"ZERO LEVY", "e", added, "5 135 0 5 100 0 30 130 0", "0TZ 5"},
             {"CENTS CENTS", "e", zero, "0 20 0 0 0 0 20 20 0", "0TZ 0TZ"},
             {"T FREE", "e", zero, "0 125 0 0 0 0 125 125 0", "0TZ 0TZ"},
         }) {
        const QString settings = c.settings;
        shop.settings.set(Setting::tax_per_item, settings.contains('p'));
        shop.settings.set(Setting::einv_enabled, settings.contains('e'));
        // Opened after the settings, because a sale is started with its rules.
        open(c.kind);
        if (settings.contains('b')) sale->set("idno", "04595257");
        sell(QString(c.goods).split(' '));
        const Stored stored = store();
        QStringList header, lines;
        for (const char *field :
             {"tax", "tamount", "tax2", "tax3", "saleamo", "freeamo", "zeroamo", "taxamount", "taxamount0"})
            header << stored.header[field].text();
        // Tax and class without a space, so "1TN" is a tax of 1 in class TN and a plain "5" has no
        // class.
        for (const SaleLine &line : stored.lines) lines << line["taxamt"].text() + line["dtype"].text();
        EXPECT_EQ(header.join(' '), c.header) << c.goods << c.settings;
        EXPECT_EQ(lines.join(' '), c.lines) << c.goods << c.settings;
        EXPECT_EQ(stored.tax.refusal, "");
        // What the cashier saw is what is stored.
        for (const char *field : {"amount", "tax", "tamount", "taxamount", "taxamount0"})
            EXPECT_EQ(stored.header[field], sale->header()[field]) << field << c.goods << c.settings;
    }
}

TEST_F(Tax, OfABusinessBuyerIsTakenFromTheSumAndNotFromEachPrice) {
    shop.settings.set(Setting::einv_enabled, true);
    shop.settings.set(Setting::tax_backcalc_decimals, "0");
    // 1000 contains 47.6 tax, so 48, and 1100 contains 52.4, so 52. Taken from each price without
    // decimals, 10 would become 10 and 11 also 10, which makes 0 and 100.
    for (const auto &[price, tax] : {std::pair{10, 48}, {11, 52}}) {
        open(TaxKind::Included).set("idno", "04595257");
        sell({"T10"});
        changeLine(*sale, 0, 100, price, {});
        EXPECT_EQ(store().header["tax3"].number(), tax);
        EXPECT_EQ(store().header["saleamo"].number(), 100 * price - tax);
    }
}

TEST_F(Tax, GoesBackForGoodsThatComeBackButNotForALevyThatWasDiscounted) {
    shop.settings.set(Setting::tax_per_item, true);
    open(TaxKind::Added);
    sell({"T", "FREE"});
    changeLine(*sale, 0, -1, 100, {});
    changeLine(*sale, 1, 10, 20, {});
    // T gives -100 - 5 and FREE +200. The tax is negative although the sale as a whole isn't.
    EXPECT_EQ(sale->total(), 95);
    open(TaxKind::Added);
    sell({"LEVY"});
    discountSale(shop, *sale, 100);
    // Levy and discount together would leave 100 - 10 - 100 = -10 to tax; the tax stops at 0
    // instead of paying something back.
    EXPECT_EQ(sale->total(), 0);
}

TEST_F(Tax, IsntLoweredByTheLevyOnAnItemOfASetMeal) {
    shop.settings.set(Setting::tax_per_item, true);
    open(TaxKind::Added);
    sell({"T", "LEVY"});
    sale->edit(1, [](SaleLine &line) { line.setPrice(0), line.set("okind", "附"); });
    // 105 plus 5.25, rounded to 5. The part costs nothing, and its levy of 10 has no share in
    // this.
    EXPECT_EQ(sale->total(), 110);
}

TEST_F(Tax, ADiscountStaysInTheClassThatItWasTakenFrom) {
    // One of the two settings is on in each round, as either makes the sale keep tax classes
    // apart.
    for (const bool eInvoice : {false, true}) {
        shop.settings.set(Setting::einv_enabled, eInvoice);
        shop.settings.set(Setting::tax_per_item, !eInvoice);
        open(TaxKind::Added);
        sell({"FREE"});
        discountSale(shop, *sale, 10);
        EXPECT_EQ(sale->total(), 10) << "no tax on goods without tax";
    }
    // The e-invoice is still on from the last round, so classes are kept although the tax isn't
    // per item.
    shop.settings.set(Setting::tax_per_item, false);
    shop.settings.set(Setting::sys_qty_decimals, "1");
    shop.settings.set(Setting::pos_discount_goods, "OFFZERO"); // for all classes, and with the wrong marks
    shop.settings.set(Setting::price_second_goods, "OFF");
    goods("FISH", 35, {{"notaxmk", 1}});
    // 40 percent of the list price of 50 takes 20 off the second piece.
    goods("EGGS", 50, {{"notaxmk", 1}, {"pairdis", 1}, {"promdis", 40}});
    open(TaxKind::Added);
    sell({"FISH", "EGGS", "T"});
    changeLine(*sale, 0, Decimal::from(u"1.5"), 35, {});
    changeLine(*sale, 1, 2, 50, {});
    changeLine(*sale, 2, 20, 105, {});
    discountSecondItems(shop, *sale);
    discountSale(shop, *sale, 233); // 53 + 100 - 20 tax-free, 100 taxable
    // Held and recalled, the discount lines must still know their class; the marks of OFFZERO and
    // OFF would tell the wrong one.
    recallSale(shop, *sale, holdSale(shop, *sale));

    const Stored stored = store();
    QStringList header;
    for (const char *field : {"saleamo", "freeamo", "zeroamo", "tax3", "tamount"})
        header << stored.header[field].text();
    // 20 x 105 - 100 = 2000 taxable with 100 tax. The tax-free 133 is used up exactly, and nothing
    // lands in zero-rated in spite of OFFZERO.
    EXPECT_EQ(header.join(' '), "2000 0 0 100 2100");
    EXPECT_EQ(sale->total(), 2100);
    EXPECT_EQ(stored.tax.refusal, "");
}

TEST_F(Tax, RefusesADiscountLargerThanItsGoods) {
    shop.settings.set(Setting::einv_enabled, true);
    open(TaxKind::Included);
    sell({"T10", "ZERO"});
    // 20 is allowed on 40, but not on the 10 that is left once ZERO is removed. That comes out
    // when the tax is stored, as a text in refusal.
    discountSale(shop, *sale, 20);
    removeLine(shop.settings, *sale, 1);
    EXPECT_EQ(store().tax.refusal, "S 銷貨金額或折扣異常，請確認!");
}

/// Whatever a cashier does, the totals kept along the way are those of the lines.
TEST_F(Tax, AddsUpInRandomSales) {
    // A fixed seed gives the same 300 sales on each run, so a round named in a failure can be
    // repeated. Another call of pick changes the sales after it.
    std::mt19937 random(42);
    // Gives 0 to count - 1; count must not be 0.
    const auto pick = [&](int count) { return int(random() % unsigned(count)); };
    const char *codes[] = {"T", "T10", "T7", "FREE", "ZERO", "BOTH", "LEVY", "SOFT", "CENTS"};
    shop.settings.set(Setting::pos_discount_goods_tax_free, "OFFFREE");
    shop.settings.set(Setting::pos_discount_goods_zero_rated, "OFFZERO");
    for (int round = 0; round < 300; ++round) {
        SCOPED_TRACE(round);
        for (Setting option : {Setting::tax_per_item, Setting::einv_enabled, Setting::einv_print_format,
                               Setting::pos_accumulate_same})
            shop.settings.set(option, pick(2) == 1);
        shop.settings.set(Setting::sys_amount_decimals, QString::number(pick(3)));
        open(TaxKind(1 + pick(3)));
        if (pick(2)) sale->set("idno", "04595257");
        for (int step = 2 + pick(20); step > 0; --step) {
            const int at = sale->lineCount() ? pick(sale->lineCount()) : 0;
            // An empty sale has no line to work on, so the step sells goods. Otherwise four picks
            // in nine do, which lets sales grow.
            const int what = sale->lineCount() ? pick(9) : 0;
            // discountLineTo works on the current line, so the line is selected before the step.
            sale->select(at);
            if (what < 4)
                sell({codes[pick(9)]});
            else if (what == 4)
                changeLine(*sale, at, 1 + pick(5), sale->line(at).price(), {});
            else if (what == 5)
                removeLine(shop.settings, *sale, at);
            else if (what == 6)
                discountSaleTo(shop, *sale, 50 + pick(50));
            else if (what == 7)
                discountLineTo(*sale, 50 + pick(50));
            else if (sale->line(at).price() > 0)
                giveLine(*sale, at);
        }
        const Stored stored = store();
        const Row &header = stored.header;
        for (const char *field : {"amount", "tax", "tamount", "taxamount", "taxamount0"})
            ASSERT_EQ(header[field], sale->header()[field]) << field;
        ASSERT_EQ(header["tamount"].number(), header["amount"].number() + header["tax"].number());
        // Keys must differ between lines, and imaxno must not be below the highest, or a later
        // line could get a key that is in use.
        std::set<int> keys;
        for (const SaleLine &line : stored.lines) keys.insert(line.key());
        ASSERT_EQ(keys.size(), stored.lines.size());
        ASSERT_LE(keys.empty() ? 0 : *keys.rbegin(), header["imaxno"].integer());

        const TaxKind kind = sale->taxKind();
        // Taxable, tax-free and zero-rated amounts plus the separate tax make up the whole total,
        // whichever tax kind the sale has.
        if (sale->rules().eInvoice) {
            ASSERT_EQ(header["saleamo"].number() + header["freeamo"].number() + header["zeroamo"].number() +
                          header["tax3"].number(),
                      sale->total());
        }
        // With tax per item the lines are rounded one by one and needn't add up, as LEVY LEVY
        // shows with 5 + 5 against 9. Otherwise their sum is tax2 where prices include the tax,
        // and tax where they don't.
        if (!sale->rules().taxPerItem && sale->amount() != 0) {
            ASSERT_EQ(stored.sum("taxamt"),
                      kind == TaxKind::Included ? header["tax2"].number() : header["tax"].number());
        }
    }
}
