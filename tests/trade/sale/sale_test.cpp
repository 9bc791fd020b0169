/*
 * Works on a sale that already has goods: changing, giving and removing lines, taking a failed
 * change back, discounts, the service charge, the customer and the buyer's number. sell() enters
 * goods through addGoods, then a test calls the operation and compares lines(), totals and the
 * current line. Refusals are caught as text by refusalOf, and the sale must be as before
 * afterwards. Totals include 5% tax on top where goods are taxed, so A at 100 makes 105. Tests
 * that listen to Sale::changed connect after open(), to the sale it began.
 */
#include "trade/open_sale.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/discounts.h"
#include "trade/sale/line_changes.h"
#include "trade/sale/sale_customer.h"

namespace {

// PAIR gives 20 percent of its list price off each second piece. The three OFF goods differ in
// their tax marks, so a discount can be split by tax class.
struct OpenSaleTest : OpenSale {
    OpenSaleTest() {
        goods("A", 100);
        goods("FREE", 100, {{"notaxmk", 1}});
        goods("ZERO", 200, {{"zmark", 1}});
        goods("PAIR", 100, {{"pairdis", 1}, {"promdis", 20}});
        goods("OFF", 0), goods("OFFFREE", 0, {{"notaxmk", 1}}), goods("OFFZERO", 0, {{"zmark", 1}});
        shop.settings.set(Setting::price_second_goods, "2ND");
        shop.settings.set(Setting::pos_service_charge_goods, "SERVICE");
    }
    // The quantity is set on the current line, so this relies on addGoods making the line it added
    // or joined the current one.
    void sell(const char *code, int quantity = 1) {
        addGoods(shop, *sale, code, EntryRules::typed());
        if (quantity != 1) sale->edit(sale->current(), [&](SaleLine &line) { line.setQuantity(quantity); });
    }
};
using Changes = OpenSaleTest;
using Discounts = OpenSaleTest;
}

TEST_F(Changes, KeepNumbersCurrentLineAndTotals) {
    open();
    for (int i = 0; i < 5; ++i) sell("A");
    changeLine(*sale, 1, 3, 90, "冷藏");
    EXPECT_EQ(sale->current(), 1);
    // Four lines at 100 and one of 3 x 90.
    EXPECT_EQ(sale->amount(), 400 + 270);
    EXPECT_EQ(sale->line(1).remark(), "冷藏");
    giveLine(*sale, 1);
    EXPECT_EQ(sale->amount(), 400);
    // The given line costs nothing, but its 3 pieces still count: 4 + 3.
    EXPECT_EQ(sale->quantity(), 7);

    removeLine(shop.settings, *sale, 2);
    EXPECT_EQ(sale->current(), 1);
    // Numbers close up after a removal while keys stay: the lines now have the keys 1, 2, 4 and 5.
    EXPECT_EQ(sale->line(3).number(), 4);
    removeLine(shop.settings, *sale, 0);
    EXPECT_EQ(sale->current(), 0);
    EXPECT_EQ(sale->line(0).key(), 2);
    // findLine takes the number that is shown, not the key: number 3 is at index 2 and has key 5.
    EXPECT_EQ(findLine(*sale, 3), 2);
    EXPECT_EQ(refusalOf([&] { findLine(*sale, 4); }), "S 請輸入正確的項次編號");

    sale->setTaxKind(TaxKind::Included);
    sale->setListsTax(true);
    while (sale->lineCount() > 0) removeLine(shop.settings, *sale, 0);
    // Removing the last line resets the tax kind as well as the totals, and no line is current.
    EXPECT_EQ(sale->total(), 0);
    EXPECT_EQ(sale->current(), -1);
    EXPECT_EQ(sale->taxKind(), TaxKind::Added);
    EXPECT_FALSE(sale->listsTax()) << "the mark would promise prices that include the tax";
    sell("A");
    // Keys 1 to 5 were used up and aren't given out again, even though the sale was empty in
    // between.
    EXPECT_EQ(sale->line(0).key(), 6);

    // A barcode scanned into the quantity would make a sale that can't be stored.
    EXPECT_NE(refusalOf([&] { changeLine(*sale, 0, Decimal::from(u"4710088412345"), 90, {}); }), "");
    EXPECT_EQ(lines(), "A 1x100");
}

