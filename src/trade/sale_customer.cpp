#include "trade/sale_customer.h"
#include "core/identity.h"
#include "trade/new_sale.h"

Row findCustomer(Store &store, const QString &entry) {
    const QString key = entry.trimmed();
    if (!key.isEmpty())
        for (const char *field : {"ctmno", "membno", "tel1"})
            if (const Row customer = store.readOne(
                    QString("SELECT * FROM ctm WHERE %1=? ORDER BY ctmno, id LIMIT 1").arg(field), {key}))
                return customer;
    throw Refusal("S 無此客戶代號,請重新輸入");
}

void setCustomer(Shop &shop, Sale &sale, const Row &customer) {
    const Settings &settings = shop.settings;
    const QDate expiry = customer["expdate"].date();
    if (settings.on(Setting::ctm_check_expiry) && expiry.isValid() && expiry < shop.clock.today())
        throw Refusal("S 此會員已過有效日，請確認!");
    // A typed business number stays, one from the record of the customer before doesn't.
    const Row before = shop.store.find("ctm", "ctmno", sale["ctmno"]);
    if (!customer["ctmidno"].isBlank() || (before && before["ctmidno"] == sale["idno"]))
        sale.set("idno", customer["ctmidno"]);
    sale.set("ctmno", customer["ctmno"]);
    sale.set("addresss", customer["addressc"]);
    takeRates(settings, sale, customer);
}

void takeRates(const Settings &settings, Sale &sale, const Row &customer) {
    if (!settings.on(Setting::staff_comm_enabled) || !settings.is(Setting::staff_comm_basis, '0')) return;
    for (const char *share : {"1", "2", "3", "4", "5"})
        sale.set(std::string("rate") + share, customer[std::string("cmrate") + share]);
}

void setBuyer(const Settings &settings, Sale &sale, const QString &businessNumber) {
    const QString number = businessNumber.trimmed();
    if (!number.isEmpty() && settings.on(Setting::ctm_check_taxid) && !isBusinessNumber(number))
        throw Refusal("w此統編輸入錯誤請重新輸入");
    sale.set("idno", number);
}

void toggleListedTax(const Settings &settings, Sale &sale) {
    sale.setListsTax(!sale.listsTax());
    sale.setTaxKind(sale.listsTax() ? TaxKind::Included : defaultTaxKind(settings));
}
