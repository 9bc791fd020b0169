/*
 * Answers the questions of the touch classes with small modal dialogs or plain yes-or-no messages.
 * The dialogs share one pattern: add the panel for the choice, let confirmed show a running
 * summary and the two buttons, then read the choice while the dialog still exists. Cancelling
 * gives an empty optional or false. Quantities are changed directly in the sale, loans are written
 * to the goods records, and a split table is only returned as rows.
 */
#include "touch/example/plain_host.h"
#include "core/devices.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/theme.h"
#include "touch/compact_order.h"
#include "touch/menus.h"
#include "touch/order.h"
#include "trade/sale/line_changes.h"
#include <QLabel>

using namespace touch;

namespace {
/// Shows what `summary` gives below the buttons. True for 確定.
bool confirmed(Dialog &dialog, const std::vector<std::function<void()> *> &changes = {},
               const std::function<QString()> &summary = {}) {
    QLabel *label = dialog.add(theme::label({}, "section"));
    // Each panel reports through its hook, which gets its own copy of `summary`. Without hooks
    // `summary` is never called and may be left out, as tickRows does.
    for (auto *changed : changes) *changed = [=] { label->setText(summary()); };
    dialog.setMinimumWidth(theme::px(640));
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] { dialog.accept(); });
    return dialog.ask();
}

// Gives "加蛋 $10" for one flavour at 10, and nothing when no name is chosen, so that no lone price
// appears.
QString told(const Chosen &chosen) {
    return chosen.names.isEmpty() ? QString() : chosen.names + " $" + chosen.price.text();
}

/// Lets the user tick rows, which get 1 in the field `mark`. False when that is cancelled.
bool tickRows(const Desk &desk, const QString &name, const QString &title, Rows &rows, const char *caption,
              const char *price, const char *mark) {
    Dialog dialog(desk, name, title);
    auto *buttons = dialog.add(new PagedRow(desk.shop, "item", {4, 2}));
    // Ticks go into a copy, which replaces `rows` only after 確定. The list itself gets rows that
    // hold just an index, so that face and press both look up the present state in the copy.
    Rows ticked = rows, places;
    for (int at = 0; at < int(rows.size()); ++at) places.push_back({{"at", at}});
    const auto at = [&](const Row &place) -> Row & { return ticked[size_t(place["at"].integer())]; };
    const auto face = [&](const Row &place) {
        const Row &row = at(place);
        return PagedRow::Face{
            .name = row[caption].text(), .price = row[price].text(), .ticked = row[mark].on()};
    };
    buttons->showList({listingOf(places), face, [&](const Row &place) {
                           at(place).set(mark, !at(place)[mark].on());
                           // The faces are computed from the copy, so a new tick shows only after
                           // a repaint.
                           buttons->repaintFaces();
                       }});
    if (!confirmed(dialog)) return false;
    rows = ticked;
    return true;
}
}

void PlainHost::changeCurrentLine() {
    if (sale.current() < 0) return;
    const int at = sale.current();
    // A copy, because the parts below are scaled from the quantities before the change. `line`
    // refers to it and keeps the old quantity after raiseLine.
    const std::vector<SaleLine> before = sale.lines();
    const SaleLine &line = before[size_t(at)];
    const Decimal quantity = askQuantity(desk, line.quantity(), 0);
    // Zero or less leaves the line as it is; it does not remove it.
    if (quantity <= 0) return;
    sale.change([&] {
        raiseLine(sale, at, quantity - line.quantity());
        // Without a group number no other line follows. The test for zero also protects the
        // division below.
        if (line["bpkno"].isBlank() || line.quantity().isZero() || line.isAttached() || isDiscount(line))
            return;
        // The items of a set meal and the discount of a pairing go along.
        for (int other = 0; other < sale.lineCount(); ++other) {
            const SaleLine &part = before[size_t(other)];
            if (other == at || part["bpkno"] != line["bpkno"] || !part["prodno"].isBlank()) continue;
            // Keeps the proportion to the main line: when a set goes from 2 to 3, a part with 4
            // becomes 4 x 3 / 2 = 6, rounded to the decimals for quantities.
            const Decimal all =
                Decimal::ratio(part.quantity(), quantity, line.quantity(), sale.rules().quantityDecimals);
            sale.edit(other, [&](SaleLine &changed) { changed.setQuantity(all); });
        }
        sale.select(at);
    });
}

