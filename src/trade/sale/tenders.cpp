#include "trade/sale/tenders.h"
#include <algorithm>

namespace {
using S = Setting;

// clang-format off
constexpr TenderFacts table[] = {
    {Tender::Cash,        "cashpay",  "收現",   "收現金額", true,  S::pts_excl_cash},
    {Tender::Discount,    "discount", "折讓",   "現金折讓", false, {}},
    {Tender::Voucher,     "billpay",  "禮券",   "禮券金額", true,  S::pts_excl_voucher},
    {Tender::PrepaidCard, "pcardpay", "預付卡", "預付卡額", true,  S::pts_excl_prepaid},
    {Tender::Card,        "crdpay",   "刷卡",   "刷卡金額", true,  S::pts_excl_card},
    {Tender::Other1,      "othpay1",  "其他一", "其它1",    true,  S::pts_excl_other1, S::pos_other_pay1_name},
    {Tender::Other2,      "othpay2",  "其他二", "其它2",    true,  S::pts_excl_other2, S::pos_other_pay2_name},
    {Tender::Other3,      "othpay3",  "其他三", "其它3",    true,  S::pts_excl_other3, S::pos_other_pay3_name},
    {Tender::Account,     "debtamt",  "簽帳",   "簽帳金額", false, {}},
};
// clang-format on
}

std::span<const TenderFacts> tenders() { return table; }

const TenderFacts &factsOf(Tender tender) { return *std::ranges::find(table, tender, &TenderFacts::tender); }

Decimal tenderedIn(const Row &header) {
    Decimal sum;
    for (const TenderFacts &tender : table) sum += header[tender.field].number();
    return sum;
}

QString ownTenderName(const Settings &settings, const TenderFacts &tender) {
    const QString name = tender.ownName ? settings.text(*tender.ownName) : QString();
    return name.startsWith("00") ? QString() : name; // a setting of zeros was never set
}

QString tenderName(const Settings &settings, Tender tender) {
    if (tender == Tender::Other2 && settings.on(Setting::pre_enabled)) return "沖銷預收";
    if (tender == Tender::Other3 && settings.on(Setting::pts_enabled)) return "點數折讓";
    const QString own = ownTenderName(settings, factsOf(tender));
    return own.isEmpty() ? factsOf(tender).name : own;
}
