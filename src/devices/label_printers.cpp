/*
 * Turns finished label rows into print jobs along two roads: calls into a maker's library, or a
 * Big5 data file for a separate program. sendLabels() copies the rows into Labels and picks the
 * road by settings.method; a library is opened only in the branches that drive one. The functions
 * that drive a library frame their labels between an opening and a closing call, so the order of
 * their calls matters. The others write their file first and, except for toCsv(), then start the
 * program without waiting for it.
 */
#include "devices/label_printers.h"
#include "base/big5.h"
#include "base/paths.h"
#include "base/whole_file.h"
#include "core/devices.h"
#include "core/shop.h"
#include "core/temporary_folder.h"
#include <QProcess>
#include <QStandardPaths>

namespace {
const QString arial = "Arial", ming = "細明體";

/// What a printer is told of one row.
struct Label {
    // sendLabels() fills these by position. As they are all texts, the compiler won't notice if
    // two change places, so keep this order and that of the braces there the same.
    QString code, name, barcode, price, spec, size, supplier;
    QString fourDigits; ///< the count
    // 0 to 9999 where labelRow() made the row.
    int count;

    QString offer() const { return "售價" + price; }
};
using Labels = std::vector<Label>;

// A_Print_Out has to come before the next label's fields are placed, or they would land on the
// same label.
void toArgox(MakerLibrary &printer, const Labels &labels) {
    printer.call("A_CreatePrn", {1, "bacode.prn"});
    printer.call("A_Set_Darkness", {10});
    for (const Label &label : labels) {
        printer.call("A_Prn_Text_TrueType_W",
                     {60, 62, 25, 11, arial, 1, 10, 0, 0, 0, "AB1", label.offer(), 1});
        printer.call("A_Prn_Text_TrueType", {8, 9, 25, arial, 1, 10, 0, 0, 0, "AB2", label.code, 1});
        printer.call("A_Prn_Text_TrueType", {8, 1, 20, arial, 1, 10, 0, 0, 0, "AB3", label.name, 1});
        // The letters go as numbers, 'A' as 65, since the function takes them as characters; a
        // text would arrive as an address.
        printer.call("A_Prn_Barcode", {10, 22, 1, int('A'), 2, 6, 30, int('N'), 0, label.barcode}); // Code 39
        printer.call("A_Print_Out", {1, 1, label.count, 1});
    }
    printer.call("A_ClosePrn");
}

// The port stays open for the whole run, while each label is a job of its own with its full set-up
// and count.
void toGodex(MakerLibrary &printer, const QString &port, const Labels &labels) {
    const auto send = [&](const QString &command) { printer.call("sendcommand", {command}); };
    printer.call("openport", {port});
    for (const Label &label : labels) {
        printer.call("beginjob", {30, 5, 2, 0, 3, 0}); // height, darkness, speed, paper, gap, black mark
        // ^L has to stay last: it opens the label's fields, and the E below closes them.
        for (const char *setUp : {"^Q30,3", "^W50", "^H10", "^S4", "^AT", "^C1", "^R0", "~Q+0", "^O0", "^D0",
                                  "^E12", "~R200", "^L"})
            send(setUp);
        send("^P" + QString::number(label.count));
        // The barcode is the tail of a raw command: 12345 gives BA,24,126,2,4,58,0,1,12345.
        send("BA,24,126,2,4,58,0,1," + label.barcode); // Code 39
        printer.call("ecTextOut", {26, 94, 28, ming, label.name});
        printer.call("ecTextOut", {24, 60, 28, ming, label.code});
        printer.call("ecTextOut", {218, 26, 28, ming, label.offer()});
        send("E");
        printer.call("endjob");
    }
    printer.call("closeport");
}

// setup, barcode and printlabel take their numbers as texts, windowsfont takes them as integers.
// Keep the kinds: a library gets bare machine words, so an integer where it expects a text would
// be read as an address.
void toTsc(MakerLibrary &printer, const QString &port, const Labels &labels) {
    printer.call("openport", {port});
    for (const Label &label : labels) {
        // Width, height, speed, density, sensor, gap and its offset.
        printer.call("setup", {"32", "25", "2", "10", "0", "2", "0"});
        // Without this the fields of the label before would be printed again under the new ones.
        printer.call("clearbuffer");
        printer.call("barcode", {"25", "25", "128", "60", "1", "0", "1", "2", label.barcode});
        printer.call("windowsfont", {25, 105, 25, 0, 0, 0, ming, label.name});
        printer.call("windowsfont", {25, 0, 25, 0, 0, 0, arial, label.code});
        printer.call("windowsfont", {25, 130, 25, 0, 0, 0, arial, label.offer()});
        // One set in label.count copies: for 3 labels the arguments are 1 and 3.
        printer.call("printlabel", {"1", QString::number(label.count)});
    }
    printer.call("closeport");
}

/// Writes the file in Big5, over that of the last run. Gives its full path.
QString writeDataFile(const Shop &shop, const QString &name, const QStringList &lines) {
    WholeFile file(temporaryFolder(shop).absoluteFilePath(name));
    // The last line is ended too: a and b become a, CR LF, b, CR LF. No lines give an empty file,
    // not a lone line end.
    const QByteArray bytes =
        lines.isEmpty() ? QByteArray() : big5::encode(lines.join("\r\n") + QString("\r\n"));
    if (!file.put(bytes)) throw DeviceError("無法寫入檔案 " + file.fileName() + "：" + file.errorString());
    return file.fileName();
}

/// Looks in the shop's folder, and where the system keeps its programs.
QString findProgram(const Shop &shop, const QString &name) {
    QString program =
        QStandardPaths::findExecutable(QFileInfo(realPath(shop.folder, name)).absoluteFilePath());
    // findExecutable() checks an absolute path as it stands, but searches the PATH for a bare
    // name. So a copy in the shop's folder wins over an installed one.
    if (program.isEmpty()) program = QStandardPaths::findExecutable(name);
    if (program.isEmpty()) throw DeviceError("找不到條碼機的程式 " + name + ",請先安裝");
    return program;
}

// Success means only that the program started; whether it prints isn't known here. It runs in the
// shop's folder, from which relative arguments such as GLABEL.INI count.
void start(const Shop &shop, const QString &program, const QStringList &arguments) {
    if (!QProcess::startDetached(program, arguments, shop.folder.path()))
        throw DeviceError("無法啟動條碼機的程式 " + program);
}

// One line for a label, in columns of fixed width without separators. With the usual lengths it
// has 25 + 40 + 14 + 4 + 20 + 110 = 213 bytes. The last 110 hold the supplier in 10 and blanks for
// the four fields named below.
void toSato(const Shop &shop, const LabelSettings &settings, const Labels &labels) {
    constexpr int blankFields = 30 + 20 + 20 + 30; // sgoodno, udcname1, udcname2, lotno
    QStringList lines;
    for (const Label &label : labels)
        lines << big5::padded(label.barcode, settings.barcodeLength) +
                     big5::padded(label.name, settings.nameLength) +
                     label.price.rightJustified(settings.priceLength) + label.fourDigits +
                     big5::padded(label.code, 20) + big5::padded(label.supplier, 10 + blankFields);
    const QString file = writeDataFile(shop, "barcode.txt", lines);
    start(shop, findProgram(shop, "HTCLE"), {"GLABEL.INI", file});
}

void toCsv(const Shop &shop, const Labels &labels) {
    // Quotes keep a comma in a name from splitting the field, and a quote inside is doubled: 6"
    // pipe becomes "6"" pipe".
    const auto quoted = [](QString text) { return '"' + text.replace(u'"', "\"\"") + '"'; };
    QStringList lines{"gbarcode,goodname,listprice,pnw"};
    for (const Label &label : labels)
        lines << QStringList{quoted(label.barcode), quoted(label.name), label.price, quoted(label.fourDigits)}
                     .join(u',');
    // The file is written before the box is shown, so a failed write throws and doesn't report
    // success.
    shop.messages.msgbox("W轉檔完成,檔名:" + writeDataFile(shop, "barcode.CSV", lines));
}

void toWincode(const Shop &shop, const Labels &labels) {
    // Fields go without quotes here, so quotes are dropped and commas become blanks: 6" pipe,red
    // gives 6 pipe red. The barcode is passed as it is, because isPrintable() refuses both
    // characters for this method.
    const auto bare = [](QString text) { return text.remove(u'"').replace(u',', u' '); };
    QStringList lines{"gbarcode,goodname,listprice,spec,pnw"};
    for (const Label &label : labels)
        lines << QStringList{label.barcode, bare(label.name), label.price, bare(label.spec), label.fourDigits}
                     .join(u',');
    const QString file = writeDataFile(shop, "barcode.CSV", lines);
    const QString program =
        findProgram(shop, R"(C:\Program Files (x86)\WINCODE Technology\WinLabel\WinLabel.exe)");
    // Told only once the file is written and the program found, as a failure of either throws
    // before.
    shop.messages.msgbox("S轉檔完成,檔名:" + file);
    start(shop, program, {"-s", R"(-Frpt\gbarcode.wlf)"});
}
}

