#include "devices/real_devices.h"
#include "devices/printers.h"
#include "devices/serial_port.h"
#include <QApplication>
#include <QPrinter>

Devices realDevices() {
    Devices devices;
    devices.openPort = [](int port, const LineSettings &line) {
        return openSerialPort(serialPortName(port), line);
    };
    devices.printRaw = printRaw;
    devices.openPrinter = openPrinter;
    devices.beep = [] { QApplication::beep(); };
    return devices;
}
