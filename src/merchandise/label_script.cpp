#include "merchandise/label_script.h"
#include "core/devices.h"
#include "core/shop.h"
#include "devices/label_printers.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include <QJSEngine>
#include <QRegularExpression>

namespace {
/// The printer's library as a script sees it. It is loaded with the first call.
class ScriptPrinter : public QObject {
    Q_OBJECT
public:
    ScriptPrinter(Devices &devices, const QString &library, const QString &printer, QObject *parent)
        : QObject(parent)
        , m_devices(devices)
        , m_name(library)
        , m_printer(printer) {}

    Q_INVOKABLE int call(const QString &function, const QVariantList &values) try {
        checkTarget(function, values);
        std::vector<MakerLibrary::Argument> arguments;
        for (const QVariant &value : values) {
            if (value.typeId() == QMetaType::QString)
                arguments.emplace_back(value.toString());
            else
                arguments.emplace_back(value.toInt());
        }
        if (!m_library) m_library = m_devices.openLibrary(m_name);
        return m_library->call(function.toLatin1(), arguments);
    } catch (const std::exception &error) { // must not fly through the engine
        qjsEngine(this)->throwError(QString::fromUtf8(error.what()));
        return 0;
    }

private:
    /// Two functions name what the library writes to, which mustn't be any file that the script likes.
    void checkTarget(const QString &function, const QVariantList &values) const {
        static const QRegularExpression printFileOrAddress(R"(\A([\w-]+\.prn|[\d.:]*)\z)"),
            port(R"(\A(?i:(LPT|COM)\d+:?|USB\d*|\d+)\z)");
        const auto isText = [&](int at) { return values.value(at).typeId() == QMetaType::QString; };
        const QString first = values.value(0).toString(), second = values.value(1).toString();
        if (function == "A_CreatePrn" && !(isText(1) && printFileOrAddress.match(second).hasMatch()))
            throw ScriptError("A_CreatePrn: 檔名須為 NAME.prn,不含資料夾");
        if (function == "openport" && !(isText(0) && (first == m_printer || port.match(first).hasMatch())))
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
    const QJSValue printer =
        engine.newQObject(new ScriptPrinter(shop.devices, library.name, labels.printer, &engine));
    const QJSValue bind = engine.evaluate("(printer, name) => (...values) => printer.call(name, values)");
    for (const QString &function : library.functions)
        engine.globalObject().setProperty(function, bind.call({printer, function}));
    runScript(engine, readScript(file), file, std::chrono::seconds(60));
}

#include "label_script.moc"
