/*
 * Brings the moments of a sale to the pole display, and some of them to the second screen as well.
 * For the pole, a step reads the format from the settings, lets displayText build the text, and
 * passes both to the private show, which turns them into bytes.
 */
#include "devices/customer_display.h"
#include "core/shop.h"

CustomerDisplay::CustomerDisplay(Shop &shop)
    : m_shop(shop)
    , m_screen(shop)
    , m_pole(shop, PoleDisplay::StaysDark) {}

void CustomerDisplay::idle() {
    const DisplayFormat f = format();
    show(f, displayText::idle(f));
    m_screen.clear();
}

void CustomerDisplay::line(const DisplayLine &line, Decimal total, bool charged) {
    const DisplayFormat f = format();
    show(f, displayText::line(f, line, total, charged));
}

void CustomerDisplay::show(const Sale &sale, const SaleNews &news, const SaleDue &due) {
    m_screen.show(sale, news, due);
    DisplayLine line;
    if (news.line >= 0) {
        const SaleLine &shown = sale.line(news.line);
        line = {shown.name(), shown.quantity(), shown.price(), shown.amount(sale.rules())};
    }
    // The local variable hides the method of the same name, hence this->.
    this->line(line, due.total, !due.charge.isZero());
}

void CustomerDisplay::due(Decimal total) {
    const DisplayFormat f = format();
    show(f, displayText::due(f, total));
}

void CustomerDisplay::paid(Decimal due, Decimal paid) {
    const DisplayFormat f = format();
    // With nothing paid, a due of 105 would otherwise show a change of -105.
    show(f, paid.isZero() ? displayText::due(f, due) : displayText::paid(f, due, paid));
    m_screen.paid(due, paid);
}

void CustomerDisplay::change(Decimal change) {
    const DisplayFormat f = format();
    show(f, displayText::change(f, change));
}

bool CustomerDisplay::hasChangeWindow() { return format().model == DisplayModel::Led; }

DisplayFormat CustomerDisplay::format() {
    // The default format has the model None, for which texts are empty and no bytes result.
    return m_pole.isDark() ? DisplayFormat() : DisplayFormat::from(m_shop.settings);
}

void CustomerDisplay::show(const DisplayFormat &format, const DisplayText &text) {
    m_pole.send(displayBytes(format.model, text), format.model == DisplayModel::Led);
}
