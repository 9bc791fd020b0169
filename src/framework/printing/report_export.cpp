#include "framework/printing/report_export.h"
#include "base/csv.h"
#include "base/text.h"
#include "core/temporary_folder.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include <QDesktopServices>
#include <QJSEngine>
#include <QTemporaryFile>
#include <QUrl>

namespace {
SheetCell cellOf(const QJSValue &value) {
    if (value.isUndefined() || value.isNull()) return {};
    if (!value.isNumber()) return {value.toString()};
    const Decimal number = Decimal::from(QString::number(value.toNumber(), 'f', Decimal::places));
    return {number, int(number.text().section('.', 1).size())};
}

/// A file that stays for the spreadsheet program.
QString freshFile(const Shop &shop, const QString &name, const QString &ending) {
    QTemporaryFile file(temporaryFolder(shop).filePath(name + "-XXXXXX" + ending));
    file.setAutoRemove(false);
    if (!file.open()) throw std::runtime_error(file.errorString().toStdString());
    return file.fileName();
}

void showInSpreadsheet(const Desk &desk, const QString &file) {
    if (!QDesktopServices::openUrl(QUrl::fromLocalFile(file)))
        desk.shop.messages.msgbox(text("S檔案名稱:", "SFilename:") + QDir::toNativeSeparators(file) +
                                  text("  轉檔完成", "  Conversion to complete"));
}

QString writeRaw(const Shop &shop, const Rows &rows, const QString &name) {
    QFile file(freshFile(shop, name, ".csv"));
    if (!file.open(QIODevice::WriteOnly)) throw std::runtime_error(file.errorString().toStdString());
    file.write("\xEF\xBB\xBF"); // lets spreadsheets read Chinese
    QStringList texts;
    const auto writeLine = [&] {
        file.write(csv::line(texts).toUtf8() + "\r\n");
        texts.clear();
    };
    for (int i = 0; !rows.empty() && i < rows.front().size(); ++i)
        texts << QString::fromStdString(rows.front().name(i));
    writeLine();
    for (const Row &row : rows) {
        for (int i = 0; i < row.size(); ++i) texts << row.at(i).text();
        writeLine();
    }
    file.flush();
    if (file.error() != QFile::NoError) throw std::runtime_error(file.errorString().toStdString());
    return file.fileName();
}

/// Copies the installation's own template, or the one that comes with the program.
void makeScript(const Shop &shop, const QString &name) {
    shop.folder.mkpath("prg");
    const QString own = findScript(shop, "stdrptexport");
    const QString made = shop.folder.filePath("prg/" + name + ".js");
    QFile file(made);
    const QByteArray script = readScript(own.isEmpty() ? ":/prg/stdrptexport.js" : own).toUtf8();
    if (!file.open(QIODevice::WriteOnly | QIODevice::NewOnly) || file.write(script) != script.size())
        throw std::runtime_error((made + ": " + file.errorString()).toStdString());
}
}

Sheet runExportScript(const Shop &shop, const QString &file, const ReportData &data) {
    QJSEngine engine;
    addLibrary(engine, shop);
    QJSValue values = toScript(engine, data.values);
    values.setProperty("title", data.title);
    values.setProperty("criteria", data.criteria);
    engine.globalObject().setProperty("rows", toScript(engine, data.rows));
    engine.globalObject().setProperty("values", values);

    const QJSValue result = runScript(engine, readScript(file), file, std::chrono::seconds(30));
    if (!result.isArray())
        throw ScriptError(text("%1：最後一個值要是陣列", "%1: the last value must be an array").arg(file));
    Sheet sheet;
    sheet.rows.resize(result.property("length").toUInt());
    for (quint32 y = 0; y < sheet.rows.size(); ++y) {
        const QJSValue row = result.property(y);
        const quint32 cells = row.property("length").toUInt();
        for (quint32 x = 0; x < cells; ++x) sheet.rows[y].push_back(cellOf(row.property(x)));
    }
    return sheet;
}

void exportRows(const Desk &desk, const ReportData &data, const QString &script) {
    const QString name = script.trimmed(), file = name + ".js";
    Messages &messages = desk.shop.messages;
    if (const QString found = findScript(desk.shop, name); !found.isEmpty()) {
        const Sheet sheet = runExportScript(desk.shop, found, data);
        const QString made = freshFile(desk.shop, name, ".xlsx");
        writeSheet(made, sheet);
        return showInSpreadsheet(desk, made);
    }
    if (messages.ask(text("Y匯出格式檔未製作,檔名:", "YExport format file is not produced,filename:") + file +
                     text("  !以原始資料匯出EXCEL", "  !Export raw excel data")))
        return showInSpreadsheet(desk, writeRaw(desk.shop, data.rows, name));
    if (!messages.ask(text("Y自動產生匯出格式檔:", "YAutomatically generate the export format file:") + file))
        return;
    makeScript(desk.shop, name);
    messages.msgbox(text("S自生匯出格式檔:", "SAutomatically generate the export format file:") + "prg\\" +
                    name + ".*" +
                    text(" 已完成,修改格式請至調整功能修改",
                         " Completed, modify the format to adjust the function to modify"));
}