TEST_F(Changes, ThatBelongTogetherAreAllTakenBack) {
    open();
    sell("A"), sell("FREE"), sell("A");
    // A copy of the header and each line, so a leftover in a field that lines() doesn't show is
    // noticed too.
    const auto rows = [&] {
        Rows all{sale->header()};
        for (const SaleLine &line : sale->lines()) all.push_back(line.row());
        return all;
    };
    const Rows before = rows();
    // Mixes steps that change, remove and add lines with a start() that replaces the whole sale;
    // the refusal at the end has to undo them together.
    const auto steps = [&] {
        giveLine(*sale, 2);
        removeLine(shop.settings, *sale, 0);
        sell("FREE");
        sale->start(shop.store.blank("outp"), sale->rules());
        sell("A");
        throw Refusal("S no");
    };
    EXPECT_EQ(refusalOf([&] { sale->change(steps); }), "S no");
    EXPECT_TRUE(rows() == before) << lines().toStdString();
    EXPECT_EQ(sale->current(), 2);
    // The sale must still be usable after the undoing: three lines and one more at 100 make 400.
    sell("A");
    EXPECT_EQ(sale->amount(), 400);
}

TEST_F(Changes, AreToldOnceWithAllTotalsRight) {
    shop.settings.set(Setting::tax_per_item, "1");
    shop.settings.set(Setting::pos_discount_goods_tax_free, "OFFFREE");
    open();
    QStringList told;
    // Notes line, headline mark and total at the moment of the signal, so a total that is put
    // right later would be caught.
    QObject::connect(sale.get(), &Sale::changed, [&](const SaleNews &news) {
        told << QString("%1/%2/%3").arg(news.line).arg(news.headline).arg(sale->total().text());
    });
    sell("A"), sell("FREE");
    discountSale(shop, *sale, 150);
    removeLine(shop.settings, *sale, 0);
    sale->setTaxKind(TaxKind::Included);
    // The discount of 150 makes two lines, 100 on FREE and 50 on A, but one message: 50 taxable
    // plus 2.5, rounded to 3, is 53. Without A just -50 is left to tax, which gives -53, and with
    // the tax included -50.
    EXPECT_EQ(told.join(' '), "0/1/105 1/1/205 3/1/53 0/0/-53 0/1/-50");
}

TEST_F(Discounts, OnTheWholeSale) {
    const std::vector<std::pair<Setting, const char *>> split{
        {Setting::tax_per_item, "1"},
        {Setting::pos_discount_goods_tax_free, "OFFFREE"},
        {Setting::pos_discount_goods_zero_rated, "OFFZERO"}};
    struct Case {
        const char *off; ///< "300", or "90%" to be paid
        bool split;
        const char *lines;
        const char *refusal = "";
    };
    // The sale below is 700 + 100 + 200 = 1000. A discount may reach that but not pass it;
    // negative amounts and 100 percent or more to be paid do nothing, without a message. When
    // split, tax-free goods are used up first, then zero-rated, and the rest goes on OFF: 400 =
    // 100 + 200 + 100.
    const char *tooMuch = "S 折扣金額超過銷售金額,請確認!";
    for (const Case &c : std::initializer_list<Case>{
             {"300", false, "OFF 1x-300"},
             {"1000", false, "OFF 1x-1000"},
             {"1001", false, "", tooMuch},
             {"-5", false, ""},
             {"90%", false, "OFF 1x-100"},
             {"100%", false, ""},
             {"101%", false, ""},
             {"50", true, "OFFFREE 1x-50"},
             {"250", true, "OFFFREE 1x-100 OFFZERO 1x-150"},
             {"400", true, "OFFFREE 1x-100 OFFZERO 1x-200 OFF 1x-100"},
         }) {
        // Written for the unsplit cases too, as the shop keeps its settings from one round to the
        // next.
        for (const auto &[setting, value] : split) shop.settings.set(setting, c.split ? value : "0");
        open();
        sell("A", 7), sell("FREE"), sell("ZERO");
        QString typed = c.off;
        // remove() takes the percent sign out of typed itself, so typed differs from c.off below
        // just for percentages.
        const Decimal number = Decimal::from(typed.remove('%'));
        EXPECT_EQ(refusalOf([&] {
                      typed == c.off ? discountSale(shop, *sale, number)
                                     : discountSaleTo(shop, *sale, number);
                  }),
                  c.refusal)
            << c.off;
        // Skips the six words of the three goods lines and leaves the discounts.
        EXPECT_EQ(lines().section(' ', 6), c.lines) << c.off;
    }
}