// The letters follow the arguments of the calls above in number, order and kind, so change both
// together. Methods without a library fall to the default and get an empty name.
LabelLibrary labelLibrary(LabelMethod method) {
    switch (method) {
    case LabelMethod::Argox:
        return {"WINPPLA.dll",
                {{"A_CreatePrn", "nt"},
                 {"A_Prn_Text_TrueType", "nnntnnnnnttn"},
                 {"A_Prn_Text_TrueType_W", "nnnntnnnnnttn"},
                 {"A_Prn_Barcode", "nnnnnnnnnt"},
                 {"A_Set_Darkness", "n"},
                 {"A_Print_Out", "nnnn"},
                 {"A_ClosePrn", ""}}};
    case LabelMethod::Godex:
        return {"ezweb.dll",
                {{"openport", "t"},
                 {"beginjob", "nnnnnn"},
                 {"sendcommand", "t"},
                 {"ecTextOut", "nnntt"},
                 {"endjob", ""},
                 {"closeport", ""}}};
    case LabelMethod::Tsc:
        return {"tsclib.dll",
                {{"openport", "t"},
                 {"setup", "ttttttt"},
                 {"clearbuffer", ""},
                 {"barcode", "ttttttttt"},
                 {"windowsfont", "nnnnnntt"},
                 {"printlabel", "tt"},
                 {"closeport", ""}}};
    default: return {};
    }
}

