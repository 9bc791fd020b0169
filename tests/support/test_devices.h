#pragma once
#include "core/devices.h"
#include <map>
#include <mutex>
#include <set>

/// Ports and printers that remember what they were sent, and fail when a test says so.
struct TestDevices : Devices {
    std::map<int, QByteArray> sent;        ///< to each port since it was last looked at
    std::map<int, QByteArray> answers;     ///< what a device says when it is read
    std::set<int> deadPorts;               ///< can't be opened
    std::map<int, int> opened;             ///< how often each port was opened
    std::map<QString, QByteArray> printed; ///< raw bytes to each printer
    std::set<QString> deadPrinters;
    int beeps = 0;

    TestDevices() {
        openPort = [this](int port, const LineSettings &) -> std::unique_ptr<BytePort> {
            std::lock_guard lock(mutex);
            if (deadPorts.contains(port)) throw DeviceError(QString("port %1 is dead").arg(port));
            ++opened[port];
            return std::make_unique<Port>(*this, port);
        };
        printRaw = [this](const QString &printer, const QByteArray &bytes) {
            if (deadPrinters.contains(printer)) throw DeviceError(printer + " is dead");
            printed[printer] += bytes;
        };
        beep = [this] { ++beeps; };
    }
    TestDevices(const TestDevices &) = delete;

    QByteArray takeSent(int port) {
        std::lock_guard lock(mutex);
        return std::exchange(sent[port], {});
    }

private:
    struct Port : BytePort {
        TestDevices &devices;
        int number;
        Port(TestDevices &devices, int number) : devices(devices), number(number) {}
        void write(const QByteArray &bytes) override {
            std::lock_guard lock(devices.mutex);
            devices.sent[number] += bytes;
        }
        QByteArray read(int) override { return devices.answers[number]; }
    };
    std::mutex mutex; ///< the customer display writes from a thread of its own
};
