#include "framework/printing/report_pdf.h"
#include "base/text.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include "core/outside_program.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/paper/report_print.h"
#include "framework/printing/preview.h"
#include "framework/widgets/file_dialog.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include <QJsonDocument>
#include <QJsonObject>
#include <QScopeGuard>
#include <QTemporaryDir>

namespace {
[[noreturn]] void noTemporaryFile() {
    throw TextError(text("暫存檔無法建立", "A temporary file can't be made"));
}

bool askPasswords(const Desk &desk, PdfOrder &order) {
    Dialog dialog(desk, "pdfset", text("PDF 檔案設定", "PDF settings"));
    const auto box = [](const char *chinese, const char *english, const char *name) {
        return field::secret(usesEnglish() ? english : chinese, name).span(12);
    };
    auto *form = dialog.add(new Form(dialog.desk, {box("開啟密碼", "User password", "userpassword"),
                                                   box("權限密碼", "Owner password", "ownerpassword")}));
    form->setMinimumWidth(theme::px(400));
    form->setState(Editing::Changing);
    if (!dialog.confirm(form)) return false;
    // A box that stays empty keeps the script's password.
    if (const Value typed = form->value("userpassword"); !typed.isBlank()) order.userPassword = typed.text();
    if (const Value typed = form->value("ownerpassword"); !typed.isBlank())
        order.ownerPassword = typed.text();
    return true;
}

std::optional<QString> askName(const Desk &desk, const QString &proposed) {
    const QString plain = QString(proposed).replace(u'\\', u'/').section(u'/', -1).trimmed();
    const auto typed = chooseFile(desk.parent, {.title = text("轉PDF", "PDF"),
                                                .start = desk.shop.folder.filePath(plain),
                                                .filter = "PDF (*.pdf)",
                                                .kind = FileQuestion::ToSave});
    if (!typed) return std::nullopt;
    const QString name = convertedName(desk.shop, *typed, ReportFormat::Pdf);
    return mayConvertTo(desk.shop, name, ReportFormat::Pdf) ? std::optional(name) : std::nullopt;
}

/// Gives the locked copy. The passwords lie for a moment in a folder that only this user can enter: a command
/// line is there for everybody to read.
QString lockedCopy(const QTemporaryDir &work, const QString &open, const PdfOrder &order) {
    const QString locked = work.filePath("locked.pdf"), job = work.filePath("job.json");
    const QJsonObject lock{
        {"userPassword", order.userPassword},
        {"ownerPassword", order.ownerPassword.isEmpty() ? order.userPassword : order.ownerPassword},
        {"256bit", QJsonObject()}};
    const QJsonObject steps{
        {"inputFile", open}, {"outputFile", locked}, {"warningExit0", ""}, {"encrypt", lock}};
    writeWholeFile(job, QJsonDocument(steps).toJson());
    runProgram("qpdf", {"--job-json-file=" + job}, 120000);
    return locked;
}
}

std::optional<QString> exportPdf(const Desk &desk, Report &report, PdfOrder order,
                                 const std::function<QString()> &newFile) {
    if (order.asksPasswords && !askPasswords(desk, order)) return std::nullopt;
    const std::optional<QString> named = order.asksName ? askName(desk, order.proposedName) : std::nullopt;
    if (order.asksName && !named) return std::nullopt;

    const QTemporaryDir work;
    if (!work.isValid()) noTemporaryFile();
    const QString open = work.filePath("open.pdf");
    const auto write = [&](const Going &going) { return writePdf(report, open, {}, going); };
    const QString busy = text("報表資料整理中,請稍後!....", "Report data compilation, please wait!....");
    if (!(order.showsProgress ? withProgress(desk.parent, busy, write) : write(order.going)))
        return std::nullopt;
    const bool locks = !order.userPassword.isEmpty() || !order.ownerPassword.isEmpty();
    QFile made(locks ? lockedCopy(work, open, order) : open);
    if (!made.open(QIODevice::ReadOnly)) noTemporaryFile();

    const QString file = named ? *named : newFile();
    auto failed = qScopeGuard([&] {
        if (!named) QFile::remove(file);
    });
    writeWholeFile(file, made.readAll());
    failed.dismiss();
    return file;
}
