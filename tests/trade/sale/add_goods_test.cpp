/*
 * Puts goods into an open sale by code and compares the lines that result: which code wins, when
 * an entry joins an earlier line, and what price, unit, weight or serial number it gets. A test
 * prepares goods and settings, calls open() for a fresh sale, sends entries through add() to
 * addGoods and reads the sale back with lines(), as text such as "A 2x100 BOX 2x500". The shop
 * outlives open(), so settings and goods from an earlier step still hold for later sales of the
 * same test. Callbacks in EntryQuestions play the cashier and the scale.
 */
#include "trade/goods/goods_code.h"
#include "trade/open_sale.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/discounts.h"
#include "trade/sale/line_changes.h"
#include "trade/sale/sale_customer.h"

namespace {
using Choices = std::vector<std::pair<Setting, const char *>>;

// The stock overlaps: B's barcode is the code of A, and the barcode of GIFT also fits the price
// pattern in parts. Changing one of these takes the conflict out of FindsCodesInTheirOrder without
// making it fail.
struct AddGoods : OpenSale {
    AddGoods() {
        goods("A", 100, {{"gbarcode", "471001"}, {"sgoodno", "MAKER-A"}});
        goods("B", 35, {{"gbarcode", "A"}});
        goods("67890", 20);
        goods("GIFT", 380, {{"gbarcode", "2167890003800"}});
        goods("OFF", 0);
    }
    // A setting stays until it is set again, so a table row with an empty list gets whatever an
    // earlier row left behind.
    void set(const Choices &settings) {
        for (const auto &[setting, value] : settings) shop.settings.set(setting, value);
    }
    // The defaults stand for a typed code with nobody to ask; tests about units or weights have to
    // pass ask themselves.
    EntryResult add(const char *code, const EntryRules &rules = EntryRules::typed(),
                    const EntryQuestions &ask = {}) {
        return addGoods(shop, *sale, code, rules, ask);
    }
};

// Positions count from 1. In "2167890001509" the goods code 67890 stands at 3 to 7 and the price
// 00150 at 8 to 12, which gives goods 67890 at 150. The last digit belongs to neither.
const Choices parts{{Setting::goods_varcode_enabled, "1"},    {Setting::goods_varcode_mode, "1"},
                    {Setting::goods_varcode_code_start, "3"}, {Setting::goods_varcode_code_len, "5"},
                    {Setting::goods_varcode_price_sel, "1"},  {Setting::goods_varcode_price_start, "8"},
                    {Setting::goods_varcode_price_len, "5"}};
}

TEST_F(AddGoods, FindsCodesInTheirOrder) {
    struct Case {
        // An empty lines stands for a code that isn't found, and the message checked below is then
        // expected as well.
        const char *code, *lines;
        bool tile = false;
        Choices settings = {};
    };
    // The maker's number finds A when typed but not from a tile, while the barcode works from
    // both. With parts, 2100000001509 yields the code 00000, which no goods have. 2167890000009
    // yields a price of 0, so the goods' own 20 counts. 2167890003800 could be read as 67890 at
    // 380, but the barcode of GIFT goes first.
    const Case cases[] = {
        {"A", "A 1x100"}, // also the barcode of B
        {" 471001 ", "A 1x100"},
        {"MAKER-A", "A 1x100"},
        {"MAKER-A", "", true},
        {"471001", "A 1x100", true},
        {"nothing", ""},
        {"2167890001509", "67890 1x150", false, parts},
        {"2100000001509", "", false, parts},
        {"2167890000009", "67890 1x20", false, parts}, // without a price in it
        {"2167890003800", "GIFT 1x380", false, parts}, // an article's own barcode
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(c.code);
        set(c.settings);
        open();
        const EntryResult result = add(c.code, c.tile ? EntryRules::tile() : EntryRules::typed());
        EXPECT_EQ(lines(), c.lines);
        EXPECT_EQ(result.problems, *c.lines ? QStringList() : QStringList("S 無此貨品,請重新輸入"));
    }
}

