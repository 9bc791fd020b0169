#include "trade/stored_sale/returns.h"
#include "base/dates.h"
#include "core/numbers.h"
#include "store/sorted_read.h"
#include "trade/customers/balances.h"
#include "trade/customers/unpaid.h"
#include "trade/goods/stock.h"
#include "trade/sale/currency.h"
#include "trade/sale/new_sale.h"
#include "trade/sale/sale.h"
#include "trade/sale/sale_customer.h"
#include "trade/stored_sale/refund.h"
#include "trade/stored_sale/sale_shares.h"
#include <span>

namespace {
/// What each row has is told in returns.h, beside `left`, the quantity that isn't returned yet. Most sales
/// have neither returns nor discounts, and the last two fields spare them a further look.
QString soldLines(const QString &condition) {
    return "SELECT i.id, i.pkno, i.tradeno, i.ctmno, i.tradedate, i.goodno, i.goodno2, i.saleprice, "
           "i.tradeqty, i.wtradeqty, i.rem, i.taxrate, i.taxamt, i.dtype, i.sno, o.recpno, o.schno, "
           "o.salesno, "
           "i.rate1, i.rate2, i.rate3, i.rate4, i.rate5, "
           "o.discount, o.tamount, o.taxmark, "
           "(SELECT goodname FROM goods WHERE goodno = i.goodno) AS goodname, "
           "i.tradeqty AS left, i.tradeqty AS tradeqty2, 0 AS [bdiscount:amount], 0 AS [chomark:count], "
           "EXISTS (SELECT 1 FROM outp r WHERE r.mtradeno = i.tradeno AND r.outmark = 0) "
           "AS [hasreturns:count], "
           "o.discount <> 0 OR EXISTS (SELECT 1 FROM opitem d WHERE d.tradeno = i.tradeno AND "
           "d.saleprice < 0) AS [hasdiscounts:count] "
           "FROM opitem i CROSS JOIN outp o ON o.tradeno = i.tradeno "
           "WHERE o.outmark = 0 AND +o.mtradeno = '' AND i.tradeqty > 0 AND i.saleprice >= 0 AND " +
           condition;
}

/// Takes off the lines of one sale what was returned of them. A return names its line in bpkno; one that
/// names none of its goods uses them up in order.
void takeOffReturns(Store &store, std::span<Row> lines) {
    Rows returned =
        store.read("SELECT b.goodno, b.bpkno, -sum(b.tradeqty) AS [quantity:amount] "
                   "FROM outp r CROSS JOIN opitem b ON b.tradeno = r.tradeno "
                   "WHERE r.mtradeno = ? AND r.outmark = 0 AND b.tradeqty < 0 GROUP BY b.goodno, b.bpkno",
                   {lines.front()["tradeno"]});
    for (const bool byName : {true, false})
        for (Row &each : returned)
            for (Row &line : lines) {
                if (each["goodno"] != line["goodno"] || (byName && each["bpkno"] != line["pkno"])) continue;
                const Decimal part = std::min(each["quantity"].number(), line["left"].number());
                each.set("quantity", each["quantity"].number() - part);
                line.set("left", line["left"].number() - part);
            }
}

void showDiscounts(const Shop &shop, std::span<Row> lines) {
    const auto shares = sharesOf(shop, shop.store.find("outp", "tradeno", lines.front()["tradeno"]));
    for (Row &line : lines) {
        const auto share = shares.find(line["id"].integer());
        if (share == shares.end()) continue; // deleted since it was read
        line.set("bdiscount", lineAmount(shop.settings, line) + share->second.tax - share->second.due);
    }
}

/// Works on the lines of each sale together where the field says that they need it, for a hundred sales under
/// one lock. Incomplete when `going` stopped it.
void forEachSale(Store &store, Rows &lines, const char *needed, const Going &going,
                 const std::function<void(std::span<Row>)> &work) {
    std::vector<std::span<Row>> sales;
    const auto workOnThem = [&] {
        store.readTogether([&] { std::ranges::for_each(sales, work); });
        sales.clear();
    };
    for (auto first = lines.begin(); first != lines.end();) {
        const auto last = std::find_if(
            first, lines.end(), [&](const Row &line) { return line["tradeno"] != (*first)["tradeno"]; });
        if ((*first)[needed].on()) sales.emplace_back(first, last);
        if (sales.size() == 100) {
            workOnThem();
            if (going && !going(1)) return;
        }
        first = last;
    }
    workOnThem();
}

Rows whatIsLeft(const Shop &shop, Rows lines, const Going &going = {}) {
    sortRows(lines, {"-tradedate", "tradeno", "id"}, going);
    forEachSale(shop.store, lines, "hasreturns", going,
                [&](std::span<Row> sale) { takeOffReturns(shop.store, sale); });
    std::erase_if(lines, [](const Row &line) { return line["left"].number() <= 0; });
    for (Row &line : lines) line.set("tradeqty2", line["left"]);
    forEachSale(shop.store, lines, "hasdiscounts", going,
                [&](std::span<Row> sale) { showDiscounts(shop, sale); });
    return lines;
}

Rows search(const Shop &shop, const Slices &slices, const QString &condition, const Values &values,
            const Going &going) {
    Rows lines;
    const auto take = [&](const Row &line) { lines.push_back(line); };
    if (!readInSlices(shop.store, slices, soldLines(condition), values, take, going)) return {};
    return whatIsLeft(shop, std::move(lines), going);
}

/// The header of a sale that is still there and not voided.
Row standingSale(Store &store, const Value &number) {
    const Row sale = store.find("outp", "tradeno", number);
    if (!sale) throw Refusal("S 無此銷貨單號,請確認");
    if (sale["outmark"].on()) throw Refusal("S 此張銷貨已作廢,不可做退貨");
    return sale;
}

Row startReturn(Shop &shop, const ReturnDesk &at, const Row &sale) {
    const Settings &settings = shop.settings;
    Row header = shop.store.blank("outp");
    stampStart(shop, header);
    header.set("tradedate2", shop.clock.today());
    header.set("tradeno", takeSerialNumber(shop.store, settings, Document::Sale, header["tradedate"].date()));
    header.set("mtradeno", sale["tradeno"]);
    for (const char *field : {"ctmno", "taxmark", "taxrate", "stmark"}) header.set(field, sale[field]);
    header.set("monthsec", billingMonthOf(shop, sale["ctmno"], header["tradedate"].date(), sale));
    setHomeCurrency(settings, header);
    header.set("salesno", at.cashier);
    header.set("stno", at.warehouse);
    header.set("schno", shop.session.shift);
    return header;
}

/// Some of the `left` units of a sold line. They are counted from the end, so that the last one closes all
/// figures of the line.
struct Part {
    Decimal sold, left, quantity;

