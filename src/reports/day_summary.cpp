#include "reports/day_summary.h"
#include "framework/forms/criteria.h"
#include "store/rows.h"
#include "trade/sale/sale.h"

namespace {
/// Printed whenever a sale used them, even if their sum is 0.
bool isToldWhenUsed(Tender tender) {
    return tender == Tender::Discount || tender == Tender::PrepaidCard || tender == Tender::Account;
}

Row totalsOf(Store &store, const Condition &sales, const QString &decimals) {
    QStringList list{"count(*) AS [ncount:count]"};
    const auto add = [&](const QString &field) {
        list << QString("sum(iround(%1, %2)) AS [n%1:amount], sum(%1 <> 0) AS [n%1no:count]")
                    .arg(field, decimals);
    };
    add("tax");
    add("tamount");
    add("retcash");
    for (const TenderFacts &each : tenders()) add(each.field);
    return store.readOne("SELECT " + list.join(", ") + " FROM outp o WHERE " + sales.sql, sales.values);
}

/// Goods that have no record come first, as a category without a name.
Rows kindsOf(Store &store, const Condition &sales, const QString &decimals) {
    return store.read(
        "SELECT g.kindno, sum(i.tradeqty) AS [quantity:amount], sum(imul(i.saleprice, i.tradeqty, " +
            decimals +
            ")) AS [sold:amount] FROM outp o CROSS JOIN opitem i ON i.tradeno = o.tradeno "
            "LEFT JOIN goods g ON g.goodno = i.goodno WHERE " +
            sales.sql + " GROUP BY g.kindno ORDER BY g.kindno",
        sales.values);
}
}

DaySummary daySummary(const Shop &shop, QDate day, const std::optional<QString> &shift) {
    Condition sales{"o.tradedate = ? AND o.outmark = 0", {day}};
    if (shift) sales = sales && Condition{"o.schno = ?", {keptOfShift(*shift)}};
    const QString decimals = QString::number(shop.settings.number(Setting::sys_amount_decimals));
    Rows kinds;
    Row totals;
    shop.store.readTogether([&] { // or another till's sale could be in the totals and not in the goods
        kinds = kindsOf(shop.store, sales, decimals);
        totals = totalsOf(shop.store, sales, decimals);
    });
    if (kinds.empty()) throw Refusal("S 查無資料");
    const Decimal pettyCash =
        shop.store.readValue("SELECT pettycash FROM company ORDER BY id LIMIT 1").number();
    const Decimal drawer = totals["ncashpay"].number() - totals["nretcash"].number() + pettyCash;

    Rows rows;
    const auto line = [&](const QString &label, const Value &amount, const Value &quantity = {}) {
        rows.push_back(
            {{"rem", label}, {"tradeqty", quantity}, {"amount", amount}, {"gmark", ""}, {"drawer", ""}});
    };
    const auto rule = [&] {
        line({}, {});
        rows.back().set("gmark", "1");
    };
    for (const Row &kind : kinds) line(kind["kindno"].text().trimmed(), kind["sold"], kind["quantity"]);
    rule();
    line("銷售張數", {}, totals["ncount"]);
    line("稅    額", totals["ntax"]);
    line("銷售總額", totals["ntamount"]);
    rule();
    for (const TenderFacts &each : tenders()) {
        const std::string name = std::string("n") + each.field;
        if (totals[isToldWhenUsed(each.tender) ? name + "no" : name].isBlank()) continue;
        const QString own = ownTenderName(shop.settings, each);
        line((own.isEmpty() ? each.word : own) + "金額", totals[name]);
    }
    if (!totals["nretcash"].isBlank()) line("找零金額", totals["nretcash"]);
    line("零用金", pettyCash);
    line("錢櫃現金(含零用金)", drawer);
    rows.back().set("drawer", "1");
    rule();
    return {rows, joined(totals, {{"npettycash", pettyCash}, {"ndrawer", drawer}})};
}

void translateLabels(Rows &rows) {
    static const QHash<QString, QString> english{
        {"銷售張數", "Tickets"},         {"稅    額", "Tax"},
        {"銷售總額", "Amount"},          {"收現金額", "Cash"},
        {"折讓金額", "Discount"},        {"禮券金額", "Coupons"},
        {"預付卡金額", "Prepaid cards"}, {"刷卡金額", "Credit card"},
        {"簽帳金額", "Spending"},        {"找零金額", "Change"},
        {"零用金", "Petty cash"},        {"錢櫃現金(含零用金)", "Cash Box"}};
    for (Row &row : rows) {
        const QString label = row["rem"].text();
        row.set("rem", english.value(label, label).replace("金額", " amount"));
    }
}
