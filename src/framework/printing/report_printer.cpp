#include "framework/printing/report_printer.h"
#include "base/text.h"
#include "core/devices.h"
#include "framework/kinds/picker.h"
#include <QFileInfo>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace {
const QString files = "file:";

QString titleOf(const Report &report) {
    const QString title = report.values().has("title") ? report.values()["title"].text() : QString();
    return title.isEmpty() ? text("報表", "Report") : title;
}

void apply(const ReportPrinter &choice, QPrinter &printer) {
    printer.setCopyCount(choice.copies);
    printer.setDuplex(QPrinter::DuplexMode(choice.duplex));
    printer.setColorMode(choice.colour ? QPrinter::Color : QPrinter::GrayScale);
}
}

bool printOnReportPrinter(Shop &shop, Report &report, PageRange range, const Going &going) {
    const ReportPrinter &choice = shop.devices.reportPrinter;
    const auto printer = shop.devices.openPrinter(choice.name, titleOf(report));
    apply(choice, *printer);
    return printReport(report, *printer, range, going);
}

std::optional<QString> choosePrinter(const Desk &desk) {
    const PickerSpec list{.name = "printers",
                          .title = text("印表機設定", "Print Set"),
                          .key = "name",
                          .columns = {{text("印表機", "Printer"), "shown", 40}},
                          .cancel = PickerSpec::AnswersNothing};
    Rows printers;
    for (const QString &name : QPrinterInfo::availablePrinterNames())
        printers.push_back({{"name", name}, {"shown", name}});
    printers.push_back({{"name", files + desk.shop.folder.filePath("pdf")},
                        {"shown", text("PDF 檔案（資料夾 pdf）", "PDF files (folder pdf)")}});
    const auto chosen = pick(desk, list, std::move(printers));
    return chosen ? std::optional(chosen->text()) : std::nullopt;
}

void chooseReportPrinter(const Desk &desk) {
    if (const auto chosen = choosePrinter(desk)) desk.shop.devices.reportPrinter.name = *chosen;
}

void setUpReportPrinter(const Desk &desk) {
    ReportPrinter &choice = desk.shop.devices.reportPrinter;
    QPrinter printer(QPrinter::HighResolution);
    if (!choice.name.isEmpty() && !choice.name.startsWith(files)) printer.setPrinterName(choice.name);
    apply(choice, printer);
    QPrintDialog dialog(&printer, desk.parent);
    dialog.setWindowTitle(text("印表機設定", "Print Set"));
    dialog.setOptions(QAbstractPrintDialog::PrintToFile | QAbstractPrintDialog::PrintCollateCopies);
    if (dialog.exec() != QDialog::Accepted) return;
    const QString file = printer.outputFileName();
    choice = {file.isEmpty() ? printer.printerName() : files + QFileInfo(file).absolutePath(),
              printer.copyCount(), printer.duplex(), printer.colorMode() == QPrinter::Color};
}