    Decimal of(Decimal figure, int decimals) const {
        const auto upTo = [&](Decimal units) {
            return units == sold ? figure : Decimal::ratio(figure, units, sold, decimals);
        };
        return upTo(left) - upTo(left - quantity);
    }
};

Row lineOfReturn(const Shop &shop, const Row &sold, const Part &part, Decimal price) {
    const Value &units = sold["wtradeqty"]; // 0 means "the same as tradeqty"
    const Decimal stock = part.of((units.isBlank() ? sold["tradeqty"] : units).number(), 3);
    Row line = shop.store.blank("opitem");
    line.set("goodno", sold["goodno"]);
    line.set("goodno2", sold["goodno2"]);
    line.set("bpkno", sold["pkno"]);
    line.set("tradeqty", -part.quantity);
    line.set("wtradeqty", stock.isZero() ? Decimal::fromUnits(-100) : -stock);
    line.set("saleprice", price);
    line.set("saleprice2", price);
    line.set("discrate", 100);
    line.set("gamount", lineAmount(shop.settings, line));
    // The commission was on the whole price, also where a discount on the sale lowers what comes back.
    const Decimal highestRate = 99999;
    for (const char *rate : {"rate1", "rate2", "rate3", "rate4", "rate5"})
        line.set(rate, std::min(highestRate,
                                Decimal::ratio(sold[rate].number(), sold["saleprice"].number(), price, 4)));
    return line;
}

/// Nobody keeps a commission on what came back. By customer it is the returned part of the sale's own, by
/// goods each line has its rates.
void takeBackCommissions(const Settings &settings, const Row &sale, Row &header, const Rows &lines) {
    for (const std::string person : {"1", "2", "3", "4", "5"}) {
        const Decimal sold = sale["comm" + person].number();
        if (sold.isZero()) continue;
        Decimal part;
        if (settings.on(Setting::staff_comm_basis))
            for (const Row &line : lines)
                part += Decimal::ratio(line["gamount"].number(), line["rate" + person].number(), 100);
        else
            part = Decimal::ratio(sold, header["tamount"].number(), sale["tamount"].number(), 4);
        header.set("comm" + person, part);
    }
}

Row storeReturn(Shop &shop, const Row &sale, Row header, Rows lines) {
    header.set("imaxno", int(lines.size()));
    markBalances(shop.settings, header, sale);
    takeBackCommissions(shop.settings, sale, header, lines);
    shop.store.insert("outp", header);
    int number = 0;
    for (Row &line : lines) {
        for (const char *field : {"tradeno", "ctmno", "tradedate", "curtype", "exrate"})
            line.set(field, header[field]);
        line.set("pkno", ++number);
        line.set("line_no", number);
        shop.store.insert("opitem", line);
    }
    postStock(shop.store, shop.settings, Document::Sale, header, lines, Posting::Apply);
    postBalances(shop, header, +1);
    return header;
}

/// The line that is to be returned, as it is stored at this moment, among those that are `left` of its sale.
Row soldLine(const Rows &left, const Row &asked) {
    const auto sold = std::ranges::find(left, asked["id"], [](const Row &line) { return line["id"]; });
    if (sold == left.end() || asked["tradeqty2"].number() > (*sold)["left"].number())
        throw Refusal("S 退貨數大於可退貨的數量,請檢查");
    return *sold;
}

/// What the price and the discount that were typed into the row give more than those of the sale.
Decimal changeOf(const Settings &settings, const Row &asked, const Row &sold) {
    const auto change = [&](const char *field) { return asked[field].number() - sold[field].number(); };
    const Decimal quantity = asked["tradeqty2"].number(),
                  discount = Decimal::ratio(change("bdiscount"), quantity, sold["tradeqty"].number());
    return (change("saleprice") * quantity - discount).rounded(settings.number(Setting::sys_amount_decimals));
}

/// Lowers what is still charged, then pays cash as far as money came in, then gives back prepaid money and
/// points, and any rest in cash.
void payBack(const Shop &shop, const Row &sale, Row &header, Decimal due) {
    Decimal charged, money, prepaid, pointMoney, points;
    for (const Row &each : shop.store.read(
             "SELECT * FROM outp WHERE tradeno = ?1 OR mtradeno = ?1 AND outmark = 0", {sale["tradeno"]})) {
        charged += unpaidOf(each);
        money += each["moneypay"].number();
        if (refundsPrepaidMoney(shop.settings, sale)) prepaid += each["othpay2"].number();
        if (refundsPoints(shop.settings, sale)) pointMoney += each["othpay3"].number();
        points += each["usepoint"].number();
    }
    Decimal rest = due;
    const auto payFrom = [&](const char *field, Decimal most) {
        const Decimal part = std::clamp(most, Decimal(), rest);
        header.set(field, header[field].number() - part);
        rest -= part;
        return part;
    };
    header.set("moneypay", payFrom("debtamt", charged) - due);
    payFrom("cashpay", money - prepaid - pointMoney);
    payFrom("othpay2", prepaid);
    if (const Decimal part = payFrom("othpay3", pointMoney); !part.isZero())
        header.set("usepoint", -Decimal::ratio(points, part, pointMoney, 3));
    payFrom("cashpay", rest);
}

/// The allowance at the checkout for a part of a line.
Decimal allowanceOf(const LineShare &share, const Part &part, int decimals) {
    // Rounded by itself, the allowance could exceed the amount.
    if (share.due == share.amount + share.tax) return {};
    return part.of(share.amount, decimals) + part.of(share.tax, decimals) - part.of(share.due, decimals);
}

/// What earlier returns gave back too much, because the allowance was raised after them. Below 0 for what
/// they kept back of an allowance that was lowered since.
Decimal allowanceLeftOut(const Shop &shop, const Row &sale, const std::map<qint64, LineShare> &shares,
                         const Rows &left, int decimals) {
    Decimal open = sale["discount"].number();
    for (const Row &line : left) {
        const Decimal quantity = line["left"].number();
        open -= allowanceOf(shares.at(line["id"].integer()), {line["tradeqty"].number(), quantity, quantity},
                            decimals);
    }
    for (const Row &refund :
         shop.store.read("SELECT discount FROM outp WHERE mtradeno = ? AND outmark = 0", {sale["tradeno"]}))
        open += refund["discount"].number();
    return open;
}

Row returnLine(Shop &shop, const ReturnDesk &at, const Row &asked) {
    const Row sale = standingSale(shop.store, asked["tradeno"]);
    if (!sale["recpno"].isBlank()) throw Refusal("S 選擇的銷貨明細,已有開發票,不可做退貨,請用作廢處理");
    const Decimal quantity = asked["tradeqty2"].number();
    if (quantity <= 0) throw Refusal("S 退貨數必須大於 0,請檢查");
    const Rows left = whatIsLeft(shop, shop.store.read(soldLines("i.tradeno = ?"), {asked["tradeno"]}));
    const Row sold = soldLine(left, asked);
    if (asked["saleprice"].number() > sold["saleprice"].number() ||
        asked["bdiscount"].number() < std::min(Decimal(), sold["bdiscount"].number()))
        throw Refusal("S 退貨金額不可高於原來的售價,請檢查");
    const Part part{sold["tradeqty"].number(), sold["left"].number(), quantity};

    const int decimals = shop.settings.number(Setting::sys_amount_decimals);
    const auto shares = sharesOf(shop, sale);
    const LineShare &share = shares.at(sold["id"].integer());
    const Decimal itsAmount = part.of(share.amount, decimals), itsTax = part.of(share.tax, decimals);
    const Decimal allowance =
        std::min(allowanceOf(share, part, decimals) + allowanceLeftOut(shop, sale, shares, left, decimals),
                 itsAmount + itsTax);
    const Decimal change = changeOf(shop.settings, asked, sold), amount = itsAmount + change,
                  tax = change.isZero() ? itsTax : Decimal::ratio(itsTax, amount, itsAmount, decimals),
                  due = amount + tax - allowance;
    if (due < 0) throw Refusal("S 折讓金額超過單價,請確認!");

    Row header = startReturn(shop, at, sale);
    header.take({{"amount", -amount},
                 {"tax", -tax},
                 {"tax2", -part.of(share.includedTax, decimals)},
                 {"tamount", -amount - tax},
                 {"discount", -allowance},
                 {"usepoint", -part.of(share.points, 3)}});
    payBack(shop, sale, header, due);
    Row line = lineOfReturn(shop, sold, part, Decimal::ratio(amount, 1, quantity, 4));
    line.set("gamount", -amount);
    line.set("sno", asked["sno"]);
    return storeReturn(shop, sale, header, {line});
}
}

