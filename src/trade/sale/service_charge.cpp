/*
 * Works out the service charge as a percentage of an amount, rounded in one of three ways that a
 * setting chooses.
 */
#include "trade/sale/service_charge.h"
#include "core/settings.h"

Decimal serviceCharge(const Settings &settings, Decimal amount) {
    if (!settings.on(Setting::pos_service_charge)) return {};
    const Decimal exact = Decimal::ratio(amount, settings.decimal(Setting::pos_service_charge_pct), 100);
    switch (settings.number(Setting::pos_service_charge_rounding)) {
    case 0: return exact.whole();
    case 1: return exact.rounded(settings.number(Setting::sys_amount_decimals));
    // Rounds up: 100.2 gives 101, while 100 stays 100.
    case 2: return exact.whole() + (exact > exact.whole() ? 1 : 0);
    default: return {};
    }
}