void sendLabels(Shop &shop, const LabelSettings &settings, const Rows &rows) {
    using enum LabelMethod;
    // Both pass this name to openport. It is asked for before a library is opened.
    if ((settings.method == Godex || settings.method == Tsc) && settings.printer.isEmpty())
        throw Refusal("W參數設定之條碼機名稱位設定!");
    Labels labels;
    for (const Row &row : rows)
        labels.push_back({row["goodno"].text(), row["goodname"].text(), row["gbarcode"].text(),
                          settings.price(row["listprice"].number()), row["spec"].text(), row["size1"].text(),
                          row["supno"].text(), row["pnw"].text(), int(row["nw"].integer())});
    // Called only in the branches that need it, so the other methods work without a maker's
    // library. The temporary pointer lasts for the whole return statement, which keeps the library
    // object alive until printing is done.
    const auto library = [&] { return shop.devices.openLibrary(labelLibrary(settings.method).name); };
    switch (settings.method) {
    case Sato: return toSato(shop, settings, labels);
    case Argox: return toArgox(*library(), labels);
    case Godex: return toGodex(*library(), settings.printer, labels);
    case Csv: return toCsv(shop, labels);
    case Tsc: return toTsc(*library(), settings.printer, labels);
    case Wincode: return toWincode(shop, labels);
    case LabelView:
    case Brother: throw Refusal("W此標籤軟體只能在 Windows 上使用,本系統無法使用,請調整參數");
    // Takes Layout and None, and also numbers that are no method, since the setting's number is
    // cast to the enum as it is.
    default: throw Refusal("W參數設定之服務程式有誤,請調整參數!");
    }
}
