/*
 * Fills a Devices object with functions that reach the ports, printers, servers and windows of
 * this machine. The port function and the ports it opens share one table of busy numbers, so
 * whoever wants a port in use waits for its holder to let go. Printer names pass through placed()
 * first, which ties relative folders to the shop's folder.
 */
#include "devices/real_devices.h"
#include "devices/mail_program.h"
#include "devices/maker_library.h"
#include "devices/network.h"
#include "devices/odbc.h"
#include "devices/printers.h"
#include "devices/serial_port.h"
#include <QApplication>
#include <QKeyEvent>
#include <QPrinter>
#include <QTimer>
#include <condition_variable>
#include <mutex>
#include <set>

namespace {
/// Display, drawer and printer may hang on one port: each waits for the others to finish.
class PortsInUse {
public:
    void take(int port) {
        std::unique_lock lock(m_mutex);
        // The wait gives up the mutex while it sleeps, so release() can get in. After half a
        // second with the port still busy it throws.
        if (!m_changed.wait_for(lock, std::chrono::milliseconds(500),
                                [&] { return !m_ports.contains(port); }))
            throw DeviceError(QStringLiteral("連接埠 %1 正由另一項設備使用").arg(port));
        m_ports.insert(port);
    }
    void release(int port) {
        std::lock_guard lock(m_mutex);
        m_ports.erase(port);
        // Waiters may want different ports, so all are woken and each checks its own number.
        m_changed.notify_all();
    }

private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::set<int> m_ports;
};

class SharedPort : public BytePort {
public:
    SharedPort(std::shared_ptr<PortsInUse> ports, int number, const LineSettings &line)
        : m_ports(std::move(ports))
        , m_number(number) {
        m_ports->take(number);
        try {
            m_port = openSerialPort(serialPortName(number), line);
        } catch (...) {
            // The destructor doesn't run for an object whose constructor threw, so the number is
            // given back here; otherwise the port would stay busy.
            m_ports->release(number);
            throw;
        }
    }
    ~SharedPort() override {
        // The port is closed before its number is free, or the next holder could try to open it
        // too early.
        m_port.reset();
        m_ports->release(m_number);
    }
    void write(const QByteArray &bytes) override { m_port->write(bytes); }
    QByteArray read(int milliseconds) override { return m_port->read(milliseconds); }

private:
    // Shared, so the table lives on while a port is open, even if the Devices object is gone.
    std::shared_ptr<PortsInUse> m_ports;
    int m_number;
    std::unique_ptr<BytePort> m_port;
};

/// Keeps the windows painted for a moment, lets no key or touch reach them, and looks out for Tab.
class TabWatch : public QObject {
public:
    bool pressed() {
        qApp->installEventFilter(this);
        // A nested event loop runs for 20 ms, in which paint events and timers go on as usual.
        QEventLoop moment;
        QTimer::singleShot(20, &moment, &QEventLoop::quit);
        moment.exec();
        return m_pressed;
    }

private:
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_Tab)
            m_pressed = true;
        // Returning true swallows the event, the Tab itself included.
        return event->isInputEvent() || event->type() == QEvent::Shortcut || event->type() == QEvent::Close;
    }
    bool m_pressed = false;
};

/// Makes the folder of a "file:" printer absolute. Settings keep it relative, because each till may see the
/// shop's folder under another path.
QString placed(const QDir &shop, const QString &printer) {
    // With the shop in /shop, "file:invoices" becomes "file:/shop/invoices". An absolute folder
    // and the name of a queue stay as they are.
    return printer.startsWith("file:") ? "file:" + shop.absoluteFilePath(printer.mid(5)) : printer;
}
}

Devices realDevices(const QDir &shop) {
    Devices devices;
    devices.openPort = [ports = std::make_shared<PortsInUse>()](int port, const LineSettings &line) {
        return std::make_unique<SharedPort>(ports, port, line);
    };
    devices.printRaw = [shop](const QString &printer, const QByteArray &bytes) {
        printRaw(placed(shop, printer), bytes);
    };
    devices.openPrinter = [shop](const QString &printer, const QString &title) {
        return openPrinter(placed(shop, printer), title);
    };
    devices.openLibrary = [](const QString &name) {
        return loadMakerLibrary(name, QCoreApplication::applicationDirPath());
    };
    devices.beep = [] { QApplication::beep(); };
    devices.httpGet = httpGet;
    devices.openMail = openMailLine;
    devices.composeMail = openMailProgram;
    devices.openServer = [](const ServerLogin &login) { return openOdbc(sqlServerDriver(), login); };
    devices.browseServers = browseOdbc;
    // A new watch for each call forgets earlier presses, and its end removes the event filter.
    devices.tabPressed = [] { return TabWatch().pressed(); };
    return devices;
}
