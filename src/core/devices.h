#pragma once
#include "base/text_error.h"
#include <QByteArray>
#include <QStringList>
#include <functional>
#include <memory>
#include <variant>
#include <vector>

class QPrinter;
class Server;
struct ServerLogin;

// The interfaces to all that is outside the program. The real ones are in src/devices.

/// A device that is missing, switched off or doesn't answer, in words for its user.
class DeviceError : public TextError {
public:
    using TextError::TextError;
};

/// The settings of a serial line, on which both ends must agree.
struct LineSettings {
    int baud = 9600;
    int dataBits = 8;
    char parity = 'N'; ///< N none, E even, O odd
    int stopBits = 1;
    bool handshake = false; ///< RTS/CTS
};

/// An open line to a device. Closed when it goes out of scope.
class BytePort {
public:
    virtual ~BytePort() = default;
    /// Returns when the bytes are on their way. Throws DeviceError.
    virtual void write(const QByteArray &bytes) = 0;
    /// What has arrived, after waiting this long for the first byte.
    virtual QByteArray read(int milliseconds) = 0;
};

/// The library with which a maker's device is driven.
class MakerLibrary {
public:
    /// An integer, a text that is handed over in Big5, or a buffer that the function fills.
    using Argument = std::variant<int, QString, QByteArray *>;

    virtual ~MakerLibrary() = default;
    /// The function's integer result. Throws DeviceError when the library lacks it.
    virtual int call(const char *function, const std::vector<Argument> &arguments = {}) = 0;
};

/// The printer of all reports, as chosen in a report window.
struct ReportPrinter {
    QString name; ///< "" the default printer
    int copies = 1;
    int duplex = 0; ///< QPrinter::DuplexMode
    bool colour = true;
};

/// Called many times a second while the network is waited for. When it gives false, the call ends with a
/// DeviceError.
using Waiting = std::function<bool()>;

struct Mail {
    QStringList to;
    QString subject = {};
    QString body = {};
    QStringList attachments = {}; ///< paths
    QString from = {};            ///< empty: the account that signs on
    QStringList blindCopies = {};
    bool html = false;
};

struct MailServer {
    QString host; ///< "name" for port 465, or "name:port"
    QString account;
    QString password;
    QString certificates = {}; ///< a file of certificates to trust in place of the system's
};

/// The mail server works, but refused this mail.
class MailRefused : public DeviceError {
public:
    using DeviceError::DeviceError;
};

/// An encrypted line to a mail server, which stays signed on from one mail to the next.
class MailLine {
public:
    virtual ~MailLine() = default;
    /// Returns when the server has taken the mail.
    virtual void send(const Mail &mail, const Waiting &waiting) = 0;
};

/// The program's ways to the outside world. A test hands in its own functions. All of them throw DeviceError.
/// A printer name is that of a queue, "" for the default printer, or "file:FOLDER" for files in that folder.
struct Devices {
    /// Ports are numbered as in the settings, from 1. May be called from any thread.
    std::function<std::unique_ptr<BytePort>(int port, const LineSettings &line)> openPort;
    /// Bytes for the printer itself, unchanged by any driver.
    std::function<void(const QString &printer, const QByteArray &bytes)> printRaw;
    /// A printer to paint pages on, at its own resolution.
    std::function<std::unique_ptr<QPrinter>(const QString &printer, const QString &title)> openPrinter;
    /// Loads a maker's library by the name that it has on Windows, such as "Wp.Dll".
    std::function<std::unique_ptr<MakerLibrary>(const QString &name)> openLibrary;
    std::function<void()> beep;
    /// The answer to a GET of this encoded address, which may hold a password: no error repeats it.
    std::function<QByteArray(const QByteArray &url, const Waiting &waiting)> httpGet;
    std::function<std::unique_ptr<MailLine>(const MailServer &server)> openMail;
    /// Hands a mail to the desktop's mail program. Nobody can tell whether the user sends it there.
    std::function<void(const Mail &mail)> composeMail;
    /// Signs on to a SQL Server, see core/server.h. May be called from any thread.
    std::function<std::unique_ptr<Server>(const ServerLogin &login)> openServer;
    /// What an ODBC driver answers when it is asked for the servers that it sees.
    std::function<QString(const QString &driver)> browseServers;
    /// Asked between two attempts of something that is retried: has the user pressed Tab to stop it?
    std::function<bool()> tabPressed;
    /// The shared connection of core/server_calls.h. Empty unless somebody has opened one.
    std::shared_ptr<Server> server;

    ReportPrinter reportPrinter;
    QStringList missingLibraries; ///< those that the user has been told of already
    bool displayFailed = false;   ///< the customer display stays dark until the program starts again
};

/// The outcome of printing a paper or opening the drawer. A failure is told to the user; it never stops a
/// sale.
struct DeviceResult {
    enum State { Done, NotWanted, Failed } state = Done;
    QString problem;

    static DeviceResult notWanted() { return {NotWanted, {}}; }
    static DeviceResult failed(const QString &problem) { return {Failed, problem}; }
    bool ok() const { return state != Failed; }
};
