#include "touch/displays.h"
#include "base/big5.h"
#include "core/shop.h"
#include "store/rows.h"

namespace touch {
namespace {
using displayText::wide;

QString blanks(qsizetype count) { return QString(std::max<qsizetype>(count, 0), u' '); }

/// The number right-aligned in so many places. One that doesn't fit shows stars: a cut one would be wrong.
QString inPlaces(const QString &number, int places) {
    return number.size() > places ? QString(places, u'*') : number.rightJustified(places);
}

QString spread(const QString &caption, const QString &number, int width) {
    return caption + blanks(width - big5::width(caption) - number.size()) + number;
}

QString letterRows(const PoleLayout &layout, const QString &amount, const QString &total) {
    const int n = layout.width;
    const QString upper = spread("PRICE:", amount.trimmed(), n);
    const QString lower = spread("TOTAL:", total, layout.rows == '1' ? n / 2 : n);
    const QString gap = blanks(layout.rows == '2' ? 2 * n : 0);
    return layout.runsOn ? upper + gap + lower : upper + lower + gap;
}

QString namedRows(const PoleLayout &layout, const QString &name, const QString &quantity,
                  const QString &amount, const QString &total) {
    const int n = layout.width;
    if (layout.rows == '0') {
        const QString upper = big5::padded(name, std::max(n - 14, 0)) + 'X' + quantity + ' ' + amount;
        return big5::padded(upper.trimmed(), n) + big5::padded(spread("小計:", total, n), n);
    }
    const int room = layout.rows == '2' ? 2 * n : n;
    const QString detail = wide(QString('X' + quantity + blanks(n / 2 - 13) + amount));
    const QString sum = inPlaces(total, 7).trimmed();
    const QString upper =
        layout.runsOn ? big5::fit(wide(name), room) : big5::padded(big5::fit(wide(name), n), room);
    return big5::padded(QString(upper + detail), room + n) +
           big5::padded(QString("小計：" + wide(QString(blanks(n / 2 - 3 - sum.size()) + sum))), n);
}

PoleLayout::LedNumber ledNumber(const Settings &settings, Setting content) {
    return settings.is(content, '0') ? PoleLayout::Price : PoleLayout::Total;
}
}

PoleLayout PoleLayout::usual(bool withName) {
    if (withName) return {.rows = '1', .width = 30, .runsOn = true};
    return {.rows = '0', .width = 20, .letters = true};
}

PoleLayout PoleLayout::ofModel(const Settings &settings, Setting on, Setting model, Setting ledContent) {
    if (!settings.on(on)) return {};
    if (settings.is(model, '0') || settings.is(model, '1')) return usual(settings.is(model, '0'));
    if (settings.is(model, '2')) return {.led = ledNumber(settings, ledContent)};
    return {};
}

PoleLayout PoleLayout::ofWidth(const Settings &settings, Setting mode, Setting rows, Setting width) {
    if (settings.is(mode, '2')) return {.led = ledNumber(settings, Setting::disp_disp8_content)};
    for (const char each : {'0', '1', '2'})
        if (settings.is(rows, each))
            return {.rows = each,
                    .width = settings.number(width) > 0 ? settings.number(width) : 30,
                    .letters = !settings.is(mode, '0')};
    return {};
}

QByteArray poleBytes(const PoleLayout &layout, const SaleRules &rules, const DisplayLine &line,
                     Decimal total) {
    const QString amount = inPlaces(line.amount.text(rules.amountDecimals), 7);
    const QString sum = total.text(rules.amountDecimals);
    switch (layout.led) {
    case PoleLayout::NoLed: break;
    case PoleLayout::Total: return displayBytes(DisplayModel::Led, {sum, '2'});
    case PoleLayout::Price:
        return displayBytes(DisplayModel::Led, {line.price.text(rules.priceDecimals), '1'});
    case PoleLayout::Amount: return displayBytes(DisplayModel::Led, {amount.trimmed(), '1'});
    }
    if (!layout.rows) return {};
    const QString quantity = inPlaces(line.quantity.text(rules.quantityDecimals), 5);
    return displayBytes(DisplayModel::Text,
                        {layout.letters ? letterRows(layout, amount, sum)
                                        : namedRows(layout, line.name, quantity, amount, sum)});
}

Displays::Displays(Shop &shop) : m_shop(shop), m_pole(shop, PoleDisplay::TriesAgain) {}

void Displays::show(const Sale &sale, const PoleLayout &layout) {
    DisplayLine shown;
    if (sale.current() >= 0) {
        const SaleLine &line = sale.line(sale.current());
        shown = {line.name(), line.quantity(), line.price(), line.amount(sale.rules())};
    }
    m_pole.send(poleBytes(layout, sale.rules(), shown, sale.total()), layout.led != PoleLayout::NoLed);
}

void Displays::show(const Sale &sale, const ScreenFeed &feed, Decimal count) {
    if (!feed.head) return;
    Row head = SecondScreen::headOf(sale, sale.current());
    head.set("itemcount", feed.countsLines ? qint64(sale.lineCount()) : count.rounded(0).whole());
    if (feed.withRemark && sale.current() >= 0)
        head.set("scr_line1", head["scr_line1"].text() + sale.line(sale.current()).remark().trimmed());
    if (feed.member) head = joined(head, memberOf(sale));
    std::optional<Rows> lines;
    if (feed.lines) {
        lines.emplace();
        for (const SaleLine &line : sale.lines()) {
            lines->push_back(line.row());
            lines->back().set("goodname2", line.goods.name.trimmed());
        }
    }
    screen(feed.member).show(head, lines);
}

void Displays::clear() {
    if (m_screen) m_screen->clear();
}

SecondScreen &Displays::screen(bool withMember) {
    using namespace schema;
    if (withMember && !std::exchange(m_withMember, true))
        m_screen.emplace(m_shop, true,
                         SecondScreen::Fields{C("ctmno", 10), C("vipno", 20), C("mobtel", 20),
                                              C("ctmname", 50), C("attention", 30), C("photopath", 100),
                                              D("enddate"), N("prepay", 14, 4)},
                         SecondScreen::Fields{N("tunitqty", 13, 3)});
    if (!m_screen) m_screen.emplace(m_shop, true);
    return *m_screen;
}

Row Displays::memberOf(const Sale &sale) const {
    Row member =
        blankRow({"ctmno", "vipno", "mobtel", "ctmname", "attention", "photopath", "enddate", "prepay"});
    member.set("ctmno", sale.customer());
    if (const Row customer = m_shop.store.find("ctm", "ctmno", sale.customer())) {
        member.take(customer);
        member.set("photopath", customer["photo01"]);
        member.set("prepay", customer["prepay"].number().rounded(sale.rules().amountDecimals));
    }
    return member;
}
}
