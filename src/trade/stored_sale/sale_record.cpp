#include "trade/stored_sale/sale_record.h"
#include "trade/goods/stock.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/sale/currency.h"
#include "trade/sale/discounts.h"
#include "trade/sale/sale_customer.h"
#include "trade/sale/tax.h"

namespace {
const std::string persons[] = {"1", "2", "3", "4", "5"}; ///< the five who may share a commission

/// A rate that its field can hold, however odd the prices are.
Decimal percent(Decimal part, Decimal whole) {
    return qBound(Decimal(-9999), Decimal::ratio(part, 100, whole, 2), Decimal(99999));
}

void fillHeader(Shop &shop, Row &header) {
    const QDate day = header["tradedate"].date();
    header.set("monthsec", billingMonthOf(shop, header["ctmno"], day));
    header.set("tradedate2", day);
    header.set("tkname", "前台收銀");
    setHomeCurrency(shop.settings, header);
    header.set("crdno", keptOfCardNumber(header["crdno"].text()));
}

void fillLine(Shop &shop, const Row &header, SaleLine &line, const SaleRules &rules) {
    const Settings &settings = shop.settings;
    for (const char *field : {"ctmno", "tradedate", "curtype", "exrate"}) line.set(field, header[field]);
    line.set("gamount", line.amount(rules));
    line.setQuantity(line.quantity());
    if (!settings.on(Setting::goods_unit_conv)) {
        line.set("goodno2", "");
        line.set("wtradeqty", line.quantity());
    }

    static const QString sql = "SELECT listprice, cost, scost FROM goods WHERE goodno=?";
    const Row goods = shop.store.readOne(sql, {line.code()});
    if (line["cost"].isBlank()) {
        const QString stocked = stockOf(settings, line.row()).goods;
        const Row source = stocked == line.code() ? goods : shop.store.readOne(sql, {stocked});
        if (source) line.set("cost", source[settings.on(Setting::pos_cost_basis) ? "scost" : "cost"]);
    }
    const Decimal listPrice = goods ? goods["listprice"].number() : line.price();
    line.set("saleprice2", listPrice);
    line.set("discrate", percent(line.price(), listPrice));
    if (printsProofs(settings)) line.set("goodname2", line.name());
}

/// `net`: what the sale brings without its tax.
void shareCommission(const Settings &settings, Row &header, std::vector<SaleLine> &lines,
                     const SaleRules &rules, Decimal net) {
    if (!settings.on(Setting::staff_comm_enabled)) return;
    if (settings.is(Setting::staff_comm_basis, '0')) {
        shareByRates(header, net, rules);
    } else if (settings.is(Setting::staff_comm_basis, '1')) {
        // A line keeps the commission of one unit, the sale that of all.
        Decimal all;
        for (const std::string &person : persons) {
            Decimal sum;
            for (SaleLine &line : lines) {
                const Decimal rate = line["rate" + person].number();
                line.set("comm" + person, Decimal::ratio(line.price(), rate, 100, rules.amountDecimals));
                sum += Decimal::ratio(line.amount(rules), rate, 100);
            }
            header.set("comm" + person, sum);
            all += sum;
        }
        for (const std::string &person : persons)
            header.set("rate" + person,
                       Decimal::ratio(header["comm" + person].number(), 100, all, rules.amountDecimals));
    }
}

/// The special levies in the prices. An invoice of one line can't show them.
Decimal levies(const Settings &settings, std::vector<SaleLine> &lines, const SaleRules &rules) {
    const bool shown = rules.taxPerItem || settings.text(Setting::inv_total_goods).isEmpty();
    Decimal sum;
    for (SaleLine &line : lines) {
        if (!shown) line.set("stax", Decimal());
        sum += Decimal::ratio(line["stax"].number(), line.quantity(), 1, rules.amountDecimals);
    }
    return sum;
}

QStringList discountGoods(const Settings &settings) {
    QStringList codes;
    for (Setting setting : {Setting::pos_discount_goods, Setting::pos_discount_goods_tax_free,
                            Setting::pos_discount_goods_zero_rated, Setting::pos_discount_goods_taxable})
        codes << specialGoods(settings, setting);
    codes.removeAll(QString());
    return codes;
}

void settle(Row &header, const SaleRules &rules) {
    const Decimal total = header["tamount"].number(), change = header["retcash"].number();
    const Decimal missing = total + change - header["prepay"].number() - tenderedIn(header);
    if (missing > 0) header.set("cashpay", header["cashpay"].number() + missing);
    header.set("moneypay", total - header["debtamt"].number() - header["discount"].number());
    header.set("remark",
               "前檯" + (change.isZero() ? QString() : "收銀找零:" + change.text(rules.amountDecimals)));
}
}

void shareByRates(Row &header, Decimal net, const SaleRules &rules) {
    for (const std::string &person : persons)
        header.set("comm" + person,
                   Decimal::ratio(net, header["rate" + person].number(), 100, rules.amountDecimals));
}

void shareDiscounts(std::vector<SaleLine> &lines, const QStringList &discounts, const SaleRules &rules) {
    std::vector<SaleLine *> above;
    for (SaleLine &line : lines) {
        line.set("disprice", Decimal());
        if (!discounts.contains(line.code())) {
            above.push_back(&line);
            continue;
        }
        const auto left = [&](const SaleLine *goods) {
            return goods->amount(rules) - (*goods)["disprice"].number();
        };
        Decimal sum;
        for (const SaleLine *goods : above) sum += left(goods);
        if (sum.isZero()) continue;

        const Decimal discount = -line.amount(rules);
        Decimal rest = discount;
        const auto give = [&](SaleLine *goods, Decimal share) {
            goods->set("disprice", (*goods)["disprice"].number() + share);
            rest -= share;
        };
        for (SaleLine *goods : above) give(goods, Decimal::ratio(discount, left(goods), sum, 0));
        give(above.back(), rest);
    }
}

QString refusalOfLostMoney(const Sale &sale) {
    for (const SaleLine &line : sale.lines())
        if (line.code().isEmpty() && !line.amount(sale.rules()).isZero())
            return "S 「" + line.name() + "」沒有貨品代號,無法存檔";
    return {};
}

SaleRecord recordOf(Shop &shop, const Sale &sale) {
    const SaleRules &rules = sale.rules();
    SaleRecord record{sale.header(), {}, {}};
    for (const SaleLine &line : sale.lines())
        if (!line.code().isEmpty() && !line.quantity().isZero()) record.lines.push_back(line);

    fillHeader(shop, record.header);
    for (SaleLine &line : record.lines) fillLine(shop, record.header, line, rules);
    shareDiscounts(record.lines, discountGoods(shop.settings), rules);
    const StoredTax tax = storeTax(record.header, record.lines, rules);
    const QString lost = refusalOfLostMoney(sale);
    record.refusal = lost.isEmpty() ? tax.refusal : lost;
    record.header.set("staxamo", levies(shop.settings, record.lines, rules));
    shareCommission(shop.settings, record.header, record.lines, rules, tax.net);
    settle(record.header, rules);
    return record;
}
