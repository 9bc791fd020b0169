/*
 * Prepares the header of the next sale and stamps it again at payment. startSale fills in what the
 * settings, clock and session give, replaces the old sale, and only then reads the document
 * number, customer and call number from the store. Both stamps take their day from businessDay, so
 * a sale after midnight can carry the neighbouring date beside the real clock time.
 */
#include "trade/sale/new_sale.h"
#include "base/dates.h"
#include "core/format.h"
#include "core/numbers.h"
#include "trade/sale/sale_customer.h"
#include <QRandomGenerator>

// With rule 1 and a cut-off of 03:00, a sale at 02:30 belongs to the day before. With rule 0 and
// 22:00, one at 23:10 belongs to the next day. If either switch is off or the cut-off is invalid,
// the calendar date holds.
QDate businessDay(const Settings &settings, const QDateTime &now) {
    const QString written = settings.text(Setting::shift_overnight_time);
    const QTime cutOff = written.size() == 5 ? QTime::fromString(written, "HH:mm") : QTime();
    // Seconds are dropped, so 03:00:40 still counts as the cut-off minute 03:00.
    const QTime time(now.time().hour(), now.time().minute());
    if (!settings.on(Setting::shift_overnight_enabled) || !settings.on(Setting::shift_overnight) ||
        !cutOff.isValid())
        return now.date();
    if (settings.is(Setting::shift_overnight_rule, '1') && time <= cutOff) return now.date().addDays(-1);
    if (settings.is(Setting::shift_overnight_rule, '0') && time >= cutOff) return now.date().addDays(1);
    return now.date();
}

// Any value other than 0 and 2 means that the tax is included.
TaxKind defaultTaxKind(const Settings &settings) {
    if (settings.is(Setting::tax_default_kind, '0')) return TaxKind::Added;
    return settings.is(Setting::tax_default_kind, '2') ? TaxKind::Zero : TaxKind::Included;
}

bool usuallyInvoiced(const Settings &settings) {
    return !settings.is(Setting::pos_noinvoice_tax, '0') || settings.is(Setting::pos_invoice_default, '0');
}

TaxKind startingTaxKind(const Settings &settings) {
    return usuallyInvoiced(settings) ? defaultTaxKind(settings) : TaxKind::Zero;
}

void stampStart(Shop &shop, Row &header) {
    // Read once, so that day and time can't fall on different sides of midnight.
    const QDateTime now = shop.clock.now();
    const QDate day = businessDay(shop.settings, now);
    header.set("tradedate", day);
    header.set("tradetime", now.toString("HH:mm"));
    header.set("monthsec", billingMonth(day, 0, usesRepublicYears(shop.settings)));
}

QString shownNumber(Shop &shop, const Row &header) {
    try {
        return peekNumber(shop.store, shop.settings, Document::Sale, header["tradedate"].date());
    } catch (const SeriesFull &) {
        // The sale begins without a number. The checkout will refuse it until there are new ones.
        return {};
    }
}

void startSale(Shop &shop, Sale &sale) {
    const Settings &settings = shop.settings;
    Row header = shop.store.blank("outp");
    stampStart(shop, header);
    header.set("stno", settings.text(Setting::pos_default_store));
    header.set("ctmno", settings.raw(Setting::ctm_walkin_code).trimmed());
    header.set("salesno", shop.session.user);
    header.set("schno", shop.session.shift);
    header.set("taxmark", int(defaultTaxKind(settings)));
    header.set("taxrate", settings.decimal(Setting::tax_rate));
    // Always four characters: a random 42 is written as 0042.
    if (settings.on(Setting::einv_enabled))
        header.set("chkcode",
                   QString::number(QRandomGenerator::global()->bounded(10000)).rightJustified(4, '0'));
    // The next sale starts before the database is asked: whatever fails there, the last sale can't be stored
    // twice.
    sale.start(std::move(header), SaleRules::from(settings));

    shop.store.readTogether([&] {
        sale.set("tradeno", shownNumber(shop, sale.header()));
        // Reads the customer from the header that start has just put in place. Without a record,
        // no rates are taken over.
        if (const Row customer = shop.store.find("ctm", "ctmno", sale["ctmno"]))
            takeRates(settings, sale, customer);
    });
    sale.set("useno", QString::number(getusesno(shop.store)));
}

void stampPayment(Shop &shop, Sale &sale) {
    const QDateTime now = shop.clock.now();
    // Stamped again because the business day may have changed while the sale was open.
    sale.set("tradedate", businessDay(shop.settings, now));
    sale.set("tradetime", now.toString("HH:mm"));
    // Everything paid other than in cash. For a total of 1000 with 200 prepaid, 300 by card and
    // 600 handed over in cash, this is 200 + 900 - 600 = 500, and 500 is due in cash however much
    // was handed over.
    const Decimal otherwise = sale["prepay"].number() + sale.tendered() - sale.tender(Tender::Cash);
    sale.set("muamt", sale.total() - otherwise);
}
