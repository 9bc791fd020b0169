/*
 * Gives new documents the home currency at rate 1 and converts amounts by the header's rate; a
 * blank rate counts as 1, so 250 stays 250.
 */
#include "trade/sale/currency.h"

void setHomeCurrency(const Settings &settings, Row &header) {
    const QString currency = settings.text(Setting::sys_home_currency);
    header.set("curtype", currency.isEmpty() ? "NTD" : currency);
    header.set("exrate", 1);
}

Decimal inHomeCurrency(const Settings &settings, const Row &header, Decimal amount) {
    const Decimal rate = header["exrate"].isBlank() ? Decimal(1) : header["exrate"].number();
    return Decimal::ratio(amount, rate, 1, settings.number(Setting::sys_amount_decimals));
}
