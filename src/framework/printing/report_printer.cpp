/*
 * Sends reports to the printer kept in shop.devices.reportPrinter and lets the user change that
 * setting. The setting holds a name, copies, duplex and colour; printOnReportPrinter() reads it
 * anew for each job, so a change counts from the next job on. The pick list and the set-up dialog
 * draw on the same rows from printers(), so a name from either means the same to openPrinter().
 */
#include "framework/printing/report_printer.h"
#include "base/text.h"
#include "core/devices.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/kinds/picker.h"
#include "framework/widgets/theme.h"
#include <QPrinter>
#include <QPrinterInfo>

namespace {
// Put before a folder's path, this makes a printer name that stands for PDF files in that folder.
const QString files = "file:";

QString titleOf(const Report &report) {
    const QString title = report.title();
    return title.isEmpty() ? text("報表", "Report") : title;
}

Rows printers(const Shop &shop) {
    Rows all;
    for (const QString &name : QPrinterInfo::availablePrinterNames())
        all.push_back({{"name", name}, {"shown", name}});
    all.push_back({{"name", files + shop.folder.filePath("pdf")},
                   {"shown", text("PDF 檔案（資料夾 pdf）", "PDF files (folder pdf)")}});
    return all;
}

void apply(const ReportPrinter &choice, QPrinter &printer) {
    printer.setCopyCount(choice.copies);
    // The number is cast unchecked, so the values of the duplex field must be those of
    // QPrinter::DuplexMode: 0 none, 1 automatic, 2 long side, 3 short side.
    printer.setDuplex(QPrinter::DuplexMode(choice.duplex));
    printer.setColorMode(choice.colour ? QPrinter::Color : QPrinter::GrayScale);
}
}

bool printOnReportPrinter(Shop &shop, Report &report, PageRange range, const Going &going) {
    const ReportPrinter &choice = shop.devices.reportPrinter;
    const auto printer = shop.devices.openPrinter(choice.name, titleOf(report));
    // Has to come before printReport(), because these settings must stand when painting begins.
    apply(choice, *printer);
    return printReport(report, *printer, range, going);
}

std::optional<QString> choosePrinter(const Desk &desk) {
    const PickerSpec list{.name = "printers",
                          .title = text("印表機設定", "Print Set"),
                          .key = "name",
                          .columns = {{text("印表機", "Printer"), "shown", 40}},
                          .cancel = PickerSpec::AnswersNothing};
    const auto chosen = pick(desk, list, printers(desk.shop));
    return chosen ? std::optional(chosen->text()) : std::nullopt;
}

void chooseReportPrinter(const Desk &desk) {
    if (const auto chosen = choosePrinter(desk)) desk.shop.devices.reportPrinter.name = *chosen;
}

// Qt's own print dialog won't do: its file button leads to a dialog that deletes and renames.
void setUpReportPrinter(const Desk &desk) {
    using namespace field;
    ReportPrinter &now = desk.shop.devices.reportPrinter;
    FormField printer = choice("印表機", "printer", {}).span(12);
    // An empty name stands for the default printer. Only this dialog offers it; choosePrinter()
    // doesn't.
    printer.choices.emplace_back("", ::text("系統預設印表機", "The default printer"));
    for (const Row &each : printers(desk.shop))
        printer.choices.emplace_back(each["name"].text(), each["shown"].text());
    std::vector<FormField> fields{
        printer, number("列印份數", "copies").between(1, 999).span(12),
        choice("雙面列印", "duplex", {"單面", "自動", "長邊翻頁", "短邊翻頁"}).span(12),
        check("彩色", "colour").span(12)};
    if (usesEnglish()) {
        // Both arrays follow the order of `fields` and of the duplex choices. One loop serves both
        // because each has four entries, so a fifth field or side needs a change here.
        const char *const captions[] = {"Printer", "Copies", "Both sides", "Colour"};
        const char *const sides[] = {"No", "Automatic", "Long edge", "Short edge"};
        for (size_t i = 0; i < 4; ++i)
            fields[i].caption = captions[i], fields[2].choices[i].second = sides[i];
    }
    Dialog dialog(desk, "printset", ::text("印表機設定", "Print Set"));
    auto *form = dialog.add(new Form(dialog.desk, fields));
    form->setMinimumWidth(theme::px(440));
    form->show(
        {{"printer", now.name}, {"copies", now.copies}, {"duplex", now.duplex}, {"colour", now.colour}});
    form->setState(Editing::Changing);
    // Nothing was written so far, so cancelling keeps all four settings.
    if (!dialog.confirm(form)) return;
    now = {form->value("printer").text(), std::max(1, int(form->value("copies").integer())),
           int(form->value("duplex").integer()), form->value("colour").on()};
}