TEST_F(Discounts, WorkInAShopThatHasNamedNoGoodsForThem) {
    const QString zeros(20, u'0'); // as in new settings
    shop.settings.set(Setting::pos_discount_goods, zeros);
    shop.settings.set(Setting::price_second_goods, zeros);
    goods("PAIR", 100, {{"pairdis", 1}, {"promdis", 50}});
    open();
    sell("PAIR", 2);
    discountSale(shop, *sale, 20);
    // 200 - 20 = 180, and 9 tax.
    EXPECT_EQ(sale->total(), 189);
    EXPECT_EQ(sale->line(1).remark(), "折扣") << "a line without any name is no use to the customer";
    // Without goods of their own these lines couldn't be told from others, and taken back.
    EXPECT_NE(refusalOf([&] { discountSecondItems(shop, *sale); }), "");
}

TEST_F(Discounts, AreWholeOrNotGivenAtAll) {
    shop.settings.set(Setting::tax_per_item, true);
    shop.settings.set(Setting::pos_discount_goods_tax_free, "OFFFREE");
    shop.settings.set(Setting::pos_discount_goods, ""); // nothing for the taxable part
    open();
    // 100 of the 150 would fall on FREE, for which there are discount goods; the remaining 50 on A
    // can't be given, so the first part has to go as well.
    sell("A"), sell("FREE");
    QString total;
    QObject::connect(sale.get(), &Sale::changed, [&] { total = sale->total().text(); });
    EXPECT_EQ(refusalOf([&] { discountSale(shop, *sale, 150); }), "W折扣的貨品代號未設定，請確認!");
    EXPECT_EQ(lines(), "A 1x100 FREE 1x100");
    // total is empty until a signal comes, so 205 means that one was sent after the sale had been
    // put back.
    EXPECT_EQ(total, "205") << "whoever shows the sale knows";
}

TEST_F(Discounts, OnTheCurrentLine) {
    open();
    // With no line in the sale both return quietly.
    discountLineTo(*sale, 85), allowOnLine(*sale, 5); // nothing to discount yet
    sell("A", 2), sell("A");
    sale->select(0);
    // The second 90 works on the price already lowered: 100, 90, 81. Rates of 0 and 120 are
    // ignored, and discrate keeps the last rate that was used.
    discountLineTo(*sale, 90), discountLineTo(*sale, 90), discountLineTo(*sale, 0),
        discountLineTo(*sale, 120);
    EXPECT_EQ(lines(), "A 2x81 A 1x100");
    EXPECT_EQ(sale->line(0)["discrate"].number(), 90);
    // 81 - 15 = 66; the negative allowance is ignored. 67 is then more than the price that is
    // left.
    allowOnLine(*sale, 15), allowOnLine(*sale, -15);
    EXPECT_EQ(refusalOf([&] { allowOnLine(*sale, 67); }), "S 折讓金額超過單價,請確認!");
    EXPECT_EQ(lines(), "A 2x66折15 A 1x100");
}