TEST_F(AddGoods, JoinsALineOfTheSameGoods) {
    shop.settings.set(Setting::pos_accumulate_same, "1");
    set(parts);
    // A pack of 12 A with a code and price of its own.
    goods("BOX", 500, {{"pgoodno", "A"}, {"pqty", 12}});
    open();
    // The entries alternate, so the line to join has to be looked for further up and not just at
    // the end.
    add("A"), add("BOX"), add("A"), add("BOX");
    EXPECT_EQ(lines(), "A 2x100 BOX 2x500");
    // Two packs of 12 are 24 A: the quantity in the base unit has to grow together with the line.
    EXPECT_EQ(sale->line(1)["wtradeqty"].number(), 24);
    EXPECT_EQ(sale->line(1)["goodno2"].text(), "A");
    // The joined line becomes the current one, here BOX from the last entry.
    EXPECT_EQ(sale->current(), 1);

    // The next bag that is weighed by hand doesn't replace the first one.
    sale->edit(0, [](SaleLine &line) { line.setQuantity(Decimal::from(u"1.25")); });
    add("A");
    EXPECT_EQ(lines(), "A 1.25x100 BOX 2x500 A 1x100");
    // Back to A 2x100 and BOX 2x500 for the next step.
    sale->remove(2);
    sale->edit(0, [](SaleLine &line) { line.setQuantity(2); });

    // A gift stays alone, and so does a price that the barcode brings, unless it is the same.
    sale->edit(0, [](SaleLine &line) { line.set("okind", kind::gift), line.setPrice(0); });
    // A finds only a gift and starts a line at 100. 67890 comes at 20, then at 150 from the
    // barcode, so these are two lines; the second barcode joins the one at 150 and the last entry
    // the one at 20.
    add("A"), add("67890"), add("2167890001509"), add("2167890001509"), add("67890");
    EXPECT_EQ(lines(), "A 2x0贈品 BOX 2x500 A 1x100 67890 2x20 67890 2x150");

    // What hangs on a line grows with it.
    SaleLine part = sale->newLine("B", {});
    // gnote15 holds the pieces per BOX. The next BOX makes three of them, so the part goes to 3 x
    // 3 = 9.
    part.set("okind", kind::attached), part.set("prodno", "BOX"), part.set("gnote15", "3");
    sale->append(part);
    add("BOX");
    EXPECT_EQ(sale->lines().back().quantity(), 9);
    // BOX, A, 67890 at 20 and 67890 at 150; the gift and the attached part add nothing.
    EXPECT_EQ(sale->amount(), 3 * 500 + 100 + 40 + 300);

    open();
    // The same with the barcode first: the typed code must not join the line at 150, and the tile
    // joins the typed one.
    add("2167890001509"), add("67890"), add("67890", EntryRules::tile());
    EXPECT_EQ(lines(), "67890 1x150 67890 2x20");

    open();
    // The line at 80 stays alone, so the next A opens a line at 100 and the third joins that. OFF
    // entered as goods gets its own line too: joining the discount would double the 30.
    add("A"), discountLineTo(*sale, 80), add("A"), add("A"), discountSale(shop, *sale, 30), add("OFF");
    EXPECT_EQ(lines(), "A 1x80 A 2x100 OFF 1x-30 OFF 1x0") << "a discount is given once";

    open();
    add("A"), changeLine(*sale, 0, 1, 100, "少冰"), add("A"), add("A");
    EXPECT_EQ(lines(), "A 1x100 A 2x100") << "one guest's wish isn't everybody's";
}

