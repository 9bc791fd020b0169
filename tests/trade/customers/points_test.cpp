/*
 * Follows customer points through a sale: earned on goods or payments, spent as typed points, as a
 * tender or as a discount line, and carried through holding, selling again and a change of
 * customer. A case sets its options, calls `begin`, adds lines with `sell` and ends with `save`,
 * which settles the point fields of the header and posts them to the balance. The one `sale`
 * object keeps its lines after `save`, so a new sale needs another `begin`. The last test turns to
 * prepayments and the numbers they take.
 */
#include "support/test_shop.h"
#include "trade/customers/ledger.h"
#include "trade/customers/prepayment.h"
#include "trade/sale/discounts.h"
#include "trade/sale/new_sale.h"
#include "trade/sale/sale_customer.h"
#include "trade/stored_sale/held.h"
#include "trade/stored_sale/save.h"

namespace {
using S = Setting;
using Changes = std::vector<std::pair<Setting, const char *>>;

struct Points : testing::Test {
    TestShop shop;
    Sale sale{shop.store.blank("outp"), shop.store.blank("opitem"), {}};

    Points() {
        reset();
        shop.add("ctm", {{"ctmno", "C1"}, {"pointqty", 10}});
        // `pointtype` 2 brings the customer `pointqty` points apiece and 3 costs them. Type 1 does
        // neither, so the 7 of PLAIN must not show up in a result.
        shop.add("goods", {{"goodno", "PLAIN"}, {"pointtype", 1}, {"pointqty", 7}});
        shop.add("goods", {{"goodno", "EARNS"}, {"pointtype", 2}, {"pointqty", 5}});
        shop.add("goods", {{"goodno", "COSTS"}, {"pointtype", 3}, {"pointqty", 5}});
        shop.add("goods", {{"goodno", "FREE"}, {"notaxmk", 1}});
        shop.add("goods", {{"goodno", "OFFFREE"}, {"notaxmk", 1}});
    }
    void set(const Changes &changes) {
        for (const auto &[setting, value] : changes) shop.settings.set(setting, value);
    }
    void reset() {
        // Built anew so that a case doesn't inherit the exclusions and modes of the one before.
        shop.settings = Settings(shop.path);
        set({{S::pts_enabled, "1"},
             {S::pts_earn_mode, "1"},
             {S::pts_earn_dollars, "100"},
             {S::pts_earn_points, "1"},
             {S::pts_discount_goods, "PTS"},
             {S::tax_default_kind, "1"},
             {S::num_sales_mode, "0"}});
    }
    void begin() {
        startSale(shop, sale);
        sale.set("ctmno", "C1");
    }
    void sell(const char *code, int quantity, int price) {
        SaleLine line = sale.newLine(code, LineGoods(shop.store.find("goods", "goodno", code)));
        line.setQuantity(quantity);
        line.setPrice(price);
        sale.append(std::move(line));
    }
    StoredSale save(const PointsScript &script = {}) { return saveSale(shop, sale, false, script); }
    Decimal balance() { return balanceOf(shop.store, Balance::Points, "C1"); }
    void setBalance(const char *points) {
        shop.store.write(
            [&] { shop.store.execute("UPDATE ctm SET pointqty=?", {Decimal::from(QString(points))}); });
    }
};
}

