/*
 * Queues each message for a single worker thread, which opens, writes and closes the port, and
 * brings a failure back through an atomic flag that the calling side copies into the shop's state.
 */
#include "devices/pole_display.h"
#include "core/devices.h"
#include "core/shop.h"

PoleDisplay::PoleDisplay(Shop &shop, AfterFailure afterFailure) : m_shop(shop), m_afterFailure(afterFailure) {
    m_thread.setMaxThreadCount(1);
    m_thread.setExpiryTimeout(-1);
}

PoleDisplay::~PoleDisplay() {
    // Closing is queued too, so it comes after any waiting bytes and on the thread that owns the
    // port.
    m_thread.start([this] { m_port.reset(); });
    m_thread.waitForDone();
    noteFailure();
}

void PoleDisplay::noteFailure() {
    if (m_failed) m_shop.devices.displayFailed = true;
}

bool PoleDisplay::isDark() {
    noteFailure();
    return m_shop.devices.displayFailed;
}

void PoleDisplay::send(const QByteArray &bytes, bool staysOpen) {
    if (bytes.isEmpty()) return;
    const int number = std::max(m_shop.settings.number(Setting::disp_port), 1);
    m_thread.start([this, bytes, number, staysOpen] {
        if (m_failed) return;
        try {
            if (!m_port) m_port = m_shop.devices.openPort(number, {});
            m_port->write(bytes);
            if (!staysOpen) m_port.reset();
        } catch (const DeviceError &) {
            m_port.reset();
            // With TriesAgain the flag stays false, and the next message opens the port anew.
            m_failed = m_afterFailure == StaysDark;
        }
    });
}