Rows returnableOfGoods(const Shop &shop, const QString &code, const Going &going) {
    return search(shop, {"opitem", "i", "tradedate"}, "{slice} AND i.goodno = ?", {code}, going);
}

Rows returnableOfDays(const Shop &shop, QDate first, QDate last, const Going &going) {
    if (!last.isValid() || first > last) return {};
    return search(shop, {"opitem", "i", "tradedate", first, last}, "{slice}", {}, going);
}

Rows returnLines(Shop &shop, const ReturnDesk &at, const Rows &lines) {
    if (lines.empty()) throw Refusal("S 未選擇任何一筆做退貨");
    Rows returns;
    shop.store.write([&] {
        for (const Row &line : lines) returns.push_back(returnLine(shop, at, line));
    });
    return returns;
}

Row wholeSaleToReturn(const Shop &shop, const QString &number) {
    if (number.isEmpty()) throw Refusal("S 單號未選擇,不可做全單退貨");
    const Row sale = standingSale(shop.store, number);
    if (!sale["recpno"].isBlank()) throw Refusal("S 此張銷貨有開立發票,不可做退貨,請用作廢處理");
    if (whatIsLeft(shop, shop.store.read(soldLines("i.tradeno = ?"), {number})).empty())
        throw Refusal("S 此單目前無銷貨明細可退貨");
    if (shop.store.readOne("SELECT id FROM outp WHERE mtradeno = ? AND outmark = 0", {number}))
        throw Refusal("S 此張銷貨已有部分退貨,不可做全單退貨,請用單筆退貨");
    return refundOf(sale);
}