TEST_F(Points, AreEarnedAsTheSettingsSay) {
    // One step is 100 dollars. Beside an excluded card, cash counts as 2000 - 1931 = 69, less than
    // a step. By lines the goods count and not the tender, so excluded cash still brings 5 x 3 =
    // 15. A return of 250 gives -2, cut toward zero, and a step of 0 earns nothing. By goods,
    // three EARNS bring 3 x 5 = 15.
    const struct {
        const char *why;
        Changes settings;
        int quantity, price, cash, card, earned;
    } cases[] = {
        {"whole steps", {}, 1, 250, 0, 250, 2},
        {"less than a step", {}, 1, 99, 99, 0, 0},
        {"change earns nothing", {}, 1, 300, 1000, 0, 3},
        {"change beside an excluded tender", {{S::pts_excl_card, "1"}}, 1, 300, 2000, 231, 0},
        {"change of a card that counts alone", {{S::pts_excl_cash, "1"}}, 1, 300, 0, 400, 3},
        {"an excluded tender", {{S::pts_excl_cash, "1"}}, 1, 500, 300, 200, 2},
        {"by lines",
         {{S::pts_excl_cash, "1"}, {S::pts_earn_amount, "1"}, {S::pts_earn_points, "3"}},
         1,
         500,
         500,
         0,
         15},
        {"goods that come back", {{S::pts_earn_amount, "1"}}, -1, 250, 0, 0, -2},
        {"no step set", {{S::pts_earn_dollars, "0"}}, 1, 500, 500, 0, 0},
        {"by goods", {{S::pts_earn_basis, "1"}}, 3, 1, 3, 0, 15},
        {"typed", {{S::pts_earn_mode, "0"}}, 1, 500, 500, 0, 30},
    };
    for (const auto &c : cases) {
        reset();
        set(c.settings);
        begin();
        sell("EARNS", c.quantity, c.price);
        sell("PLAIN", 1, 0);
        // Kept only in the typed mode; in the other cases `save` puts its own figure in place of
        // the 30.
        sale.set("addpoint", 30);
        sale.setTender(Tender::Cash, c.cash);
        sale.setTender(Tender::Card, c.card);
        // For the goods that come back this is 0 - (-250) = 250, paid out to the customer.
        sale.set("retcash", std::max(Decimal(), sale.tendered() - sale.total()));
        const Decimal before = balance();
        EXPECT_EQ(save().header["addpoint"].number(), c.earned) << c.why;
        EXPECT_EQ(balance() - before, c.earned) << c.why;
    }
}

TEST_F(Points, TheBalanceIsTestedWhenTheSaleIsStored) {
    // Action 1 refuses a shortage, 2 stores the sale with a warning and 0 stores it silently. A
    // sale of 50 earns nothing, so the balance goes from 10 to 0, -15 and -20.
    const auto spend = [&](const char *action, int points) {
        set({{S::pts_short_action, action}});
        begin();
        sell("PLAIN", 1, 50);
        sale.set("usepoint", points);
        return save().warnings.join(' ');
    };
    EXPECT_EQ(refusalOf([&] { spend("1", 25); }), "W剩餘點數:10.0,使用點數:25.0不足15.0無法存檔");
    EXPECT_FALSE(shop.store.readOne("SELECT * FROM outp"));
    EXPECT_FALSE(saleRefusal(shop, sale, false)) << "the payment must open again, to take fewer points";
    EXPECT_EQ(spend("1", 10), "");
    EXPECT_EQ(spend("2", 15), "W剩餘點數:0.0,使用點數:15.0不足15.0");
    EXPECT_EQ(spend("1", 0), "") << "a debt of points doesn't stop shopping";
    EXPECT_EQ(spend("0", 5), "");
    EXPECT_EQ(balance(), -20);

    // As money they are never spent twice, whatever the shop chose for goods that cost points.
    set({{S::pts_redeem_mode, "1"}});
    begin();
    sell("PLAIN", 1, 50);
    sale.setTender(Tender::Other3, 5);
    sale.set("usepoint", 5);
    EXPECT_EQ(refusalOf([&] { save(); }), "S 扣點點數大於可用點數,請重新輸入!");
}

TEST_F(Points, TheOfferIsWhatWholeBlocksPayAndNeverMoreThanTheSale) {
    // 350 points hold three blocks of 100, worth 3 x 10 = 30. With both rates 0 a point is worth a
    // dollar, and 12.6 is cut to 12. Two COSTS take their 10 points first, leaving 30 of 40 and
    // nothing of 4. 900 is held to the sale's total, 2 x 60 = 120.
    const struct {
        const char *balance, *points, *dollars, *goods;
        int price, offer;
    } cases[] = {{"350", "100", "10", "PLAIN", 500, 30},
                 {"12.6", "0", "0", "EARNS", 500, 12},
                 {"40", "1", "1", "COSTS", 500, 30},
                 {"4", "1", "1", "COSTS", 500, 0},
                 {"900", "1", "1", "PLAIN", 60, 120}};
    for (const auto &c : cases) {
        set({{S::pts_redeem_points, c.points}, {S::pts_redeem_dollars, c.dollars}});
        setBalance(c.balance);
        begin();
        sell(c.goods, 2, c.price);
        EXPECT_EQ(offerPoints(shop, sale).amount, c.offer) << c.balance;
    }
    // Works on the last sale of the table, so 121 is one dollar above its total.
    EXPECT_EQ(refusalOf([&] { discountByPoints(shop, sale, 121, 121); }), "S 折扣金額超過銷售金額,請確認!");
    EXPECT_NE(refusalOf([&] { discountByPoints(shop, sale, 1, 0); }), "") << "money off for no points";
    set({{S::pts_redeem_mode, "1"}});
    // At one point per dollar this tender needs 20 used points, and the sale isn't stored until
    // `usepoint` says so.
    sale.setTender(Tender::Other3, 20);
    EXPECT_NE(refusalOf([&] { save(); }), "");
    sale.set("usepoint", 20);
    EXPECT_EQ(refusalOf([&] { save(); }), "");
    setBalance("0");
    EXPECT_EQ(refusalOf([&] { offerPoints(shop, sale); }), "S 此客戶已無點數可折抵金額!");
    begin();
    // The balance is still 0, so this answer shows that missing lines are noticed before missing
    // points.
    EXPECT_EQ(refusalOf([&] { offerPoints(shop, sale); }), "S 無商品明細,故不可折扣");
}

