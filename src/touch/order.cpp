/*
 * Holds the steps shared by buttons that sell: making a line, putting it into the sale, changing
 * it and ending the touch. makeLine builds a line outside the sale, addLine stores it and gives
 * its key, and editLine and lineOf find it again by that key. changeSale wraps such steps into one
 * change that a Withdrawal takes back. Afterwards tallyOf adds up the lines and closeTouch passes
 * the result on.
 */
#include "touch/order.h"
#include "base/big5.h"
#include "devices/weighing.h"
#include "trade/goods/stock.h"

namespace touch {
namespace {
// What one line adds to the count. Quantities leaves the switch and takes the last return, so
// discounts and attached lines count there too. Points multiplies: quantity 3 with pointqty 2 adds
// 6.
Decimal countOf(const SaleLine &line, Closing::Count count, int decimals) {
    const bool isCharge = isDiscount(line) || line["goodname2"].text() == "服務費";
    switch (count) {
    case Closing::Quantities: break;
    case Closing::WithoutAttached: return line.isAttached() ? 0 : line.quantity();
    case Closing::Dishes: return isCharge || line.isAttached() ? 0 : line.quantity().rounded(decimals);
    case Closing::WholeDishes:
        if (isCharge || line.kindText() == cancelled || line["goodname2"].text().startsWith(u'-')) return 0;
        return line.quantity().rounded(0);
    case Closing::Points: return Decimal::ratio(line.quantity(), line["pointqty"].number(), 1, decimals);
    case Closing::TimeUnits: return Decimal::ratio(line.quantity(), line["tunitqty"].number(), 1, decimals);
    }
    return line.quantity();
}
}

bool isDiscount(const SaleLine &line) { return line.kindText().startsWith(kind::discount); }

bool isUsed(const SaleLine &line) { return line["gnote15"].text().trimmed() == used; }

Decimal percentOf(const Sale &sale, Decimal price, Decimal percent) {
    return Decimal::ratio(price, percent, 100, sale.rules().priceDecimals);
}

SaleLine makeLine(const Sale &sale, const QString &code, const Row &goods, Decimal quantity, Decimal price) {
    SaleLine line = sale.newLine(code, LineGoods(goods));
    if (goods) line.set("goodno2", goods["pgoodno"]);
    line.setQuantity(quantity);
    setBasePrice(line, price);
    return line;
}

void takeFromStock(SaleLine &line, const Row &goods) {
    if (!goods) return;
    line.set("goodno2", goods["pgoodno"]);
    line.goods.stockUnits = stockUnitsIn(goods["pqty"]);
    // Set to its own value once more because stockUnits has just changed, so it has to stay behind
    // that line.
    line.setQuantity(line.quantity());
}

void nameLine(SaleLine &line, const QString &name) {
    line.goods.name = big5::fit(name.trimmed(), 100);
    line.set("goodname2", line.goods.name);
}

void setBasePrice(SaleLine &line, Decimal price) {
    line.set("saleprice2", price);
    // The surcharges must already be on the line. A base of 100 with oaddpri 10 and paddpri 5
    // charges 115, and a later call replaces the base without adding them twice.
    line.setPrice(price + line["oaddpri"].number() + line["paddpri"].number());
}

int takeGroup(Sale &sale) {
    const int group = int(sale["bmaxno"].integer()) + 1;
    sale.set("bmaxno", group);
    return group;
}

int addLine(Sale &sale, SaleLine line) {
    Decimal highest;
    for (const SaleLine &other : sale.lines()) highest = std::max(highest, other["line_no"].number());
    const int at = sale.append(std::move(line));
    sale.edit(at, [&](SaleLine &added) { added.set("line_no", highest + 1); });
    return sale.line(at).key();
}

void editLine(Sale &sale, int key, const std::function<void(SaleLine &)> &change) {
    sale.edit(sale.lineWithKey(key), change);
}

const SaleLine &lineOf(const Sale &sale, int key) { return sale.line(sale.lineWithKey(key)); }

bool changeSale(Host &host, const std::function<void()> &steps) {
    Sale &sale = host.sale;
    Row reached;
    try {
        sale.change([&] {
            try {
                steps();
            } catch (const Withdrawal &) {
                // The counters are copied here, before the exception leaves sale.change and the
                // header is put back.
                reached = sale.header();
                throw;
            }
        });
        return true;
    } catch (const Withdrawal &withdrawal) {
        // Written again outside the undone change, so a key or group that was handed out isn't
        // given to another line.
        for (const char *counter : {"imaxno", "bmaxno"}) sale.set(counter, reached[counter]);
        host.shop.messages.msgbox(withdrawal.text);
        return false;
    }
}

bool usesScale(const Host &host) {
    return host.is(Setting::scale_enabled) && host.shop.settings.is(Setting::scale_port_closed, '0');
}

std::optional<Weight> weighGoods(const Host &host, Decimal tare, Setting port, Setting tries) {
    return netWeight(host.shop.settings.number(tries), tare, [&] { return weigh(host.desk, port); });
}

Tally tallyOf(const Host &host, const Closing &closing) {
    const Sale &sale = host.sale;
    const SaleRules &rules = sale.rules();
    const int foreignDecimals = host.options.foreignAmountDecimals;
    Tally tally{};
    if (sale.current() >= 0) {
        tally.name = sale.line(sale.current()).name();
        tally.quantity = sale.line(sale.current()).quantity();
    }
    for (const SaleLine &line : sale.lines()) {
        tally.count += countOf(line, closing.count, rules.quantityDecimals);
        if (isDiscount(line)) tally.discounts += line.amount(rules);
        if (closing.foreign)
            tally.foreignAmount +=
                Decimal::ratio(line.quantity(), line["oprice"].number(), 1, foreignDecimals);
    }
    tally.count = tally.count.rounded(rules.quantityDecimals);
    // A count of 90 gives 1.5 in brackets. A foreign amount, when asked for, replaces this note.
    if (closing.count == Closing::TimeUnits)
        tally.note = '(' + Decimal::ratio(tally.count, 1, 60, 2).text(2) + ')';
    if (closing.foreign)
        tally.note = (sale["curtype"].isBlank() ? QString("NTD") : sale["curtype"].text()) + "$ " +
                     tally.foreignAmount.grouped(foreignDecimals);
    return tally;
}

void closeTouch(Host &host, const Closing &closing, const Tally &tally) {
    host.showTally(tally);
    host.displays.show(host.sale, closing.pole);
    host.displays.show(host.sale, closing.screen, tally.count);
    // Comes last, because the editor may change the line that was just shown. It needs a current
    // line.
    if (closing.opensChange && host.sale.current() >= 0) host.changeCurrentLine();
}
}
