#include "trade/returns.h"
#include "core/numbers.h"
#include "store/rows.h"
#include "store/slices.h"
#include "trade/balances.h"
#include "trade/currency.h"
#include "trade/new_sale.h"
#include "trade/stock.h"
#include "trade/tax.h"
#include "trade/unpaid.h"

namespace {
/// tradeqty2 comes as the quantity of these goods that was returned of the whole sale.
QString soldLines(const QString &condition) {
    return "SELECT i.id, i.tradeno, i.ctmno, i.tradedate, i.goodno, i.goodno2, i.saleprice, i.tradeqty, "
           "i.wtradeqty, i.rem, i.taxrate, i.taxamt, i.dtype, o.recpno, o.schno, o.salesno, o.discount, "
           "o.tamount, o.taxmark, (SELECT goodname FROM goods WHERE goodno = i.goodno) AS goodname, "
           "(SELECT -sum(b.tradeqty) FROM outp r CROSS JOIN opitem b ON b.tradeno = r.tradeno "
           " WHERE r.mtradeno = i.tradeno AND r.outmark = 0 AND b.goodno = i.goodno AND b.tradeqty < 0) "
           " AS [tradeqty2:amount], 0 AS [bdiscount:amount], 0 AS [chomark:count] "
           "FROM opitem i CROSS JOIN outp o ON o.tradeno = i.tradeno "
           "WHERE o.outmark = 0 AND +o.mtradeno = '' AND i.tradeqty > 0 AND " +
           condition;
}

Rows whatIsLeft(const Settings &settings, Rows lines) {
    sortRows(lines, {"-tradedate", "tradeno", "id"});
    // What was returned of each sale and goods, and is not yet assigned to a line.
    std::map<std::pair<QString, QString>, Decimal> returned;
    for (Row &line : lines) {
        const Decimal sold = line["tradeqty"].number(), total = line["tamount"].number();
        Decimal &open =
            returned.try_emplace({line["tradeno"].text(), line["goodno"].text()}, line["tradeqty2"].number())
                .first->second;
        const Decimal used = std::min(open, sold);
        open -= used;
        line.set("tradeqty2", sold - used);
        const Decimal amount = lineAmount(settings, line);
        line.set("bdiscount", Decimal(Decimal::ratio(amount, line["discount"].number(), total).whole()));
    }
    std::erase_if(lines, [](const Row &line) { return line["tradeqty2"].number() <= 0; });
    return lines;
}

Rows search(const Shop &shop, const Slices &slices, const QString &condition, const Values &values,
            const Going &going) {
    Rows lines;
    const auto take = [&](const Row &line) { lines.push_back(line); };
    if (!readInSlices(shop.store, slices, soldLines(condition), values, take, going)) return {};
    return whatIsLeft(shop.settings, std::move(lines));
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
    for (const char *field : {"ctmno", "taxmark", "stmark"}) header.set(field, sale[field]);
    setHomeCurrency(settings, header);
    header.set("salesno", at.cashier);
    header.set("stno", at.warehouse);
    header.set("schno", shop.session.shift);
    return header;
}

/// The part of a line's stock that `quantity` of the `left` units stand for. Counted from the end, so that
/// the parts add up to exactly what the sale took.
Decimal stockShare(const Settings &settings, const Row &sold, Decimal left, Decimal quantity) {
    const auto stockFor = [&](Decimal units) {
        return Decimal::ratio(stockOf(settings, sold).quantity, units, sold["tradeqty"].number(), 3);
    };
    const Decimal share = stockFor(left) - stockFor(left - quantity);
    return share.isZero() ? Decimal::fromUnits(100) : share; // a stored 0 would mean "the same as tradeqty"
}

Row lineOfReturn(const Shop &shop, const Row &sold, Decimal left, Decimal quantity, Decimal price) {
    Row line = shop.store.blank("opitem");
    line.set("goodno", sold["goodno"]);
    line.set("goodno2", sold["goodno2"]);
    line.set("tradeqty", -quantity);
    line.set("wtradeqty", -stockShare(shop.settings, sold, left, quantity));
    line.set("saleprice", price);
    line.set("saleprice2", price);
    line.set("discrate", 100);
    line.set("gamount", lineAmount(shop.settings, line));
    return line;
}

QString storeReturn(Shop &shop, const Row &sale, Row header, Rows lines) {
    header.set("imaxno", int(lines.size()));
    markBalances(shop.settings, header, sale);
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
    return header["tradeno"].text();
}

/// Exempt and zero-rated goods paid tax only where the sale was taxed on its whole amount.
bool paidAddedTax(const Row &sale, const Row &line, const SaleRules &rules) {
    if (taxKindOf(sale) != TaxKind::Added || sale["tax"].isBlank()) return false;
    const Decimal onAll = taxOfLine(sale["amount"].number(), TaxKind::Added, sale["taxrate"].number(), rules);
    return line["dtype"].isBlank() || sale["tax"].number() == onAll;
}

/// A line that was asked for, as it is stored at this moment.
struct Returned {
    Row sale, sold;
    Decimal quantity, price;
};

Returned checked(Shop &shop, const Row &asked) {
    const Row sale = standingSale(shop.store, asked["tradeno"]);
    if (!sale["recpno"].isBlank()) throw Refusal("S 選擇的銷貨明細,已有開發票,不可做退貨,請用作廢處理");
    const Decimal quantity = asked["tradeqty2"].number();
    if (quantity <= 0) throw Refusal("S 退貨數必須大於 0,請檢查");
    const Rows left =
        whatIsLeft(shop.settings, shop.store.read(soldLines("i.tradeno = ?"), {asked["tradeno"]}));
    const auto sold = std::ranges::find(left, asked["id"], [](const Row &line) { return line["id"]; });
    if (sold == left.end() || quantity > (*sold)["tradeqty2"].number())
        throw Refusal("S 退貨數大於可退貨的數量,請檢查");
    const Decimal allowance = Decimal::ratio(asked["bdiscount"].number(), 1, quantity,
                                             shop.settings.number(Setting::sys_price_decimals));
    return {sale, *sold, quantity, asked["saleprice"].number() - allowance};
}

QString returnLine(Shop &shop, const ReturnDesk &at, const Returned &returned) {
    const auto &[sale, sold, quantity, price] = returned;
    const Row line = lineOfReturn(shop, sold, sold["tradeqty2"].number(), quantity, price);
    const Decimal amount = line["gamount"].number();
    const SaleRules rules = SaleRules::from(shop.settings);
    const Decimal tax = paidAddedTax(sale, sold, rules)
                            ? taxOfLine(amount, TaxKind::Added, sold["taxrate"].number(), rules)
                            : Decimal();
    Row header = startReturn(shop, at, sale);
    header.set("taxrate", shop.settings.decimal(Setting::tax_rate));
    header.set("amount", amount);
    header.set("tax", tax);
    for (const char *field : {"tamount", "moneypay", "cashpay"}) header.set(field, amount + tax);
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

QStringList returnLines(Shop &shop, const ReturnDesk &at, const Rows &lines) {
    if (lines.empty()) throw Refusal("S 未選擇任何一筆做退貨");
    QStringList numbers;
    shop.store.write([&] {
        std::vector<Returned> all; // tested first: each return changes which lines count as used up
        for (const Row &line : lines) all.push_back(checked(shop, line));
        for (const Returned &each : all) numbers << returnLine(shop, at, each);
    });
    return numbers;
}

Row wholeSaleToReturn(Store &store, const QString &number) {
    if (number.isEmpty()) throw Refusal("S 單號未選擇,不可做全單退貨");
    const Row sale = standingSale(store, number);
    if (!sale["recpno"].isBlank()) throw Refusal("S 此張銷貨有開立發票,不可做退貨,請用作廢處理");
    const Rows lines = store.read(soldLines("i.tradeno = ?"), {number});
    const auto returned = [](const Row &line) { return !line["tradeqty2"].isBlank(); };
    const auto usedUp = [](const Row &line) {
        return line["tradeqty2"].number() >= line["tradeqty"].number();
    };
    if (std::ranges::all_of(lines, usedUp)) throw Refusal("S 此單目前無銷貨明細可退貨");
    if (std::ranges::any_of(lines, returned))
        throw Refusal("S 此張銷貨已有部分退貨,不可做全單退貨,請用單筆退貨");
    return sale;
}

Decimal stillCharged(const Row &sale) {
    return std::max(Decimal(), std::min(unpaidOf(sale), sale["debtamt"].number()));
}

QString returnWholeSale(Shop &shop, const ReturnDesk &at, const QString &number, const Row &refund) {
    QString stored;
    shop.store.write([&] {
        const Row sale = wholeSaleToReturn(shop.store, number);
        Row header = startReturn(shop, at, sale);
        header.set("taxrate", sale["taxrate"]);
        for (const char *field : {"tamount", "tax", "amount", "tax2", "moneypay", "discount"})
            header.set(field, -sale[field].number());
        header.set("debtamt", -stillCharged(sale));
        for (const char *field : refundFields) header.set(field, -refund[field].number());
        if (!refund["crdpay"].isBlank()) {
            header.set("crdno", keptOfCardNumber(refund["crdno"].text()));
            header.set("cardtype", refund["cardtype"]);
        }

        Rows lines;
        for (const Row &sold :
             shop.store.read("SELECT * FROM opitem WHERE tradeno = ? ORDER BY id", {number})) {
            const Decimal quantity = sold["tradeqty"].number();
            if (quantity.isZero()) continue;
            Row &line =
                lines.emplace_back(lineOfReturn(shop, sold, quantity, quantity, sold["saleprice"].number()));
            line.set("taxrate", sold["taxrate"]);
            line.set("taxamt", -sold["taxamt"].number());
        }
        stored = storeReturn(shop, sale, header, std::move(lines));
    });
    return stored;
}