TEST_F(Points, GoWhereverTheirDiscountLineGoes) {
    set({{S::pts_redeem_mode, "2"}, {S::pts_earn_mode, "0"}, {S::pts_short_action, "1"}});
    setBalance("315");
    begin();
    sell("COSTS", 3, 100);
    // Three COSTS need 15 points and the discount 500, so a balance of 315 is 200 short.
    // `discountByPoints` adds the line regardless; the shortage is found by `saleRefusal`.
    discountByPoints(shop, sale, 50, 500);
    EXPECT_TRUE(saleRefusal(shop, sale, false).value_or("").contains("不足200.0")) << "before money is taken";
    SaleNews told;
    const auto listening =
        QObject::connect(&sale, &Sale::changed, [&](const SaleNews &news) { told = news; });
    // A second discount replaces the first instead of adding to it, and 300 + 15 uses up the 315
    // points exactly.
    discountByPoints(shop, sale, 30, 300);
    QObject::disconnect(listening);
    EXPECT_EQ(told.headline, SaleNews::LineAndRemark) << "the customer reads how many points it costs";
    ASSERT_EQ(sale.lineCount(), 2);
    EXPECT_EQ(sale.line(1).code() + sale.line(1).remark(), "PTS(扣300點)");
    EXPECT_EQ(sale.line(1).number(), 3);
    EXPECT_EQ(sale.total(), 270);
    // `usepoint` isn't set by hand here: the 300 points must survive holding and recalling along
    // with the discount line.
    const QString held = holdSale(shop, sale);
    begin();
    recallSale(shop, sale, held);
    const Row stored = save().header;
    EXPECT_EQ(stored["usepoint"].number(), 315);
    EXPECT_EQ(balance(), 0);

    begin();
    sell("PLAIN", 1, 100);
    discountByPoints(shop, sale, 30, 300);
    // Without its line the discount costs no points, so the sale is stored although the balance is
    // 0.
    sale.remove(1);
    EXPECT_EQ(save().header["usepoint"].number(), 0);

    set({{S::pts_short_action, "0"}});
    discountByPoints(shop, sale, 30, 300);
    // With the goods gone, the discount alone makes the total negative. That is refused even under
    // action 0, which lets a shortage of points pass.
    sale.remove(0);
    EXPECT_EQ(refusalOf([&] { save(); }), "S 折扣金額超過銷售金額,請確認!");

    begin();
    sellAgain(shop, sale, stored["tradeno"].text());
    EXPECT_EQ(sale.total(), 300) << "the return gave the points of the discount back";
    EXPECT_EQ(save().header["usepoint"].number(), 15);
}

TEST_F(Points, OfStrangersCannotBeSpent) {
    set({{S::ctm_walkin_code, "C1"}, {S::pts_short_action, "1"}});
    begin();
    sell("PLAIN", 1, 50);
    // C1 has 10 points on file, but none of them can be used once C1 is the walk-in code.
    EXPECT_EQ(usablePoints(shop, "C1"), 0);
    EXPECT_EQ(refusalOf([&] { offerPoints(shop, sale); }), "S 此客戶已無點數可折抵金額!");
    sale.set("usepoint", 5);
    EXPECT_EQ(refusalOf([&] { save(); }), "W剩餘點數:0.0,使用點數:5.0不足5.0無法存檔");
}