TEST_F(Discounts, OnEverySecondItemAreCalculatedAnew) {
    open();
    sell("PAIR", 5), sell("PAIR"), sell("A", 4), sell("PAIR", 4);
    giveLine(*sale, 3);
    // Pairs are counted line by line: 5 pieces give two, the single PAIR none, and the gift none.
    // The second call replaces the line of the first instead of adding to it.
    discountSecondItems(shop, *sale);
    discountSecondItems(shop, *sale);
    EXPECT_EQ(lines(), "PAIR 5x100 PAIR 1x100 A 4x100 PAIR 4x0贈品 2ND 2x-20折");
    EXPECT_EQ(sale->lines().back().remark(), "品PAIR");
    changeLine(*sale, 0, 5, 15, {});
    discountSecondItems(shop, *sale);
    // 20 percent of the list price would be 20, but the line now sells at 15, and that is the
    // limit.
    EXPECT_EQ(lines(), "PAIR 5x15 PAIR 1x100 A 4x100 PAIR 4x0贈品 2ND 2x-15折") << "no more than it costs";
    changeLine(*sale, 0, 5, 0, {});
    discountSecondItems(shop, *sale);
    EXPECT_EQ(sale->lineCount(), 4) << "nothing to take off";
    changeLine(*sale, 0, 1, 100, {});
    discountSecondItems(shop, *sale);
    EXPECT_EQ(sale->lineCount(), 4);
    // Two single pieces on separate lines don't make a pair, so 100 + 100 + 400 is left.
    EXPECT_EQ(sale->amount(), 600);
}

TEST_F(Discounts, OnSecondItemsGoWithTheirGoods) {
    open();
    sell("PAIR", 4), discountSecondItems(shop, *sale), sell("A"), sell("PAIR", 2);
    discountSale(shop, *sale, 10);
    // changeLine calculates again by itself and counts the PAIR sold after the discount: one pair
    // on each of the two lines.
    changeLine(*sale, 0, 2, 100, {});
    EXPECT_EQ(lines(), "PAIR 2x100 2ND 2x-20折 A 1x100 PAIR 2x100 OFF 1x-10");
    changeLine(*sale, 3, 1, 100, {});
    EXPECT_EQ(lines(), "PAIR 2x100 2ND 1x-20折 A 1x100 PAIR 1x100 OFF 1x-10");
    changeLine(*sale, 0, 2, 5, {}), changeLine(*sale, 3, 1, 5, {});
    EXPECT_EQ(lines(), "PAIR 2x5 2ND 1x-5折 A 1x100 PAIR 1x5 OFF 1x-10");
    giveLine(*sale, 3);
    EXPECT_EQ(sale->lineCount(), 5);
    removeLine(shop.settings, *sale, 0);
    // No pair is left and 2ND goes with it, but the discount on the whole sale stays.
    EXPECT_EQ(lines(), "A 1x100 PAIR 1x0贈品 OFF 1x-10");

    open();
    sell("PAIR", 2), discountSecondItems(shop, *sale), sell("A");
    // The last line is current, and its index is gone once 2ND disappears; the given line has to
    // become current instead.
    sale->select(2);
    giveLine(*sale, 0);
    EXPECT_EQ(lines(), "PAIR 2x0贈品 A 1x100");
    EXPECT_EQ(sale->current(), 0);
}

