#include "devices/customer_display.h"
#include "core/devices.h"
#include "core/shop.h"

CustomerDisplay::CustomerDisplay(Shop &shop) : m_shop(shop), m_screen(shop) {
    m_thread.setMaxThreadCount(1);
    m_thread.setExpiryTimeout(-1);
}

CustomerDisplay::~CustomerDisplay() {
    m_thread.start([this] { m_port.reset(); });
    m_thread.waitForDone();
    noteFailure();
}

void CustomerDisplay::idle() {
    const DisplayFormat f = format();
    show(f, displayText::idle(f));
    m_screen.clear();
}

void CustomerDisplay::line(const DisplayLine &line, Decimal total) {
    const DisplayFormat f = format();
    show(f, displayText::line(f, line, total));
}

void CustomerDisplay::show(const Sale &sale, const SaleNews &news) {
    m_screen.show(sale, news);
    if (news.line < 0) return line({}, sale.total());
    const SaleLine &shown = sale.line(news.line);
    line({shown.name(), shown.quantity(), shown.price(), shown.amount(sale.rules())}, sale.total());
}

void CustomerDisplay::due(Decimal total) {
    const DisplayFormat f = format();
    show(f, displayText::due(f, total));
}

void CustomerDisplay::paid(Decimal due, Decimal paid) {
    const DisplayFormat f = format();
    show(f, paid.isZero() ? displayText::due(f, due) : displayText::paid(f, due, paid));
    m_screen.paid(due, paid);
}

void CustomerDisplay::change(Decimal change) {
    const DisplayFormat f = format();
    show(f, displayText::change(f, change));
}

bool CustomerDisplay::hasChangeWindow() { return format().model == DisplayModel::Led; }

void CustomerDisplay::noteFailure() {
    if (m_failed) m_shop.devices.displayFailed = true;
}

DisplayFormat CustomerDisplay::format() {
    noteFailure();
    if (m_shop.devices.displayFailed) return {};
    return DisplayFormat::from(m_shop.settings);
}

void CustomerDisplay::show(const DisplayFormat &format, const DisplayText &text) {
    const QByteArray bytes = displayBytes(format.model, text);
    if (bytes.isEmpty()) return;
    const int number = std::max(m_shop.settings.number(Setting::disp_port), 1);
    const bool staysOpen = format.model == DisplayModel::Led;
    m_thread.start([this, bytes, number, staysOpen] {
        if (m_failed) return;
        try {
            if (!m_port) m_port = m_shop.devices.openPort(number, {});
            m_port->write(bytes);
            if (!staysOpen) m_port.reset();
        } catch (const DeviceError &) {
            m_port.reset();
            m_failed = true;
        }
    });
}
