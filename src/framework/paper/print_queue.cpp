/*
 * Asks CUPS about a print queue, and tells Qt's print engine which tray to use. For the facts, the
 * options of the queue come first and the text of its PPD file fills gaps in the tray and the kind
 * of paper. A queue that is not found gives the facts with their defaults.
 */
#include "framework/paper/print_queue.h"
#include <QPrintEngine>
#include <QPrinter>
#include <QRegularExpression>
#include <QTemporaryFile>
#include <QUrl>
#include <cups/cups.h>
#include <memory>

/// The PPD file of the queue. A raw queue has none.
static QString driverDescription(const QString &queue) {
    QTemporaryFile file;
    const QByteArray resource = "/printers/" + QUrl::toPercentEncoding(queue) + ".ppd";
    if (!file.open() || cupsGetFd(CUPS_HTTP_DEFAULT, resource, file.handle()) != HTTP_STATUS_OK) return {};
    // Opened anew to read from the start: the first handle stands behind what CUPS wrote.
    QFile fetched(file.fileName());
    return fetched.open(QIODevice::ReadOnly) ? QString::fromLatin1(fetched.readAll()) : QString();
}

QueueFacts queueFacts(const QString &queue) {
    const auto release = [](cups_dest_t *one) { cupsFreeDests(1, one); };
    const std::unique_ptr<cups_dest_t, decltype(release)> found(
        queue.isEmpty() ? nullptr : cupsGetNamedDest(CUPS_HTTP_DEFAULT, queue.toUtf8(), nullptr), release);
    if (!found) return {};
    const QString driver = driverDescription(queue);
    const auto option = [&](const char *name) {
        return QString::fromUtf8(cupsGetOption(name, found->num_options, found->options));
    };
    const auto described = [&](const QString &keyword) {
        // Finds lines such as *DefaultInputSlot: Tray2, with or without quotes around the value. A
        // keyword may be a pattern, but its groups must not capture, as the value is group 1.
        const QRegularExpression line("(?:^|[\r\n])\\*" + keyword + ":[ \t]*\"?([^\"\r\n]*)");
        return line.match(driver).captured(1).trimmed();
    };
    const auto chosen = [&](const char *name) {
        return option(name).isEmpty() ? described(QString("Default") + name) : option(name);
    };
    QueueFacts facts{.port = option("device-uri"),
                     .driverVersion = described("FileVersion"),
                     .source = chosen("InputSlot"),
                     .media = chosen("MediaType"),
                     .dithering = described("Default\\w*(?:Dither|Halftone)\\w*")}; // each maker has a name
    // An absent option or one that is no number gives 0, which leaves the 100 percent.
    if (const int scale = option("natural-scaling").toInt(); scale > 0) facts.scale = scale;
    return facts;
}

void setPaperSource(QPrinter &printer, const QString &source) {
    // QPrinter::setPaperSource() never reaches CUPS. Under this key Qt keeps the names and values that do.
    const auto key = QPrintEngine::PrintEnginePropertyKey(0xfe00);
    if (printer.outputFormat() != QPrinter::NativeFormat) return;
    QPrintEngine *engine = printer.printEngine();
    // Appended as a pair, since replacing the list would lose the options already in it.
    engine->setProperty(key, engine->property(key).toStringList() << "InputSlot" << source);
}