TEST_F(Discounts, ServiceChargeReplacesTheEarlierOne) {
    goods("B", 155);
    shop.settings.set(Setting::pos_service_charge, "1");
    shop.settings.set(Setting::pos_service_charge_pct, "10");
    // 10 percent of 155 is 15.5, which rounding "0" cuts to 15 and the others raise to 16.
    for (const auto &[rounding, charge] : {std::pair("0", 15), {"1", 16}, {"2", 16}}) {
        shop.settings.set(Setting::pos_service_charge_rounding, rounding);
        open();
        sell("B");
        addServiceCharge(shop, *sale);
        // The second call must leave out the charge of the first: 10 percent of 155 + 15 would be
        // 17.
        EXPECT_EQ(addServiceCharge(shop, *sale), charge);
        EXPECT_EQ(sale->amount(), 155 + charge);
        removeServiceCharge(shop.settings, *sale);
        EXPECT_EQ(lines(), "B 1x155");
    }

    shop.settings.set(Setting::pos_service_charge_pct, "0");
    // The B left from the last round is now the goods named for the charge, and neither call may
    // take it away at 0 percent.
    shop.settings.set(Setting::pos_service_charge_goods, "B");
    addServiceCharge(shop, *sale);
    removeServiceCharge(shop.settings, *sale);
    EXPECT_EQ(lines(), "B 1x155") << "where the shop calculates none, the cashier may enter one";
}

TEST_F(OpenSaleTest, TakesACustomerByCodeCardOrTelephone) {
    shop.settings.set(Setting::ctm_check_expiry, "1");
    shop.settings.set(Setting::ctm_check_taxid, "1");
    shop.add(
        "ctm",
        {{"ctmno", "C1"}, {"membno", "M1"}, {"tel1", "0912"}, {"ctmidno", "04595257"}, {"addressc", "台北"}});
    // Its code is also the card number of C1; the customer's own code has to win below.
    shop.add("ctm", {{"ctmno", "M1"}, {"expdate", QDate(2026, 3, 15)}});
    EXPECT_EQ(findCustomer(shop.store, "0912")["ctmno"].text(), "C1");
    EXPECT_EQ(findCustomer(shop.store, " M1 ")["ctmno"].text(), "M1");
    // M1 is stored without card and telephone, and an empty entry must not find it.
    EXPECT_EQ(refusalOf([&] { findCustomer(shop.store, ""); }), "S 無此客戶代號,請重新輸入");
    open();
    setCustomer(shop, *sale, findCustomer(shop.store, "C1"));
    EXPECT_EQ(refusalOf([&] { setCustomer(shop, *sale, findCustomer(shop.store, "M1")); }),
              "S 此會員已過有效日，請確認!");
    EXPECT_EQ(refusalOf([&] { setBuyer(shop.settings, *sale, "04595258"); }), "w此統編輸入錯誤請重新輸入");
    // Customer, buyer's number and address are still those of C1 after both refusals.
    EXPECT_EQ(sale->customer(), "C1");
    EXPECT_EQ((*sale)["idno"].text(), "04595257");
    EXPECT_EQ((*sale)["addresss"].text(), "台北");
}

TEST_F(OpenSaleTest, TheInvoiceIsNeverAnotherCustomers) {
    shop.settings.set(Setting::ctm_check_taxid, "1");
    shop.add("ctm", {{"ctmno", "FIRM"}, {"ctmidno", "04595257"}});
    shop.add("ctm", {{"ctmno", "MEMBER"}});
    open();
    // Sets the customer and returns the buyer's number that the sale then carries.
    const auto buyer = [&](const char *customer) {
        setCustomer(shop, *sale, findCustomer(shop.store, customer));
        return (*sale)["idno"].text();
    };
    EXPECT_EQ(buyer("FIRM"), "04595257");
    EXPECT_EQ(buyer("MEMBER"), "") << "the number was that of the first customer";
    setBuyer(shop.settings, *sale, "12345675");
    EXPECT_EQ(buyer("MEMBER"), "12345675") << "typed numbers stay";
    // An empty number is allowed and clears the one that was typed.
    EXPECT_EQ(refusalOf([&] { setBuyer(shop.settings, *sale, ""); }), "");
    shop.settings.set(Setting::ctm_check_taxid, false);
    shop.settings.set(Setting::einv_enabled, true);
    // With the check of numbers off, the e-invoice alone is reason enough to refuse ten digits.
    EXPECT_NE(refusalOf([&] { setBuyer(shop.settings, *sale, "4710099001"); }), "") << "an article";
    EXPECT_EQ((*sale)["idno"].text(), "");
}