Row returnWholeSale(Shop &shop, const ReturnDesk &at, const Row &refund) {
    Row stored;
    shop.store.write([&] {
        const Row sale = wholeSaleToReturn(shop, refund["tradeno"].text());
        if (refund["moneypay"] != sale["moneypay"]) throw Refusal("S 此張銷貨剛才另有收款,請重新退貨");
        Row header = startReturn(shop, at, sale);
        for (const char *field :
             {"tamount", "tax", "amount", "tax2", "moneypay", "discount", "debtamt", "usepoint"})
            header.set(field, -sale[field].number());
        for (const char *field : refundFields()) header.set(field, -refund[field].number());
        // Points that paid as a tender come back only as far as they aren't refunded in money.
        if (!sale["othpay3"].isBlank())
            header.set("usepoint", -Decimal::ratio(sale["usepoint"].number(), refund["othpay3"].number(),
                                                   sale["othpay3"].number(), 3));
        if (!refund["crdpay"].isBlank()) {
            header.set("crdno", keptOfCardNumber(refund["crdno"].text()));
            header.set("cardtype", refund["cardtype"]);
        }

        Rows lines;
        for (const Row &sold :
             shop.store.read("SELECT * FROM opitem WHERE tradeno = ? ORDER BY id", {sale["tradeno"]})) {
            const Decimal quantity = sold["tradeqty"].number();
            if (quantity.isZero()) continue;
            Row &line = lines.emplace_back(
                lineOfReturn(shop, sold, {quantity, quantity, quantity}, sold["saleprice"].number()));
            line.set("taxrate", sold["taxrate"]);
            line.set("taxamt", -sold["taxamt"].number());
        }
        stored = storeReturn(shop, sale, header, std::move(lines));
    });
    return stored;
}
