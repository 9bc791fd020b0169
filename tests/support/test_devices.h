#pragma once
#include "core/devices.h"
#include "support/test_server.h"
#include <QStringList>
#include <algorithm>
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
    std::set<QString> libraries; ///< that are installed
    QStringList calls;           ///< of their functions: "P20Prn(1, 0, 1, text)"
    /// What a function of a library gives; 0 without it.
    std::function<int(const QString &function, const std::vector<MakerLibrary::Argument> &)> answerOfLibrary;
    int beeps = 0;
    QByteArrayList requests;    ///< addresses asked for by HTTP
    QByteArray httpAnswer;      ///< to each of them
    std::vector<Mail> mails;    ///< taken by the mail server
    std::vector<Mail> composed; ///< handed to the mail program
    QStringList unreachable;    ///< a request, a mail server or a recipient that holds one of these fails
    TestServer headOffice;
    int tabAfter = 100; ///< failed attempts, after which the user presses Tab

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
        openLibrary = [this](const QString &name) -> std::unique_ptr<MakerLibrary> {
            if (!libraries.contains(name)) throw DeviceError(name + " is not installed");
            return std::make_unique<Library>(*this);
        };
        beep = [this] { ++beeps; };
        httpGet = [this](const QByteArray &url, const Waiting &) {
            if (isUnreachable(url)) throw DeviceError("no answer");
            requests << url;
            return httpAnswer;
        };
        openMail = [this](const MailServer &server) { return std::make_unique<Line>(*this, server); };
        composeMail = [this](const Mail &mail) { composed.push_back(mail); };
        openServer = [this](const ServerLogin &login) { return headOffice.connect(login); };
        browseServers = [](const QString &) { return QString(); };
        tabPressed = [this] { return --tabAfter <= 0; };
    }
    ~TestDevices() { server.reset(); }
    TestDevices(const TestDevices &) = delete;

    QByteArray takeSent(int port) {
        std::lock_guard lock(mutex);
        return std::exchange(sent[port], {});
    }

private:
    bool isUnreachable(const QString &address) const {
        return std::ranges::any_of(unreachable, [&](const QString &part) { return address.contains(part); });
    }
    struct Line : MailLine {
        TestDevices &devices;
        MailServer server;
        Line(TestDevices &devices, const MailServer &server) : devices(devices), server(server) {}
        void send(const Mail &mail, const Waiting &) override {
            if (devices.isUnreachable(server.host)) throw DeviceError("no server");
            if (devices.isUnreachable(mail.to.join(','))) throw MailRefused("no such mailbox");
            devices.mails.push_back(mail);
        }
    };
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
    struct Library : MakerLibrary {
        TestDevices &devices;
        explicit Library(TestDevices &devices) : devices(devices) {}
        int call(const char *function, const std::vector<Argument> &arguments) override {
            QStringList texts;
            for (const Argument &argument : arguments) {
                if (const auto *number = std::get_if<int>(&argument)) texts << QString::number(*number);
                if (const auto *text = std::get_if<QString>(&argument)) texts << *text;
            }
            devices.calls << function + ('(' + texts.join(", ") + ')');
            return devices.answerOfLibrary ? devices.answerOfLibrary(function, arguments) : 0;
        }
    };
    std::mutex mutex; ///< the customer display writes from a thread of its own
};