TEST_F(AddGoods, PricesByRuleCustomerAndPromotion) {
    // VIP buys at listprice3 and has a rate of 90 percent. For G, rule 1 gives 80, rule 2 the
    // goods' rate, 80 x 85% = 68, and rule 3 the customer's, 80 x 90% = 72. Rule 0 and a sale
    // without a customer stay at 100.
    shop.add("ctm", {{"ctmno", "VIP"}, {"outside", 3}, {"discrate", 90}});
    goods("G", 100, {{"listprice3", 80}, {"discrate", 85}});
    // A rate of 0 must not make H free under rule 2; it stays at 100 in each case below.
    goods("H", 100, {{"discrate", 0}});
    goods("P", 100,
          {{"listprice3", 80},
           {"bpdate", QDate(2026, 3, 16)}, // today only
           {"epdate", QDate(2026, 3, 16)},
           {"promprice", 49}});
    // Ended the day before, so the promotion price no longer counts, while that of P beats every
    // rule.
    goods("Q", 100, {{"bpdate", QDate(2026, 3, 1)}, {"epdate", QDate(2026, 3, 15)}, {"promprice", 49}});
    struct Case {
        const char *rule, *customer, *lines;
    };
    for (const Case &c : {Case{"0", "VIP", "G 1x100 H 1x100 P 1x49 Q 1x100"},
                          Case{"1", "VIP", "G 1x80 H 1x100 P 1x49 Q 1x100"},
                          Case{"2", "VIP", "G 1x68 H 1x100 P 1x49 Q 1x100"},
                          Case{"3", "VIP", "G 1x72 H 1x100 P 1x49 Q 1x100"},
                          Case{"3", "", "G 1x100 H 1x100 P 1x49 Q 1x100"}}) {
        shop.settings.set(Setting::price_default_mode, c.rule);
        // The customer is set before goods are added, so that the entries are priced for that
        // customer.
        open().set("ctmno", c.customer);
        for (const char *code : {"G", "H", "P", "Q"}) add(code);
        EXPECT_EQ(lines(), c.lines) << c.rule << c.customer;
    }
}

TEST_F(AddGoods, APromotionAndAMembershipLastToTheEndOfTheBusinessDay) {
    shop.add("ctm", {{"ctmno", "M1"}, {"expdate", QDate(2026, 3, 16)}});
    // Without a first day the promotion is open at its start; just the last day limits it.
    goods("P", 100, {{"epdate", QDate(2026, 3, 16)}, {"promprice", 49}});
    set({{Setting::shift_overnight_enabled, "1"},
         {Setting::shift_overnight, "1"},
         {Setting::shift_overnight_rule, "1"},
         {Setting::shift_overnight_time, "04:00"},
         {Setting::ctm_check_expiry, "1"}});
    // With the cut-off at 04:00, half past midnight on the 17th still belongs to the 16th, so
    // promotion and membership hold. At 05:30 the 17th has begun and both have ended.
    for (const auto &[hour, line] : {std::pair{0, "P 1x49"}, {5, "P 1x100"}}) {
        shop.clock.time = QDateTime(QDate(2026, 3, 17), QTime(hour, 30));
        open();
        add("P");
        EXPECT_EQ(lines(), line) << hour;
        const QString refusal =
            refusalOf([&] { checkMembership(shop, shop.store.find("ctm", "ctmno", "M1")); });
        EXPECT_EQ(refusal.isEmpty(), hour < 4) << hour;
    }
}

TEST_F(AddGoods, LetsChooseTheUnit) {
    shop.settings.set(Setting::goods_unit_conv, "1");
    goods("BOX", 500, {{"pgoodno", "A"}, {"pqty", 12}});
    open();
    Rows offered;
    // Builds the question about the unit: it notes what was offered and gives a fixed answer. The
    // inner lambda copies answer because it runs after choose has returned; offered belongs to the
    // test and can be held by reference.
    const auto choose = [&](const char *answer) {
        return EntryQuestions{[&, answer](const QString &code) {
                                  offered = unitsOf(shop.store, code);
                                  return QString(answer);
                              },
                              {}};
    };
    // The barcode is that of A, but the chosen unit decides what is sold.
    EXPECT_EQ(add("471001", {}, choose("BOX")).outcome, EntryResult::Added);
    ASSERT_EQ(offered.size(), 2u);
    EXPECT_EQ(offered[0]["pqty"].number(), 1);
    // An empty answer means the cashier backed out: no line is added.
    EXPECT_EQ(add("A", {}, choose("")).outcome, EntryResult::Nothing);
    // Cleared so that a question would show. BOX is itself the pack, so nothing is asked and the
    // answer "A" goes unused.
    offered.clear();
    add("BOX", {}, choose("A"));
    EXPECT_TRUE(offered.empty());
    EXPECT_EQ(lines(), "BOX 1x500 BOX 1x500");
}

