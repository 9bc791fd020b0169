/*
 * Runs and checks JavaScript in a QJSEngine, and converts settings and database rows into values
 * for it. runScript() lets a Watch on a second thread interrupt the engine after the time limit
 * and turns every failure into a ScriptError with file and line. addSettings() and toScript()
 * supply what a script can see, so they are called on the same engine beforehand.
 */
#include "framework/script.h"
#include "base/paths.h"
#include "base/text.h"
#include "core/shop.h"
#include <QFileInfo>
#include <QJSEngine>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace {
/// Interrupts the engine when the time is up before this object goes.
class Watch {
public:
    Watch(QJSEngine &engine, std::chrono::milliseconds limit)
        : m_thread([this, &engine, limit](std::stop_token stop) {
            std::unique_lock lock(m_mutex);
            // The predicate is constantly false, so the wait ends by timeout or by a stop request.
            // The stop request has to be asked for separately, or a script that ended in time
            // would still be interrupted.
            if (m_ended.wait_for(lock, stop, limit, [] { return false; }) || stop.stop_requested()) return;
            engine.setInterrupted(true);
        }) {}

private:
    std::mutex m_mutex;
    std::condition_variable_any m_ended;
    // Must stay the last member: the thread starts when the mutex and the condition exist, and is
    // stopped and joined before they are destroyed.
    std::jthread m_thread;
};

/// The settings strings as scripts see them.
class SettingsReader : public QObject {
    Q_OBJECT
public:
    SettingsReader(const Settings &settings, QObject *parent) : QObject(parent), m_settings(settings) {}
    Q_INVOKABLE QString getmark(int position, int length) const { return read('m', position, length); }
    Q_INVOKABLE QString get2mark(int position, int length) const { return read('2', position, length); }
    Q_INVOKABLE QString getNmark(const QString &string, int position, int length) const {
        // Just the first letter counts, in lower case: "Mark" reads string 'm'.
        return read(string.left(1).toLower().toLatin1().constData()[0], position, length);
    }

private:
    QString read(char string, int position, int length) const {
        QString text = m_settings.getNmark(string, position, length);
        for (const Setting setting : Settings::secrets()) {
            const SettingPlace &secret = Settings::place(setting);
            // Blanks each character that falls within a secret setting and keeps the length, so
            // the others stay in place. For a secret at position 10 with width 4, reading 5
            // characters from position 8 blanks the last three.
            for (int i = 0; secret.string == string && i < text.size(); ++i)
                if (position + i >= secret.position && position + i < secret.position + secret.width)
                    text[i] = u' ';
        }
        return text;
    }
    const Settings &m_settings;
};

/// Entries of a trace are "function:line:column:file".
QString lineIn(const QStringList &trace, const QString &file) {
    // Takes the first entry that belongs to the file: "total:12:5:list.js" gives "12" for
    // "list.js".
    for (const QString &entry : trace)
        if (entry.endsWith(file)) return entry.section(':', 1, 1);
    return {};
}

ScriptError error(const QString &file, const QString &line, const QJSValue &what) {
    return ScriptError(text("%1 第 %2 行：%3", "%1, line %2: %3").arg(file, line, what.toString()),
                       line.toInt());
}
}

QJSValue runScript(QJSEngine &engine, const QString &script, const QString &file,
                   std::chrono::milliseconds limit) {
    const QString name = QFileInfo(file).fileName();
    QStringList trace;
    QJSValue result;
    {
        // The block ends the watch before the flag is read, so it can't interrupt the engine
        // afterwards.
        const Watch watch(engine, limit);
        result = engine.evaluate(script, name, 1, &trace);
    }
    const bool stopped = engine.isInterrupted();
    // The flag would otherwise stop the next script on this engine too.
    engine.setInterrupted(false);
    if (stopped)
        throw ScriptError(text("程式 %1 執行過久,已停止", "%1 took too long and was stopped").arg(name));
    // The trace is filled when something was thrown, which also catches values that aren't errors,
    // as in "throw 5". An error object given as the last value counts as a failure as well.
    if (!result.isError() && trace.isEmpty()) return result;
    QString line = result.isError() ? result.property("lineNumber").toString() : QString();
    if (const QString traced = lineIn(trace, name); !traced.isEmpty()) line = traced;
    throw error(name, line, result);
}

void checkScript(const QString &script, const QString &file) {
    QJSEngine engine;
    const QString name = QFileInfo(file).fileName();
    // The whole text is parsed before the first statement runs, so a syntax error comes back as an
    // error, while a correct script stops at once with the number 0. Being on the same line, the
    // addition leaves the line numbers unchanged.
    const QJSValue result = engine.evaluate("throw 0;" + script, name);
    if (result.isError()) throw error(name, result.property("lineNumber").toString(), result);
}

QString findScript(const Shop &shop, const QString &name) {
    return findFile(shop.folder.filePath("prg"), name + ".js");
}

QString shownPath(const Shop &shop, const QString &file) {
    return QDir::toNativeSeparators(shop.folder.relativeFilePath(file));
}

QString readScript(const QString &name) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error((name + ": " + file.errorString()).toStdString());
    return QString::fromUtf8(file.readAll());
}

void addSettings(QJSEngine &engine, const Settings &settings) {
    // The engine is the reader's parent, so the reader lives as long as the engine. It refers to
    // the settings without copying them, so they must outlive it.
    const QJSValue reader = engine.newQObject(new SettingsReader(settings, &engine));
    for (const char *name : {"getmark", "get2mark", "getNmark"})
        engine.globalObject().setProperty(name, reader.property(name));
}

QJSValue toScript(QJSEngine &engine, const Row &row) {
    QJSValue object = engine.newObject();
    for (int i = 0; i < row.size(); ++i) {
        const Value &value = row.at(i);
        // Relies on the order of Value::Kind: kinds from Number on become JavaScript numbers,
        // those before it become text.
        const bool number = value.kind() >= Value::Kind::Number;
        object.setProperty(QString::fromStdString(row.name(i)),
                           number ? QJSValue(value.number().text().toDouble()) : QJSValue(value.text()));
    }
    return object;
}

QJSValue toScript(QJSEngine &engine, const Rows &rows) {
    QJSValue array = engine.newArray(uint(rows.size()));
    for (size_t i = 0; i < rows.size(); ++i) array.setProperty(quint32(i), toScript(engine, rows[i]));
    return array;
}

#include "script.moc"
