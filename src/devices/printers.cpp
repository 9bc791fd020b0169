/*
 * Opens a printer for painted pages or sends raw bytes to its queue. A name that starts with
 * "file:" leads both ways into a folder instead, where each document gets a new file. Other names
 * are looked up among the installed printers, and failures are thrown as DeviceError.
 */
#include "devices/printers.h"
#include "base/text.h"
#include "base/whole_file.h"
#include <QDir>
#include <QFile>
#include <QPrinter>
#include <QPrinterInfo>
#include <cups/cups.h>

namespace {
const QString filePrefix = QStringLiteral("file:");

/// A file that doesn't exist yet: "title.pdf", "title-2.pdf" ...
QString freshFile(const QString &printer, QString title, const QString &ending) {
    const QDir folder(printer.sliced(filePrefix.size()));
    if (!folder.mkpath(QStringLiteral(".")))
        throw DeviceError(text("無法建立資料夾 %1", "The folder %1 can't be made").arg(folder.path()));
    // Characters that file systems reject or read as a path become underscores: "A/B:1" turns into
    // "A_B_1".
    for (QChar &c : title)
        if (QStringLiteral("/\\:*?\"<>|").contains(c) || c < u' ') c = u'_';
    QString file = folder.filePath(title + ending);
    for (int i = 2; QFile::exists(file); ++i)
        file = folder.filePath(title + u'-' + QString::number(i) + ending);
    return file;
}

QPrinterInfo findPrinter(const QString &name) {
    const QPrinterInfo info =
        name.isEmpty() ? QPrinterInfo::defaultPrinter() : QPrinterInfo::printerInfo(name);
    if (info.isNull())
        throw DeviceError(name.isEmpty()
                              ? text("沒有預設的印表機", "There is no default printer")
                              : text("找不到印表機「%1」", "There is no printer \"%1\"").arg(name));
    return info;
}
}

std::unique_ptr<QPrinter> openPrinter(const QString &name, const QString &title) {
    std::unique_ptr<QPrinter> printer;
    if (name.startsWith(filePrefix)) {
        printer = std::make_unique<QPrinter>(QPrinter::HighResolution);
        printer->setOutputFormat(QPrinter::PdfFormat);
        printer->setOutputFileName(freshFile(name, title, QStringLiteral(".pdf")));
    } else {
        printer = std::make_unique<QPrinter>(findPrinter(name), QPrinter::HighResolution);
    }
    printer->setDocName(title);
    return printer;
}

void printRaw(const QString &name, const QByteArray &bytes) {
    if (name.startsWith(filePrefix)) {
        // The first file is raw.bin, the next raw-2.bin.
        WholeFile file(freshFile(name, QStringLiteral("raw"), QStringLiteral(".bin")));
        if (!file.put(bytes))
            throw DeviceError(text("無法寫入 %1", "%1 can't be written").arg(file.fileName()));
        return;
    }
    // The lookup also turns an empty name into that of the default printer, since CUPS is
    // addressed by queue name.
    const QByteArray queue = findPrinter(name).printerName().toUtf8();
    const int job = cupsCreateJob(CUPS_HTTP_DEFAULT, queue, "zaradido", 0, nullptr);
    // Each step needs the one before it, and && stops at the first that fails. The raw format asks
    // CUPS to pass the bytes on without converting them. Statuses up to IPP_STATUS_OK_CONFLICTING
    // are successes, some with remarks. Success means that the queue took the data, not that paper
    // came out.
    const bool sent = job > 0 &&
                      cupsStartDocument(CUPS_HTTP_DEFAULT, queue, job, "zaradido", CUPS_FORMAT_RAW, 1) ==
                          HTTP_STATUS_CONTINUE &&
                      cupsWriteRequestData(CUPS_HTTP_DEFAULT, bytes.constData(), size_t(bytes.size())) ==
                          HTTP_STATUS_CONTINUE &&
                      cupsFinishDocument(CUPS_HTTP_DEFAULT, queue) <= IPP_STATUS_OK_CONFLICTING;
    if (!sent)
        throw DeviceError(text("印表機「%1」沒有接受資料(%2)", "The printer \"%1\" took no data (%2)")
                              .arg(QString::fromUtf8(queue), QString::fromUtf8(cupsLastErrorString())));
}