TEST_F(AddGoods, WeighsGoods) {
    for (Setting on : {Setting::scale_enabled, Setting::pos_accumulate_same}) shop.settings.set(on, "1");
    shop.settings.set(Setting::scale_retries, "2");
    // gw is the tare: 0.05 comes off what the scale shows.
    goods("W", 100, {{"weightmk", 1}, {"gw", *Decimal::parse(u"0.05")}});
    open();
    // Read from the back: {"1.25", "0"} gives 0 first and 1.25 on the next try. Once it is empty
    // the scale shows 0.
    std::vector<const char *> readings;
    const EntryQuestions scale{{}, [&] {
                                   const Weight weight{
                                       readings.empty() ? Decimal() : Decimal::from(QString(readings.back())),
                                       "2.3.5"};
                                   if (!readings.empty()) readings.pop_back();
                                   return weight;
                               }};
    readings = {"1.25", "0"};
    add("W", {}, scale);
    // The first reading of 0 is tried again within the two retries; then 1.25 - 0.05 = 1.2.
    EXPECT_EQ(sale->line(0).quantity().text(), "1.2");
    EXPECT_EQ(sale->line(0).remark(), "2斤3兩5");
    // Nothing on the scale, just the tare, and less than the tare: none of them leaves a weight to
    // sell.
    for (const char *nothing : {"0", "0.05", "0.02"}) {
        readings = {nothing};
        EXPECT_EQ(add("W", {}, scale).problems, QStringList("S 讀取重量為0,請重試!")) << nothing;
    }
    readings = {"0.55"};
    add("W", EntryRules::tile(), scale);
    // 0.55 - 0.05 = 0.5 joins the earlier 1.2, since weighed quantities may be added up.
    EXPECT_EQ(lines(), "W 1.7x100");
    shop.settings.set(Setting::scale_skip_on_tiles, "1");
    add("W", EntryRules::tile(), scale);
    EXPECT_EQ(lines(), "W 1.7x100 W 1x100") << "still to be weighed by hand";

    set(parts);
    goods("12345", 100, {{"weightmk", 1}});
    // A reading lies ready, but the label brings goods 12345 at 85 and the line keeps quantity 1
    // instead of 0.3.
    readings = {"0.3"};
    add("2112345000859", {}, scale);
    EXPECT_EQ(lines(), "W 1.7x100 W 1x100 12345 1x85") << "a label's price is that of the pack";

    // quantity is what the remark belongs to, total the quantity after joining; 16兩 make 1斤. 15兩5
    // is 0.969斤, twice that is 31兩 or 1斤15兩, and the word in front stays. 5兩 would be 0.313 and
    // not 1, so that remark isn't a weight and is left alone.
    const struct {
        const char *remark, *quantity, *total, *sum;
    } sums[] = {{"2斤4兩", "2.25", "4.5", "4斤8兩"},
                {"大 15兩5", "0.969", "1.938", "大 1斤15兩"},
                {"2斤3兩5", "2.219", "3.219", "3斤3兩5"},
                {"5兩", "1", "2", "5兩"}, // no weighing
                {"少冰", "2.25", "4.5", "少冰"}};
    for (const auto &c : sums)
        EXPECT_EQ(remarkOfSum(c.remark, Decimal::from(QString(c.quantity)), Decimal::from(QString(c.total))),
                  c.sum);
}

