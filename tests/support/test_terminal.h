#pragma once
#include "devices/serial_port.h"
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

/// A pair of connected terminals stands in for the cable to a device; the test is the device.
class TestTerminal {
public:
    TestTerminal() {
        if (m_device < 0 || grantpt(m_device) || unlockpt(m_device)) throw std::runtime_error("no terminal");
        m_name = QString::fromLocal8Bit(ptsname(m_device));
        m_line = ::open(ptsname(m_device), O_RDWR | O_NOCTTY); // keeps what was sent when a port closes
    }
    ~TestTerminal() {
        close(m_line);
        close(m_device);
    }
    TestTerminal(const TestTerminal &) = delete;

    std::unique_ptr<BytePort> open(const LineSettings &line = {}) const {
        return openSerialPort(m_name, line);
    }
    /// Every port of the shop leads here.
    void connect(Devices &devices) const {
        devices.openPort = [this](int, const LineSettings &line) { return open(line); };
    }

    void send(const QByteArray &bytes) const {
        if (write(m_device, bytes.data(), size_t(bytes.size())) != bytes.size())
            throw std::runtime_error("the terminal is full");
    }
    /// Waits for so many bytes, and gives all that has come.
    QByteArray received(qsizetype expected) const {
        QByteArray bytes;
        pollfd device{m_device, POLLIN, 0};
        char some[512];
        while (poll(&device, 1, bytes.size() < expected ? 10000 : 0) > 0) {
            const auto count = read(m_device, some, sizeof some);
            if (count <= 0) break;
            bytes.append(some, count);
        }
        return bytes;
    }

private:
    int m_device = posix_openpt(O_RDWR | O_NOCTTY), m_line = -1;
    QString m_name;
};
