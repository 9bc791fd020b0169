#include "base/text.h"
#include "core/devices.h"
#include "framework/kinds/picker.h"
#include "framework/paper/print_queue.h"
#include "framework/printing/report_printer.h"
#include <QPageSetupDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace {
Row line(const char *source, const char *chinese, const char *english, const QString &value) {
    const QString name = usesEnglish() ? QString(english) : QString("%1(%2)").arg(chinese, english);
    return {{"src", source}, {"name", name}, {"value", value}};
}

Rows settingsOf(const QPrinter &printer) {
    QPageLayout page = printer.pageLayout();
    page.setUnits(QPageLayout::Millimeter);
    const QSizeF paper = page.fullRect().size();
    const QMarginsF margins = page.margins(), least = page.minimumMargins();
    const auto number = [](double value) { return QString::number(value, 'f', 2); };
    const bool usual = printer.printerName() == QPrinterInfo::defaultPrinterName();
    const QueueFacts queue = queueFacts(printer.printerName());
    return {
        line("PAGESETUPDLG", "紙張寬", "Paper width", number(paper.width())),
        line("PAGESETUPDLG", "紙張高", "Paper height", number(paper.height())),
        line("PAGESETUPDLG", "最小左邊界", "MinMargin left", number(least.left())),
        line("PAGESETUPDLG", "最小上邊界", "MinMargin top", number(least.top())),
        line("PAGESETUPDLG", "最小右邊界", "MinMargin right", number(least.right())),
        line("PAGESETUPDLG", "最小下邊界", "MinMargin bottom", number(least.bottom())),
        line("PAGESETUPDLG", "左邊界", "Margin left", number(margins.left())),
        line("PAGESETUPDLG", "上編界", "Margin top", number(margins.top())),
        line("PAGESETUPDLG", "右編界", "Margin right", number(margins.right())),
        line("PAGESETUPDLG", "下編界", "Margin bottom", number(margins.bottom())),
        line("DEVMODE", "印表機名稱", "Device name", printer.printerName()),
        line("DEVMODE", "紙張名稱", "Form name", page.pageSize().name()),
        line("DEVMODE", "驅動程式版本", "Driver version", queue.driverVersion),
        line("DEVMODE", "方向性", "Orientation",
             number(page.orientation() == QPageLayout::Landscape ? 2 : 1)),
        line("DEVMODE", "頁號", "Paper size", number(page.pageSize().windowsId())),
        // In tenths of a millimetre, unlike the width.
        line("DEVMODE", "紙張長", "Paper length", number(paper.height() * 10)),
        line("DEVMODE", "紙張寬", "Paper width", number(paper.width())),
        line("DEVMODE", "度量", "Scale", number(queue.scale)),
        line("DEVMODE", "列印份數", "Copies", number(printer.copyCount())),
        line("DEVMODE", "預設來源", "Default source", queue.source),
        line("DEVMODE", "列印品質", "Print quality", number(printer.resolution())),
        line("DEVMODE", "Y解析度", "Y resolution", number(printer.physicalDpiY())),
        line("DEVMODE", "媒體", "Media type", queue.media),
        {{"src", "DEVMODE"}, {"name", "Ditherting type"}, {"value", queue.dithering}},
        line("DEVNAMES", "驅動程式", "Device driver name", QPrinterInfo(printer).makeAndModel()),
        line("DEVNAMES", "印表機名稱", "Device name", printer.printerName()),
        line("DEVNAMES", "輸出埠", "Output port", queue.port),
        line("DEVNAMES", "預設印表機", "The printer is default", number(usual)),
    };
}
}

void setprinter(const Desk &desk) {
    QPrinter printer(QPrinter::HighResolution);
    const QString &chosen = desk.shop.devices.reportPrinter.name;
    if (!chosen.isEmpty() && !chosen.startsWith("file:")) printer.setPrinterName(chosen);
    printer.setCopyCount(desk.shop.devices.reportPrinter.copies);
    if (QPageSetupDialog(&printer, desk.parent).exec() != QDialog::Accepted) return;
    const PickerSpec list{
        .name = "csresult",
        .title = text("印表機設定", "Print Set"),
        .key = "name",
        .columns = {{text("項目", "Item"), "name", 36}, {text("內容", "Value"), "value", 30}},
        .canCancel = false};
    pick(desk, list, settingsOf(printer));
}