TEST_F(AddGoods, SellsEachSerialNumberOnce) {
    for (Setting on :
         {Setting::goods_serial_enabled, Setting::goods_serial_at_pos, Setting::pos_accumulate_same})
        shop.settings.set(on, "1");
    shop.add("ctm", {{"ctmno", "C1"}, {"ctmname", "王小明"}});
    shop.add("pdsn", {{"sno", "XX567890"}, {"goodno", "A"}});
    // otradeno marks the number as sold; the refusal takes the customer's name from ctm by way of
    // ctmno.
    shop.add("pdsn", {{"sno", "XX000001"}, {"goodno", "A"}, {"otradeno", "S00007"}, {"ctmno", "C1"}});
    open();
    add("XX567890");
    const EntryResult again = add("XX567890");
    EXPECT_EQ(again.problems, QStringList("S 此序號已存在明細中"));
    EXPECT_EQ(add("XX000001").problems.first(), "S 此序號已售出，單據號碼「S00007」，客戶名稱「王小明」");
    // The maker's number, which finds A in the first test, is refused while serial numbers are on.
    EXPECT_FALSE(add("MAKER-A").problems.isEmpty());
    // Typed entries stay on lines of their own here, although joining is switched on.
    add("A"), add("A");
    EXPECT_EQ(lines(), "A 1x100 A 1x100 A 1x100");
    EXPECT_EQ(sale->line(0)["sno"].text(), "XX567890");
    EXPECT_EQ(refusalOf([&] { changeLine(*sale, 0, 2, 100, {}); }),
              "S 一個序號只有一件,其他的請逐一掃描序號");
    add("A", EntryRules::tile());
    EXPECT_EQ(lines(), "A 1x100 A 2x100 A 1x100"); // never the one with a serial number

    // Characters 3 to 8 of the scan are compared: AB567890XY gives 567890, as XX567890 does. The
    // line keeps the number as it is on file, not as scanned.
    shop.settings.set(Setting::goods_serial_cut_start, "3");
    shop.settings.set(Setting::goods_serial_cut_len, "6");
    // A new sale is needed, as the old one already holds XX567890 and would refuse it.
    open();
    add("AB567890XY");
    EXPECT_EQ(sale->line(0)["sno"].text(), "XX567890");
}

TEST_F(AddGoods, KeepsWhatOtherEntriesAskFor) {
    shop.settings.set(Setting::pos_qty_window, "1");
    shop.settings.set(Setting::sys_custom_feature, "!");
    goods("SET", 300, {{"bommark", 1}});
    goods("C", 10, {{"cost", 6}, {"scost", 7}});
    open();
    // Only the entry by tile asks for the quantity window, and not when the goods weren't found.
    EXPECT_FALSE(add("C").opensChange);
    EXPECT_TRUE(add("C", EntryRules::tile()).opensChange);
    EXPECT_FALSE(add("gone", EntryRules::tile()).opensChange);
    // The typed line has no cost; the tile's line takes cost, 6, and not scost.
    EXPECT_EQ(sale->line(0)["cost"].number(), 0);
    EXPECT_EQ(sale->line(1)["cost"].number(), 6);

    // A set isn't put into the sale here: the result hands its line to the caller, who has to go
    // on with it.
    const EntryResult set = add("SET");
    EXPECT_EQ(set.outcome, EntryResult::Combination);
    EXPECT_EQ(set.combination.price(), 300);
    add("C", EntryRules::quick(*Decimal::parse(u"12.5")));
    EXPECT_EQ(lines(), "C 1x10 C 1x10 C 1x12.5");
    // Keys 1 and 2 went to the first two C and 3 to the set, although the set has no line in the
    // sale.
    EXPECT_EQ(sale->line(2).key(), 4); // the combination has used one

    // A barcode that lands in a price is no price.
    EXPECT_FALSE(add("C", EntryRules::quick(Decimal::from(u"4710088412345"))).problems.isEmpty());
    EXPECT_EQ(sale->lineCount(), 3);

    // A second set has parts of its own.
    shop.settings.set(Setting::pos_accumulate_same, "1");
    add("SET", EntryRules::quick(300));
    // Even with joining on, the set is handed back again instead of raising a quantity.
    EXPECT_EQ(add("SET").outcome, EntryResult::Combination);
}
