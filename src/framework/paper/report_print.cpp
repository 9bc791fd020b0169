#include "framework/paper/report_print.h"
#include "base/text.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include "core/devices.h"
#include "framework/paper/print_queue.h"
#include <QFile>
#include <QPageSize>
#include <QPainter>
#include <QPrinter>
#include <QPrinterInfo>
#include <QRegularExpression>
#include <QScopeGuard>
#include <algorithm>
#include <cups/cups.h>

namespace {
/// Some characters share their glyph with a Kangxi radical, and Qt then names the radical: 日 would copy as
/// U+2F47. This puts the characters back into the tables of a PDF, in place.
void mendText(const QString &name) {
    QFile file(name);
    if (!file.open(QIODevice::ReadWrite)) throw TextError(file.errorString());
    QByteArray all = file.readAll();
    if (!all.trimmed().endsWith("%%EOF")) { // Qt doesn't tell when the disk is full
        file.remove();
        throw DeviceError(text("檔案寫不完整,請檢查磁碟空間", "The file is incomplete. Is the disk full?"));
    }
    static const QRegularExpression radicals("<(2[EF][0-9A-F]{2})>");
    for (qsizetype at = all.indexOf("beginbfrange"); at >= 0; at = all.indexOf("beginbfrange", at + 1)) {
        const qsizetype end = all.indexOf("endbfrange", at);
        if (end < 0) break;
        const QString table = QString::fromLatin1(all.mid(at, end - at));
        for (auto found = radicals.globalMatch(table); found.hasNext();) {
            const auto match = found.next();
            const QString radical(QChar(match.captured(1).toUShort(nullptr, 16)));
            const QString character = radical.normalized(QString::NormalizationForm_KC);
            if (character.size() != 1) continue;
            const QByteArray code =
                QByteArray::number(character[0].unicode(), 16).rightJustified(4, '0').toUpper();
            all.replace(at + match.capturedStart(1), 4, code);
        }
    }
    if (!file.seek(0) || file.write(all) != all.size() || !file.flush()) throw TextError(file.errorString());
}

/// Codes need the dots that the printer really has; the layout only knows the usual ones.
int resolution(const QPrinter &printer, const ReportLayout &layout) {
    if (printer.outputFormat() == QPrinter::PdfFormat) return layout.resolution;
    const QList<int> possible = QPrinterInfo::printerInfo(printer.printerName()).supportedResolutions();
    if (possible.isEmpty() || possible.contains(layout.resolution)) return layout.resolution;
    return *std::ranges::max_element(possible);
}

void setPaper(QPrinter &printer, const Report &report) {
    const QSizeF paper = report.paper();
    // Only a sheet of a standard size is turned: labels and forms run through the printer as wide as they
    // are.
    const bool sheet = QPageSize::id(paper.transposed(), QPageSize::Millimeter) != QPageSize::Custom;
    const bool landscape = sheet && paper.width() > paper.height() && report.layout().paper.height() > 0;
    const QSizeF upright = landscape ? paper.transposed() : paper;
    printer.setFullPage(true);
    printer.setPageSize(QPageSize(upright, QPageSize::Millimeter, {}, QPageSize::FuzzyMatch));
    printer.setPageOrientation(landscape ? QPageLayout::Landscape : QPageLayout::Portrait);
    printer.setPageMargins({0, 0, 0, 0});
    if (const int dots = resolution(printer, report.layout())) printer.setResolution(dots);
    if (!report.layout().tray.isEmpty()) setPaperSource(printer, report.layout().tray);
    if (printer.copyCount() == 1) printer.setCopyCount(report.layout().copies);
}
}

TextError noSuchPages(const Report &report, PageRange range) {
    return TextError(text("報表共 %1 頁,沒有第 %2-%3 頁", "The report has %1 pages, but none from %2 to %3")
                         .arg(report.pages())
                         .arg(range.first)
                         .arg(range.last));
}

static DeviceError stopped() { return DeviceError(text("印表機中斷列印", "The printer stopped")); }

/// Qt hands the job to CUPS when the painting ends, and doesn't look at the answer. CUPS keeps that answer
/// for this thread until the next call.
static void requireQueued(const QPrinter &printer) {
    if (cupsLastError() <= IPP_STATUS_OK_CONFLICTING) return;
    const QString reason = QString::fromUtf8(cupsLastErrorString());
    throw DeviceError(text("印表機「%1」沒有接受資料(%2)", "The printer \"%1\" took no data (%2)")
                          .arg(printer.printerName(), reason));
}

bool printReport(Report &report, QPrinter &printer, PageRange range, const Going &going) {
    if (!report.finish(stretch(going, 0, 0.5))) return false;
    const int first = range.all() ? 1 : range.first;
    const int last = range.all() ? report.pages() : qMin(range.last, report.pages());
    if (!range.touches(report.pages())) {
        if (!range.missed) throw noSuchPages(report, range);
        ++*range.missed;
        return true;
    }

    setPaper(printer, report);
    // A file gets its name when it is whole: whoever watches the folder never takes half of one.
    const QString file = printer.outputFileName(), unfinished = file + ".part";
    if (!file.isEmpty()) printer.setOutputFileName(unfinished);
    const auto tidy = qScopeGuard([&] {
        if (!file.isEmpty()) QFile::remove(unfinished);
    });
    QPainter painter;
    if (!painter.begin(&printer))
        throw DeviceError(text("印表機不接受此報表", "The printer doesn't accept the report"));
    for (int page = first; page <= last; ++page) {
        if (page > first && !printer.newPage()) throw stopped();
        report.paint(painter, page);
        if (going && !going(0.5 + 0.5 * (page - first + 1) / (last - first + 1))) {
            printer.abort();
            painter.end();
            return false;
        }
    }
    if (!painter.end()) throw stopped();
    if (file.isEmpty()) {
        requireQueued(printer);
        return true;
    }
    mendText(unfinished);
    renameOver(unfinished, file);
    return true;
}

bool writePdf(Report &report, const QString &file, PageRange range, const Going &going) {
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(file);
    printer.setCreator("zaradido");
    return printReport(report, printer, range, going);
}
