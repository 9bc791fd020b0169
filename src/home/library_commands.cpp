#include "home/library_commands.h"
#include "base/number_bytes.h"
#include "base/paths.h"
#include "base/text.h"
#include "base/text_error.h"
#include "base/whole_file.h"
#include "core/devices.h"
#include "core/numbers.h"
#include "core/table_repair.h"
#include "core/temporary_folder.h"
#include "devices/display_text.h"
#include "devices/mail.h"
#include "framework/paper/layout_file.h"
#include "framework/paper/print_queue.h"
#include "framework/widgets/file_dialog.h"
#include "framework/widgets/office_files.h"
#include "home/server_commands.h"
#include "store/formats/sheet_grid.h"
#include "store/formats/table_code.h"
#include <QJsonDocument>
#include <QJsonObject>
#include <QPrinter>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <cmath>

namespace {
/// A command with what follows its name.
struct Call {
    const Desk &desk;
    Fax &fax;
    QStringList words;

    QString operator[](int at) const { return words.value(at); }
    QString file(int at) const {
        return words.value(at).isEmpty() ? QString() : realPath(desk.shop.folder, words[at]);
    }
};

[[noreturn]] void fail(const QString &why) { throw TextError(why); }

QString done() { return text("完成", "Done"); }
QString hex(const QByteArray &bytes) { return bytes.toHex().toUpper(); }

qint64 numberUpTo(const QString &typed, qint64 most) {
    bool ok = false;
    const qint64 number = typed.toLongLong(&ok);
    if (!ok || number < 0 || number > most)
        throw Refusal(text("W須為 0 至 %1 的整數", "WThis takes a whole number from 0 to %1").arg(most));
    return number;
}

QByteArray bytesOf(const QString &typed) {
    const QByteArray bytes = QByteArray::fromHex(typed.toLatin1());
    if (hex(bytes) != typed.toUpper())
        throw Refusal(text("W每個位元組須為兩位十六進位數", "WEach byte takes two hex digits"));
    return bytes;
}

QString toBytes(const Call &call) {
    bool counted = false;
    const double count = call[1].toDouble(&counted);
    return hex(tomsblsb(numberUpTo(call[0], std::numeric_limits<qint64>::max()),
                        counted && std::isfinite(count) ? int(std::clamp(count, 0.0, 64.0)) : 1));
}

QString fromBytes(const Call &call) {
    const QByteArray bytes = bytesOf(call[0]);
    bool fits = false;
    QString('0' + hex(bytes)).toLongLong(&fits, 16);
    if (!fits) throw Refusal(text("W數字太大", "WThe number is too large"));
    return QString::number(unmsblsb(bytes));
}

/// With the low byte first.
QString fromLowBytes(const Call &call, qsizetype count) {
    QByteArray bytes = bytesOf(call[0]).left(count);
    std::ranges::reverse(bytes);
    return QString::number(unmsblsb(bytes));
}

QString toDoubleWord(const Call &call) {
    QByteArray bytes = tomsblsb(numberUpTo(call[0], 0xFFFFFFFF), 4);
    std::ranges::reverse(bytes);
    return hex(bytes);
}

template<QString (*series)(Store &, Document, const QString &, Draw)>
QString number(const Call &call) {
    const std::optional<Document> document = documentCountedIn(call[0]);
    if (!document) fail(text("沒有此序號欄位: ", "No such counter: ") + call[0]);
    return series(call.desk.shop.store, *document, call[1], call[2] == "1" ? Draw::Take : Draw::Peek);
}

QString repair(const Call &call) {
    const auto choose = [&] {
        return chooseFile(call.desk.parent, {.title = text("選擇需要修復的表格", "Select need to fix table"),
                                             .start = call.desk.shop.folder.path(),
                                             .button = text("選定", "Select"),
                                             .caption = text("表格名稱", "Table name")})
            .value_or(QString());
    };
    return QString::number(
        fixTable(call.desk.shop.messages, call.file(0), call[1] == "1", call[2] == "1", choose));
}

QString faxStep(const Call &call, int result) {
    const QString more = result < 0    ? call.fax.problem
                         : result == 3 ? "njobno " + QString::number(call.fax.njobno)
                                       : "";
    return (QString::number(result) + ' ' + more).trimmed();
}

QString mail(const Call &call) {
    QStringList files = call[4].split(u';', Qt::SkipEmptyParts);
    for (QString &file : files) file = realPath(call.desk.shop.folder, file);
    const bool sent = SendMailByGmail(call.desk.shop, call[0], call[1], call[2], call[3], files.join(u';'));
    return sent ? done() : text("傳送失敗", "Not sent");
}

/// Whether grid lines show is written in the file, so where they have to change a copy is opened. It is
/// write-protected, lest somebody take it for the file itself.
QString openSpreadsheet(const Call &call) {
    const QString file = call.file(0);
    if (call[1] != "1" && call[1] != "2") {
        excelopen(file);
        return done();
    }
    QTemporaryDir folder(temporaryFolder(call.desk.shop).filePath("grid-XXXXXX"));
    const QString copy = folder.filePath(QFileInfo(file).fileName());
    if (!folder.isValid() || !QFile::copy(file, copy) || !setGridLines(copy, call[1] == "1")) {
        excelopen(file);
        return text("完成,格線未變更", "Done; the grid lines are as they were");
    }
    QFile::setPermissions(copy, QFile::ReadOwner);
    excelopen(copy);
    folder.setAutoRemove(false);
    return text("已開啟唯讀副本 ", "A write-protected copy is open: ") + copy;
}

/// Gives the layout the paper size, tray and copies of the reports' printer, as far as it names them.
QString set92pzno(const Call &call) {
    static const QRegularExpression paperOfLayout(R"("paper"\s*:\s*\{[^}]*\})"), notInAName(R"([^\w.-])");
    Shop &shop = call.desk.shop;
    if (shop.settings.is(Setting::prt_copy_paper_to_report, '0'))
        return text("未變更: prt_copy_paper_to_report 是 0", "Unchanged: prt_copy_paper_to_report is 0");
    layoutNamed(shop, call[0]); // tells of one that is missing or wrong
    QString source = QString::fromUtf8(layoutSource(shop, call[0]));
    const QRegularExpressionMatch found = paperOfLayout.match(source);
    if (!found.hasMatch()) return text("未變更: 列印格式沒有 paper", "Unchanged: the layout names no paper");
    const auto printer = shop.devices.openPrinter(shop.devices.reportPrinter.name, call[0]);
    QSizeF size = printer->pageLayout().fullRect(QPageLayout::Millimeter).size();
    QString paper = found.captured();
    // A landscape layout stays landscape.
    const QJsonObject before = QJsonDocument::fromJson(paper.mid(paper.indexOf(u'{')).toUtf8()).object();
    const double width = before["width"].toDouble(), height = before["height"].toDouble();
    if (height > 0 && width > height && width > qRound(size.width()) && size.height() > size.width())
        size.transpose();
    const auto put = [&](const char *key, const QString &value) {
        paper.replace(QRegularExpression(QString(R"("%1"\s*:\s*(?:[\d.]+|"[^"]*"))").arg(key)),
                      QString(R"("%1": %2)").arg(key, value));
    };
    put("width", QString::number(qRound(size.width())));
    put("height", QString::number(qRound(size.height())));
    put("copies", QString::number(std::max(1, shop.devices.reportPrinter.copies)));
    put("source", '"' + queueFacts(printer->printerName()).source.remove(notInAName) + '"');
    writeWholeFile(ownLayout(shop, call[0]),
                   source.replace(found.capturedStart(), found.capturedLength(), paper).toUtf8());
    return done();
}

/// A desktop entry that starts the target without arguments.
QString genlnk(const Call &call) {
    static const QRegularExpression special(R"((["`$\\]))");
    const QString name = call[0].trimmed();
    if (name.isEmpty() || name.contains(u'/')) fail(text("捷徑名稱有誤", "This is no name for a shortcut"));
    QString entry = "[Desktop Entry]\nType=Application\n";
    const auto add = [&](const char *key, QString value) {
        if (!value.isEmpty()) entry += key + ('=' + value.replace("\\", "\\\\").replace("\n", "\\n")) + '\n';
    };
    add("Name", name);
    add("Comment", text("ERP執行捷徑 2005.05.10", "ERP run path 2005.05.10"));
    add("Exec", '"' + call.file(1).replace(special, "\\\\1").replace("%", "%%") + '"');
    add("Icon", call.file(2));
    add("Path", call.file(3));
    const QString file =
        QStandardPaths::writableLocation(QStandardPaths::DesktopLocation) + '/' + name + ".desktop";
    writeWholeFile(file, entry.toUtf8());
    QFile::setPermissions(file, QFile::permissions(file) | QFile::ExeOwner);
    return file;
}

QString writeOnDisplay(const Call &call) {
    const QByteArray bytes = sendlike(call[0], call[1], int(numberUpTo(call[2], 3)));
    call.desk.shop.devices.openPort(int(numberUpTo(call[3], 99)), {})->write(bytes);
    return done();
}

/// Shows the details of an error until a key is pressed.
QString errHandler(const Call &call) {
    call.desk.shop.messages.msgbox(
        QString("DError number: %1\nError message: %2\nLine of code with error: %3\n"
                "Line number of error: %4\nProgram with error: %5")
            .arg(QString::number(call[0].toInt()), call[1], call[2], QString::number(call[4].toInt()),
                 call[3]));
    return done();
}

const struct {
    const char *name;
    const char *arguments; ///< those from the first [ on may be left out
    QString (*run)(const Call &);
} commands[] = {
    {"getbotno2", "COUNTER PREFIX [1]", number<getbotno2>},
    {"getbotno3", "COUNTER PREFIX [1]", number<getbotno3>},
    {"FixTable", "[FILE COPY STEPS]", repair},
    {"setdb_code", "FILE BIG|GB|GB2",
     [](const Call &call) {
         setdb_code(call.file(0), call[1]);
         return done();
     }},
    {"errHandler", "NO TEXT [CODE PRG LINE]", errHandler},
    {"Dec2Word", "NUMBER", [](const Call &call) { return hex(dec2word(int(numberUpTo(call[0], 0xFFFF)))); }},
    {"Word2Dec", "HEX", [](const Call &call) { return QString::number(word2dec(bytesOf(call[0]))); }},
    {"ToMSBLSB", "NUMBER [COUNT]", toBytes},
    {"UnMSBLSB", "HEX", fromBytes},
    {"buf2word", "HEX", [](const Call &call) { return fromLowBytes(call, 2); }},
    {"buf2dword", "HEX", [](const Call &call) { return fromLowBytes(call, 4); }},
    {"num2dword", "NUMBER", toDoubleWord},
    {"MSFaxon", "[SERVER]", [](const Call &call) { return faxStep(call, call.fax.MSFaxon(call[0])); }},
    {"MSFaxSetdoc", "[FILE]",
     [](const Call &call) { return faxStep(call, call.fax.MSFaxSetdoc(call.file(0))); }},
    {"MSFaxsend", "[NAME NUMBER FROM FAX]",
     [](const Call &call) { return faxStep(call, call.fax.MSFaxsend(call[0], call[1], call[2], call[3])); }},
    {"MSFaxoff", "",
     [](const Call &call) {
         call.fax.MSFaxoff();
         return done();
     }},
    {"excelopen", "FILE [1|2]", openSpreadsheet},
    {"wordopen", "FILE",
     [](const Call &call) {
         wordopen(call.file(0));
         return done();
     }},
    {"set92pzno", "LAYOUT", set92pzno},
    {"SendMailByGmail", "FROM TO SUBJECT BODY [FILES]", mail},
    {"genlnk", "NAME TARGET [ICON FOLDER]", genlnk},
    {"sendlike", "UPPER LOWER 1|2|3 PORT", writeOnDisplay},
    {"help", "", [](const Call &) { return LibraryCommands::help(); }},
};
}

std::optional<QString> LibraryCommands::run(const QString &line) {
    const QStringList words = QProcess::splitCommand(line);
    for (const auto &command : commands) {
        if (words.value(0).compare(QLatin1String(command.name), Qt::CaseInsensitive) != 0) continue;
        const qsizetype needed =
            QString(command.arguments).section(u'[', 0, 0).split(u' ', Qt::SkipEmptyParts).size();
        if (words.size() <= needed)
            return text("參數不足: ", "Too few arguments: ") + command.name + ' ' + command.arguments;
        try {
            return command.run({desk, fax, words.mid(1)});
        } catch (const Refusal &refusal) {
            return refusal.text().mid(1);
        }
    }
    return std::nullopt;
}

QString LibraryCommands::help() {
    constexpr int columnWidth = 38;
    QString lines = "SELECT, INSERT, UPDATE, DELETE        SELECT ufixdbf('FILE'), ufixfpt('FILE')\n\n";
    bool left = true;
    for (const auto &command : commands) {
        const QString usage = QString(command.name) + ' ' + command.arguments;
        lines += left ? (usage + ' ').leftJustified(columnWidth) : usage + '\n';
        left = !left;
    }
    return lines.trimmed() + text("\n\n[J] 連線之後:\n", "\n\nAfter [J] has signed on:\n") +
           serverCommandNames().join(", ");
}
