/*
 * Finds and adds customer records and ties a customer to the open sale. A record goes through
 * setCustomer(), which checks the card and then lets giveSaleTo() clear balance payments and copy
 * business number, address and commission rates into the header. Business numbers, typed or from a
 * record, pass through setBusinessNumber(), so that either kind withdraws a donation. A Refusal is
 * thrown before the sale is touched.
 */
#include "trade/sale/sale_customer.h"
#include "base/big5.h"
#include "base/dates.h"
#include "core/accounts.h"
#include "core/format.h"
#include "core/identity.h"
#include "trade/sale/discounts.h"
#include "trade/sale/new_sale.h"
#include <QRegularExpression>

namespace {
/// Takes points and prepaid money out of the payment, where they stay after a save that was refused.
void stopPayingFromBalances(const Settings &settings, Sale &sale) {
    removePointsDiscount(sale);
    sale.set("usepoint", Decimal());
    // These tenders are emptied only where points or prepaid money are enabled; otherwise an
    // amount in them stays.
    if (settings.on(Setting::pts_enabled)) sale.setTender(Tender::Other3, 0);
    if (settings.on(Setting::pre_enabled)) sale.setTender(Tender::Other2, 0);
}
}

Row knownCustomer(Store &store, const QString &entry) {
    const QString key = entry.trimmed();
    // A blank entry would match customers whose field is blank. The order of the fields matters:
    // an entry that is one customer's code and another's telephone finds the code.
    if (!key.isEmpty())
        for (const char *field : {"ctmno", "membno", "tel1"})
            if (const Row customer = store.readOne(
                    QString("SELECT * FROM ctm WHERE %1=? ORDER BY ctmno, id LIMIT 1").arg(field), {key}))
                return customer;
    return {};
}

Row findCustomer(Store &store, const QString &entry) {
    const Row customer = knownCustomer(store, entry);
    if (!customer) throw Refusal("S 無此客戶代號,請重新輸入");
    return customer;
}

Row searchCustomer(Store &store, const Row &typed, bool bySecondTelephone) {
    for (const std::string field : {"ctmno", "tel1", "mobtel", "attention", "ctmname"}) {
        const QString wanted = typed[field].text().trimmed();
        if (wanted.isEmpty()) continue;
        const QString column = QString::fromStdString(field),
                      second = field == "tel1" && bySecondTelephone ? "tel2" : column;
        // When nobody matches the first filled field, the fields after it aren't tried.
        return store.readOne(
            QString("SELECT * FROM ctm WHERE trim(%1)=? OR trim(%2)=? ORDER BY %1, ctmno LIMIT 1")
                .arg(column, second),
            {wanted, wanted});
    }
    return {};
}

Row addCustomer(Shop &shop, const Row &typed) {
    requireRight(shop, Session::New);
    Row customer = shop.store.blank("ctm");
    customer.take(typed);
    customer.set("datadate", shop.clock.today());
    // The checks for a blank code and for one in use look at the fitted code, as that is what gets
    // stored.
    const QString code = big5::fit(typed["ctmno"].text().trimmed(), 10);
    if (code.isEmpty()) throw Refusal("S 請輸入客戶代號");
    customer.set("ctmno", code);
    shop.store.write([&] {
        if (shop.store.find("ctm", "ctmno", code)) throw Refusal("S 此客戶編號已存在,請檢查後再新增");
        shop.store.insert("ctm", customer);
    });
    return customer;
}

bool isWalkIn(const Settings &settings, const QString &customer) {
    return customer.isEmpty() || customer == "9999" ||
           customer == settings.raw(Setting::ctm_walkin_code).trimmed();
}

void checkMembership(const Shop &shop, const Row &customer) {
    // A card is good through its last day: one that expires on the present business day still
    // passes. Without a valid date it never expires.
    const QDate expiry = customer["expdate"].date();
    if (shop.settings.on(Setting::ctm_check_expiry) && expiry.isValid() && expiry < presentBusinessDay(shop))
        throw Refusal("S 此會員已過有效日，請確認!");
}

