/*
 * Works out what a returned sale gives back and puts it into words. refundOf() splits the charged
 * amount into what is still owed and what was collected since, and refundText() sums refunds by
 * name for display.
 */
#include "trade/stored_sale/refund.h"
#include "core/format.h"
#include "trade/customers/balances.h"
#include "trade/customers/unpaid.h"
#include "trade/sale/sale.h"

std::vector<const char *> refundFields() {
    std::vector<const char *> fields{"retcash"};
    for (const TenderFacts &each : tenders())
        if (each.refunded) fields.push_back(each.field);
    return fields;
}

Decimal stillCharged(const Row &sale) {
    return std::max(Decimal(), std::min(unpaidOf(sale), sale["debtamt"].number()));
}

// Both amounts are worked out before the row changes. Of 1000 charged with 400 unpaid, 600 are
// added to the cash and debtamt falls to 400.
Row refundOf(Row sale) {
    const Decimal charged = stillCharged(sale), collected = sale["debtamt"].number() - unpaidOf(sale);
    sale.set("cashpay", sale["cashpay"].number() + std::max(Decimal(), collected));
    sale.set("debtamt", charged);
    return sale;
}

// What the tender was used for goes before the shop's own name for it, and that before the
// built-in one.
QString otherTenderName(const Settings &settings, const Row &sale, Tender tender) {
    if (tender == Tender::Other2 && refundsPrepaidMoney(settings, sale)) return "退回預收";
    if (tender == Tender::Other3 && refundsPoints(settings, sale)) return "點數折讓";
    const QString own = ownTenderName(settings, factsOf(tender));
    return own.isEmpty() ? factsOf(tender).name : own;
}

QString refundText(const Settings &settings, const Rows &refunds) {
    std::vector<std::pair<QString, Decimal>> sums;
    // Names keep the order in which they first appear; cash of 300 and 200 from two refunds
    // becomes one entry of 500.
    const auto add = [&](const QString &name, Decimal amount) {
        const auto known = std::ranges::find(sums, name, &std::pair<QString, Decimal>::first);
        known == sums.end() ? void(sums.emplace_back(name, amount)) : void(known->second += amount);
    };
    for (const Row &refund : refunds) {
        const Decimal change = refund["retcash"].number(), cash = refund["cashpay"].number() - change;
        // A voucher of 500 for goods of 130 comes back for the 370 that were handed out.
        const bool comesIn = cash < 0 ? change > 0 : change < 0;
        if (!comesIn) add("現金", cash);
        // Points redeemed this way are listed as 退回點數 below, so their tender is left out here.
        const bool inPoints = !refund["usepoint"].isBlank() && !settings.is(Setting::pts_redeem_mode, '2');
        for (const TenderFacts &each : tenders())
            if (each.refunded && each.tender != Tender::Cash && !(each.tender == Tender::Other3 && inPoints))
                add(each.ownName ? otherTenderName(settings, refund, each.tender) : each.word,
                    refund[each.field].number());
        add("退回點數", refund["usepoint"].number());
        add("沖回簽帳", refund["debtamt"].number());
        if (comesIn) add("向客人收回找零", cash);
    }
    QStringList texts;
    // Sums of zero are dropped. The sign is too, as the name tells which way the money goes.
    for (const auto &[name, sum] : sums)
        if (!sum.isZero()) texts << name + ' ' + amountText(settings, sum.abs());
    return texts.join("、");
}
