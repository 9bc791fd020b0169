/*
 * Plays a customer's visit on the public `sale`: start(), then scans, then perhaps pay(), and
 * finish(), which settles the rest in cash and saves. The choices come from the caller's random
 * generator, so the same seed and the same order of calls on the same shop repeat the same sales.
 */
#include "trade/sample/till.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/line_changes.h"
#include "trade/sale/new_sale.h"
#include "trade/sale/sale_customer.h"
#include "trade/sample/stock.h"
#include "trade/stored_sale/save.h"

namespace sample {
namespace {
int addLine(Shop &shop, Sale &sale, const QString &code) {
    const EntryQuestions sameUnit{.chooseUnit = [](const QString &goods) { return goods; }, .weigh = {}};
    const EntryResult entry = addGoods(shop, sale, code, EntryRules::typed(), sameUnit);
    if (entry.line < 0) throw Refusal(entry.problems.value(0));
    return entry.line;
}
}

Till::Till(Shop &shop, const Rows &goods, QRandomGenerator &random)
    : sale(shop.store.blank("outp"), shop.store.blank("opitem"), {})
    , m_shop(shop)
    , m_random(random) {
    // One entry for every ten in stock, from 1 to 8: a quantity of 5 gives 1 entry, 35 gives 3 and
    // 200 gives 8.
    for (const Row &each : goods)
        if (!each["zmark"].on())
            m_offer.insert(m_offer.end(),
                           size_t(std::clamp(each["quantity"].number().whole() / 10, 1LL, 8LL)), each);
}

QString Till::digits(int count) {
    QString text;
    while (text.size() < count) text += QString::number(m_random.bounded(10));
    return text;
}

void Till::start(const QString &customer) {
    startSale(m_shop, sale);
    sale.set("chkcode", digits(4));
    if (!customer.isEmpty()) setCustomer(m_shop, sale, findCustomer(m_shop.store, customer));
}

// onShelf() knows nothing of the open sale, so a second line of the same goods could sell the same
// pieces twice; such a scan is skipped.
void Till::scan(const QString &code, Decimal quantity) {
    quantity = std::min(quantity, Decimal(onShelf(m_shop, code).whole()));
    const auto same = [&](const SaleLine &line) { return line.code() == code; };
    if (quantity <= 0 || std::ranges::any_of(sale.lines(), same)) return;
    const int at = addLine(m_shop, sale, code);
    if (quantity != 1) changeLine(sale, at, quantity, sale.line(at).price(), {});
}

void Till::scanUnit(const QString &serial) { addLine(m_shop, sale, serial); }

void Till::scanAny(int lines) {
    // A skipped scan uses up a try too. Something on offer must be on the shelf, or the wait for a
    // first line never ends.
    for (; lines > 0 || sale.lineCount() == 0; --lines) {
        const Row &goods = m_offer[size_t(m_random.bounded(int(m_offer.size())))];
        const int most = goods["listprice"].number() < 60 ? 4 : 1;
        // Weighed goods go in quarters, from 4/4 = 1 to 12/4 = 3.
        const Decimal quantity = goods["weightmk"].on() ? Decimal(m_random.bounded(4, 13)) / 4
                                                        : Decimal(1 + m_random.bounded(most));
        scan(goods["goodno"].text(), quantity);
    }
}

void Till::pay(Tender tender, Decimal atMost) {
    sale.setTender(tender, std::min(atMost, due()));
    if (tender != Tender::Card) return;
    sale.set("crdno", digits(4));
    sale.set("cardtype", m_random.bounded(1, 4));
}

QString Till::finish(Invoice invoice) {
    if (sale.lineCount() == 0) return {};
    const qint64 roundings[] = {1, 10, 100, 100, 500}, coin = roundings[m_random.bounded(5)];
    // The customer hands over round money: 130 due becomes 200 with a coin of 100, or 500 with one
    // of 500.
    sale.setTender(Tender::Cash, (due().whole() + coin - 1) / coin * coin);
    // With the cash entered, due() is negative: 130 - 200 = -70, so the change is 70.
    sale.set("retcash", -due());
    if (invoice == Paper) sale.set("prtmark", 1);
    if (invoice == Carrier) sale.set("carryid", "/DEMO" + digits(3));
    if (invoice == Donated) {
        sale.set("donamark", 1);
        sale.set("loveid", m_random.bounded(2) ? "919" : "25885");
    }
    stampPayment(m_shop, sale);
    return saveSale(m_shop, sale, invoice != None).header["tradeno"].text();
}
}