void setCustomer(Shop &shop, Sale &sale, const Row &customer) {
    checkMembership(shop, customer);
    giveSaleTo(shop, sale, customer);
}

/// A business keeps its invoice: it can't be given to a charity.
void setBusinessNumber(Sale &sale, const QString &number) {
    sale.set("idno", number);
    if (number.isEmpty() || !sale["donamark"].on()) return;
    sale.set("donamark", 0);
    sale.set("loveid", "");
}

void giveSaleTo(const Shop &shop, Sale &sale, const Row &customer) {
    // Compares with the customer still in the header, so choosing the same one again keeps his
    // payments.
    if (customer["ctmno"].text() != sale.customer()) stopPayingFromBalances(shop.settings, sale);
    // A typed business number stays; one from the previous customer's record doesn't.
    const Row before = shop.store.find("ctm", "ctmno", sale["ctmno"]);
    // A number on the new record replaces the sale's. Without one, the sale's number is emptied
    // only if it equals the previous customer's, whose record must therefore be read before ctmno
    // changes.
    if (!customer["ctmidno"].isBlank() || (before && before["ctmidno"] == sale["idno"]))
        setBusinessNumber(sale, customer["ctmidno"].text().trimmed());
    sale.set("ctmno", customer["ctmno"]);
    sale.set("addresss", customer["addressc"]);
    takeRates(shop.settings, sale, customer);
}

Row ratesOf(const Settings &settings, const Row &customer) {
    if (!settings.on(Setting::staff_comm_enabled) || !settings.is(Setting::staff_comm_basis, '0')) return {};
    const auto rate = [&](const char *field) { return customer ? customer[field] : Value(); };
    return {{"rate1", rate("cmrate1")},
            {"rate2", rate("cmrate2")},
            {"rate3", rate("cmrate3")},
            {"rate4", rate("cmrate4")},
            {"rate5", rate("cmrate5")}};
}

void takeRates(const Settings &settings, Sale &sale, const Row &customer) {
    const Row rates = ratesOf(settings, customer);
    // The rates of nobody are empty values and overwrite the previous customer's. When ratesOf()
    // gives an empty row, the header keeps what it has.
    for (int at = 0; at < rates.size(); ++at) sale.set(rates.name(at), rates.at(at));
}

void setBuyer(const Settings &settings, Sale &sale, const QString &businessNumber) {
    const QString number = businessNumber.trimmed();
    static const QRegularExpression eightDigits("^[0-9]{8}$");
    // The first setting that is on decides. With neither on, any text passes.
    const bool sound = settings.on(Setting::ctm_check_taxid) ? isBusinessNumber(number)
                       : settings.on(Setting::einv_enabled)  ? eightDigits.match(number).hasMatch()
                                                             : true;
    if (!number.isEmpty() && !sound) throw Refusal("w此統編輸入錯誤請重新輸入");
    setBusinessNumber(sale, number);
}

QString buyersName(const Row &customer, const Row &sale) {
    const auto number = [](const Value &typed) { return typed.text().remove(u' '); };
    // Spaces are ignored on both sides of the comparison. A sale without a business number takes
    // the customer's name.
    const bool buys =
        customer && (sale["idno"].isBlank() || number(customer["ctmidno"]) == number(sale["idno"]));
    return buys ? customer["ctmname"].text().simplified() : QString();
}

void toggleListedTax(const Settings &settings, Sale &sale) {
    sale.setListsTax(!sale.listsTax());
    // Reads the flag that was switched just before, so the order of the two steps matters.
    sale.setTaxKind(sale.listsTax() ? TaxKind::Included : startingTaxKind(settings));
}

QString billingMonthOf(const Shop &shop, const Value &customer, QDate day, const Row &returned) {
    const Row record = shop.store.find("ctm", "ctmno", customer);
    const QString month =
        billingMonth(day, record ? int(record["debtday"].integer()) : 0, usesRepublicYears(shop.settings));
    // If the closing day puts a return into February but its sale was billed in March, the return
    // goes to March.
    const bool isTooEarly = returned && monthOf(month) < monthOf(returned["monthsec"].text());
    return isTooEarly ? returned["monthsec"].text() : month;
}
