#include "framework/widgets/office_files.h"
#include "base/text.h"
#include "core/search_path.h"
#include "framework/widgets/desktop.h"
#include "framework/widgets/file_dialog.h"
#include <QMimeDatabase>

namespace {
bool holdsDocument(const QString &file) {
    const QMimeType type = QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchContent);
    const QString name = type.name();
    return name.startsWith("application/vnd.o") || name.startsWith("application/vnd.ms-") ||
           QStringList{"application/zip",    "application/x-ole-storage",
                       "application/msword", "application/rtf",
                       "text/plain",         "text/csv"}
               .contains(name);
}

void open(const QString &file, const QStringList &endings) {
    const QFileInfo real(QFileInfo(file).canonicalFilePath());
    if (!real.isFile()) throw Refusal(text("W找不到檔案:", "WThere is no file ") + file);
    if (!endings.contains(real.suffix().toLower()) || !holdsDocument(real.filePath()))
        throw Refusal(text("W只能開啟這些種類的檔案:", "WOnly these kinds of file open here: ") +
                      endings.join(", "));
    if (!openOnDesktop(real.filePath()))
        throw Refusal(text("W沒有可開啟此檔案的程式:", "WNo program opens this file: ") + file);
}
}

void excelopen(const QString &file) { open(file, {"xlsx", "xls", "ods", "csv"}); }

void wordopen(const QString &file) { open(file, {"docx", "doc", "odt", "rtf", "txt"}); }

void addSpreadsheetLookup(WindowTable &windows) {
    windows.add("getexcel", [](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        std::optional<QString> path = arguments.empty() ? QString() : arguments[0].text().trimmed();
        if (path->isEmpty())
            path = chooseFile(desk.parent,
                              {text("請選一個試算表檔案:", "Choose a spreadsheet:"), desk.shop.folder.path(),
                               text("試算表", "Spreadsheets") + " (*.xlsx *.xls *.ods *.csv)"});
        if (!path) return std::nullopt;
        excelopen(findTyped(desk.shop, *path));
        return *path;
    });
}
