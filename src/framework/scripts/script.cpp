#include "framework/scripts/script.h"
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
            if (m_ended.wait_for(lock, stop, limit, [] { return false; }) || stop.stop_requested()) return;
            engine.setInterrupted(true);
        }) {}

private:
    std::mutex m_mutex;
    std::condition_variable_any m_ended;
    std::jthread m_thread;
};

/// Entries of a trace are "function:line:column:file".
QString lineIn(const QStringList &trace, const QString &file) {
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
        const Watch watch(engine, limit);
        result = engine.evaluate(script, name, 1, &trace);
    }
    const bool stopped = engine.isInterrupted();
    engine.setInterrupted(false);
    if (stopped)
        throw ScriptError(text("程式 %1 執行過久,已停止", "%1 took too long and was stopped").arg(name));
    if (!result.isError() && trace.isEmpty()) return result;
    QString line = result.isError() ? result.property("lineNumber").toString() : QString();
    if (const QString traced = lineIn(trace, name); !traced.isEmpty()) line = traced;
    throw error(name, line, result);
}

void checkScript(const QString &script, const QString &file) {
    QJSEngine engine;
    const QString name = QFileInfo(file).fileName();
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

QJSValue toScript(const Value &value) {
    if (value.kind() < Value::Kind::Number) return value.text();
    return value.number().text().toDouble();
}

QJSValue toScript(QJSEngine &engine, const Row &row) {
    QJSValue object = engine.newObject();
    for (int i = 0; i < row.size(); ++i)
        object.setProperty(QString::fromStdString(row.name(i)), toScript(row.at(i)));
    return object;
}

QJSValue toScript(QJSEngine &engine, const Rows &rows) {
    QJSValue array = engine.newArray(uint(rows.size()));
    for (size_t i = 0; i < rows.size(); ++i) array.setProperty(quint32(i), toScript(engine, rows[i]));
    return array;
}
