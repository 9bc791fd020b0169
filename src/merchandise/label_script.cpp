/*
 * Lets an installation's JavaScript drive a label printer's library. runLabelScript fills the
 * engine's global object with the choice, the settings and the rows, then adds one function for
 * each entry in the library's function list. Such a function hands its name, its parameter letters
 * and the script's values to ScriptPrinter, which checks them, opens the library if need be and
 * makes the call. The globals must be in place before the script runs, since its top-level code
 * uses them at once.
 */
#include "merchandise/label_script.h"
#include "core/attempt.h"
#include "core/devices.h"
#include "core/shop.h"
#include "devices/label_printers.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include <QJSEngine>
#include <QLocale>
#include <QRegularExpression>

namespace {
using Arguments = std::vector<MakerLibrary::Argument>;

/// What a script hands over, as the function takes it. A library would read a number in the place of a text
/// as an address, and a missing argument from wherever it may be.
Arguments argumentsFor(const QString &function, const QString &parameters, const QVariantList &values) {
    // `parameters` holds one letter for each parameter: `t` marks a text, another letter a whole
    // number. A string of three letters with two values is refused here, which also keeps the
    // index into `parameters` below in range.
    if (values.size() != parameters.size())
        throw ScriptError(QString("%1: 須有%2個參數").arg(function).arg(parameters.size()));
    Arguments arguments;
    for (const QVariant &value : values) {
        // Each pass adds exactly one argument, so the size so far is the index of the value in
        // hand. The error message adds 1 to count from one.
        const bool wantsText = parameters[qsizetype(arguments.size())] == u't';
        const int type = value.typeId();
        // The shortest fixed notation writes 3.0 as "3", which passes as a whole number, and 2.5
        // as "2.5", on which toInt fails. It also keeps a large number out of exponent notation
        // when it is handed over as text.
        const QString written = type == QMetaType::Double
                                    ? QString::number(value.toDouble(), 'f', QLocale::FloatingPointShortest)
                                    : value.toString();
        bool whole = false;
        const int number = written.toInt(&whole);
        // Digits in a text serve as a number, so "12" becomes 12, and a number serves as a text.
        // Booleans, null and lists fail on their type, whatever toString makes of them.
        if ((type != QMetaType::QString && type != QMetaType::Int && type != QMetaType::Double) ||
            !(wantsText || whole))
            throw ScriptError(
                QString("%1: 第%2個參數須為%3")
                    .arg(function, QString::number(arguments.size() + 1), wantsText ? "文字" : "整數"));
        if (wantsText)
            arguments.emplace_back(written);
        else
            arguments.emplace_back(number);
    }
    return arguments;
}

/// The printer's library as a script sees it. It is loaded with the first call.
class ScriptPrinter : public QObject {
    Q_OBJECT
public:
    ScriptPrinter(Devices &devices, const QString &library, const QString &printer, QObject *parent)
        : QObject(parent)
        , m_devices(devices)
        , m_name(library)
        , m_printer(printer) {}

    // The try block spans the whole body, so a refused argument, a refused target and a library
    // that won't open all become an error inside the script. The 0 only satisfies the return type.
    Q_INVOKABLE int call(const QString &function, const QString &parameters, const QVariantList &values) try {
        const Arguments arguments = argumentsFor(function, parameters, values);
        checkTarget(function, values);
        // Opened after both checks, so a refused call loads nothing. If opening throws, m_library
        // stays empty and the next call tries again.
        if (!m_library) m_library = m_devices.openLibrary(m_name);
        return m_library->call(function.toLatin1(), arguments);
    } catch (const std::exception &error) { // must not fly through the engine
        qjsEngine(this)->throwError(inWords(error));
        return 0;
    }

private:
    /// Two functions name what the library writes to, which mustn't be any file that the script likes.
    void checkTarget(const QString &function, const QVariantList &values) const {
        // The anchors tie each pattern to the whole text. A print file has no room for a slash or
        // a second dot, and the other branch also accepts an empty text. For ports "com3:" passes,
        // as LPT and COM ignore case, while USB must be in capitals.
        static const QRegularExpression printFileOrAddress(R"(\A([\w-]+\.prn|[\d.:]*)\z)"),
            port(R"(\A(?i:(LPT|COM)\d+:?|USB\d*|\d+)\z)");
        // value() gives an empty text where the list is shorter, so functions without parameters
        // can pass through here too.
        const QString first = values.value(0).toString(), second = values.value(1).toString();
        if (function == "A_CreatePrn" && !printFileOrAddress.match(second).hasMatch())
            throw ScriptError("A_CreatePrn: 檔名須為 NAME.prn,不含資料夾");
        if (function == "openport" && first != m_printer && !port.match(first).hasMatch())
            throw ScriptError("openport: 須為設定的條碼印表機,或 LPT1、COM1、USB 這類連接埠");
    }

    Devices &m_devices;
    const QString m_name, m_printer;
    std::unique_ptr<MakerLibrary> m_library;
};
}

void runLabelScript(const Shop &shop, const QString &file, const Row &choice, const Rows &rows) {
    QJSEngine engine;
    addLibrary(engine, shop);
    const LabelSettings labels(shop.settings);
    // The script counts its choices from 1, the settings from 0: a stored format of 0 arrives as
    // nRpttype 1. The same shift applies to nBartype and nSertype.
    const std::pair<const char *, Value> known[] = {
        {"cBgoodno", choice["xbgoodno"].text()},
        {"cEgoodno", choice["xegoodno"].text()},
        {"cKindno", choice["kindno"].text()},
        {"nPcount", choice["nw"].integer()},
        {"cItradeno", choice["tradeno"].text()},
        {"nBartype", shop.settings.number(Setting::label_barcode_source) + 1},
        {"nSertype", int(labels.method) + 1},
        {"nRpttype", labels.format + 1},
        {"nBarcodelen", labels.barcodeLength},
        {"nGnamelen", labels.nameLength},
        {"nListplen", labels.priceLength},
        {"nSpeclen", labels.specLength},
        {"nSizelen", labels.sizeLength},
        {"cBarcode_Printer_name", labels.printer},
        {"cQtydec", shop.settings.text(Setting::sys_qty_decimals)},
        {"cPridec", shop.settings.text(Setting::sys_price_decimals)},
        {"cAmodec", shop.settings.text(Setting::sys_amount_decimals)}};
    for (const auto &[name, value] : known) engine.globalObject().setProperty(name, toScript(value));
    engine.globalObject().setProperty("rows", toScript(engine, rows));

    const LabelLibrary library = labelLibrary(labels.method);
    // The engine is given as parent so that the object, and the library it holds, live until the
    // engine goes and aren't left to the script's garbage collector.
    const QJSValue printer =
        engine.newQObject(new ScriptPrinter(shop.devices, library.name, labels.printer, &engine));
    // Calling `bind` fixes one name with its parameter letters and returns the function that the
    // script sees. The rest parameter gathers what the script passes, so f(1, "x") becomes
    // printer.call("f", parameters, [1, "x"]).
    const QJSValue bind = engine.evaluate(
        "(printer, name, parameters) => (...values) => printer.call(name, parameters, values)");
    for (const auto &[name, parameters] : library.functions)
        engine.globalObject().setProperty(name, bind.call({printer, name, parameters}));
    runScript(engine, readScript(file), file, std::chrono::seconds(60));
}

#include "label_script.moc"