// An empty optional means cancelled. 確定 with nothing ticked still returns a value, so callers can
// tell the two apart.
std::optional<SizeAndFlavours> PlainHost::chooseSizeAndFlavours(const MenuGoods &goods, bool flavoursOfKind) {
    Dialog dialog(desk, "tsbomadd1", goods.name);
    auto *sizes = dialog.add(new OptionRows(*this, goods, Choices::Size, {5}));
    auto *flavours = dialog.add(new OptionRows(*this, goods, Choices::Flavour, {5, 2}, flavoursOfKind));
    const auto summary = [&] { return told(sizes->chosen()) + "  " + told(flavours->chosen()); };
    if (!confirmed(dialog, {&sizes->changed, &flavours->changed}, summary)) return {};
    return SizeAndFlavours{sizes->chosen(), flavours->chosen()};
}

std::optional<Chosen> PlainHost::chooseSetItems(const MenuGoods &goods) {
    Dialog dialog(desk, "tsbomadd2", goods.name);
    auto *items = dialog.add(new OptionRows(*this, goods, Choices::SetItem, {5, 2}));
    if (!confirmed(dialog, {&items->changed}, [&] { return told(items->chosen()); })) return {};
    return items->chosen();
}

// The question starts from at least 1, and the answer is cut to a whole number.
int PlainHost::askSetItemQuantity(int present) {
    return int(askQuantity(desk, std::max(present, 1)).whole());
}

std::optional<Chosen> PlainHost::chooseFlavours(const Row &item) {
    Dialog dialog(desk, "flavorform", item["goodname"].text());
    auto *panel = dialog.add(new TastePanel(*this, local().rows("taste", {}, "tasteno")));
    if (!confirmed(dialog, {&panel->changed}, [&] { return told(panel->chosen()); })) return {};
    return panel->chosen();
}

bool PlainHost::chooseAddOn(AddOn &addOn) {
    // Set before the question and therefore also after a no, so only the result tells whether the
    // offer was taken.
    addOn.quantity = addOn.most;
    return shop.messages.ask("Y是否加購 " + addOn.name + " X" + addOn.most.text() + '?');
}

void PlainHost::chooseCompanions(const QString &boughtName, Rows &companions) {
    // The result can be ignored, as a cancelled dialog leaves the companions as they came.
    tickRows(desk, "gettsmenui2", boughtName + " 加購", companions, "goodname2", "promprice", "chkmark");
}

QString PlainHost::choosePairing(const Rows &pairings) {
    // Asks in the order of the rows and stops at the first yes. An empty text means that none was
    // wanted.
    for (const Row &pairing : pairings) {
        const QString name =
            local().findOrBlank("goods", {{"goodno", pairing["goodno2"]}})["goodname"].text();
        if (shop.messages.ask("Y是否搭配 " + name + '?')) return pairing["promono"].text();
    }
    return {};
}

bool PlainHost::chooseProcess(Process &process, bool) {
    // Every step costs 30 here, set before the dialog shows the prices. Two ticked steps add 60 to
    // the price of the process.
    for (Row &step : process.steps) step.set("saleprice", 30);
    if (!tickRows(desk, "prbom1", "加工項目", process.steps, "mkname", "saleprice", "chomk")) return false;
    process.quantity = 1;
    for (const Row &step : process.steps)
        if (step["chomk"].on()) process.price += step["saleprice"].number();
    return true;
}

/// Where there is a server, the loan is written into its goods record, too.
void PlainHost::recordLoan(const QString &goods, const Keys &loan) {
    // The local record comes first, and each place has its own write, so a failure at the server
    // leaves the local change standing.
    for (const bool onServer : {false, true}) {
        if (onServer && !shop.devices.server) continue;
        const Source records(shop, options.set, onServer);
        records.write([&] { records.update("goods", {{"goodno", goods}}, loan); });
    }
}

bool PlainHost::lend(const QString &goods, const QString &) {
    if (!shop.messages.ask("Y借給王小明一週?")) return false;
    // Lends for seven days from the shop's clock. takeBack has to blank the same three fields, or
    // the goods would still look lent.
    recordLoan(goods, {{"ctmno", "C1"}, {"btradeno", "L1"}, {"bedate", shop.clock.today().addDays(7)}});
    return true;
}

bool PlainHost::takeBack(const QString &goods, const QString &, const QString &) {
    if (!shop.messages.ask("Y確定歸還?")) return false;
    recordLoan(goods, {{"ctmno", ""}, {"btradeno", ""}, {"bedate", QDate()}});
    return true;
}

std::optional<Rows> PlainHost::splitTable(const Row &table) {
    if (!shop.messages.ask("Y拆成左右兩桌?")) return {};
    Row left = table;
    left.set("tbwidth", table["tbwidth"].number() / 2);
    // Copied after the width is halved, so both halves are equal. A6 at 10 with width 460 becomes
    // A6 at 10 and A6B at 240, each 230 wide.
    Row right = left;
    right.set("tableno", table["tableno"].text() + "B");
    right.set("tbleft", left["tbleft"].number() + left["tbwidth"].number());
    return Rows{left, right};
}
