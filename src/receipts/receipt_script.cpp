#include "receipts/receipt_script.h"
#include "base/big5.h"
#include "core/devices.h"
#include "core/hidden_fields.h"
#include "core/shop.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include <QJSEngine>

namespace {
/// The printer as a script sees it.
class ScriptPort : public QObject {
    Q_OBJECT
public:
    ScriptPort(BytePort &port, QObject *parent) : QObject(parent), m_port(port) {}

    /// A text, sent in Big5, or an array of bytes for the printer's own commands.
    Q_INVOKABLE void write(const QJSValue &data) {
        QByteArray bytes;
        if (data.isArray())
            for (quint32 i = 0; i < data.property("length").toUInt(); ++i)
                bytes += char(data.property(i).toUInt());
        else
            bytes = big5::encode(data.toString());
        try {
            m_port.write(bytes);
        } catch (const DeviceError &error) { // must not fly through the engine
            problem = error.text();
            qjsEngine(this)->throwError(problem);
        }
    }
    QString problem;

private:
    BytePort &m_port;
};
}

void printWithScript(const Shop &shop, const QString &name, const QString &usual, BytePort &port,
                     const Rows &lines, const Row &values) {
    QJSEngine engine;
    addLibrary(engine, shop);
    auto *writer = new ScriptPort(port, &engine);
    engine.globalObject().setProperty("port", engine.newQObject(writer));
    engine.globalObject().setProperty("lines", toScript(engine, withoutHiddenFields(shop, lines)));
    engine.globalObject().setProperty("values",
                                      toScript(engine, withoutHiddenFields(shop, {values}).front()));

    QString file = findScript(shop, name);
    if (file.isEmpty()) file = ":/prg/" + usual + ".js";
    try {
        runScript(engine, readScript(file), file, std::chrono::seconds(30));
    } catch (const ScriptError &) {
        if (writer->problem.isEmpty()) throw;
        throw DeviceError(writer->problem);
    }
}

#include "receipt_script.moc"