TEST_F(Points, AndPrepaidMoneyAreNotTakenFromTheNextCustomerOfASale) {
    set({{S::pts_redeem_mode, "2"}, {S::pre_enabled, "1"}});
    shop.add("ctm", {{"ctmno", "C2"}});
    begin();
    sell("PLAIN", 1, 50);
    discountByPoints(shop, sale, 10, 10);
    sale.set("usepoint", 3);
    sale.setTender(Tender::Other3, 3);
    sale.setTender(Tender::Other2, 20);
    sale.setTender(Tender::Cash, 17);
    const auto after = [&](const char *customer) {
        giveSaleTo(shop, sale, findCustomer(shop.store, customer));
        return sale.total().text() + ' ' + sale.tendered().text() + ' ' + sale["usepoint"].number().text();
    };
    // `usepoint` reads 3 and not 13: before the sale is saved it holds the typed points, while
    // those of the discount stay with its line.
    EXPECT_EQ(after("C1"), "40 40 3") << "the same card once more";
    // For another customer the discount line, the typed points and the tenders Other2 and Other3
    // go, leaving 17 in cash against the full 50.
    EXPECT_EQ(after("C2"), "50 17 0");
}

TEST_F(Points, TheirDiscountIsSplitOverTheTaxClasses) {
    set({{S::pts_redeem_mode, "2"}, {S::tax_per_item, "1"}, {S::pos_discount_goods_tax_free, "OFFFREE"}});
    begin();
    sell("FREE", 1, 20);
    sell("PLAIN", 1, 200);
    // The tax-free goods take their share first: 20 of the 50 dollars, with 200 of the 500 points.
    // The other 30 come off the taxed goods, 200 - 30 = 170. The second round must replace both
    // lines, not add two more.
    for (int twice = 0; twice < 2; ++twice) discountByPoints(shop, sale, 50, 500);
    ASSERT_EQ(sale.lineCount(), 4);
    EXPECT_EQ(sale.line(2).code() + sale.line(2).remark() + sale.line(3).code() + sale.line(3).remark(),
              "OFFFREE(扣200點)PTS(扣300點)");
    EXPECT_EQ(sale["taxamount"].number(), 170);
    EXPECT_EQ(save().header["usepoint"].number(), 500);
}

TEST_F(Points, APrepaymentTakesItsNumbersOrNothing) {
    set({{S::num_prepay_mode, "1"}, {S::num_prepay_prefix, "P"}, {S::inv_printer_two_part, "1"}});
    shop.add("preout", {{"cashino", "P00041"}});
    const Prepayment prepayment{"C1", 1000, 200, "12345675", true};
    // Even a prepayment that gets no invoice is refused while the invoice setup is incomplete. It
    // uses up no number: after P00041 the next two get P00042 and P00043.
    EXPECT_EQ(refusalOf([&] { takePrepayment(shop, {"C1", 5, 0}); }), "S 發票購買序號設定有誤,請檢查");
    shop.add("company", {{"titleno", "01"}});
    // The book runs from 1 to 1, so the second invoice finds it used up.
    InvoiceBooks(shop).buy({"AB", "1", "1"});
    EXPECT_EQ(takePrepayment(shop, {"C1", 5, 0})["recpno"].text(), "");
    const Row taken = takePrepayment(shop, prepayment);
    EXPECT_EQ(taken["cashino"].text() + ' ' + taken["recpno"].text(), "P00043 AB00000001");
    // Only the 1000 paid are taxed, while the 200 on top go to the balance as well: 5 + 1000 + 200
    // = 1205, with nothing from the refused attempts.
    EXPECT_EQ(taken["taxamount"].number(), 1000);
    EXPECT_EQ(refusalOf([&] { takePrepayment(shop, prepayment); }), "S發票號碼已用完,請輸入另一組新的號碼");
    EXPECT_EQ(balanceOf(shop.store, Balance::Prepaid, "C1"), 1205);

    set({{S::ctm_walkin_code, "WALK"}});
    for (const char *nobody : {"", "9999", "WALK"})
        EXPECT_THROW(checkPrepayingCustomer(shop.settings, nobody), Refusal);
}
