#include "framework/script.h"
#include "base/text.h"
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
    throw ScriptError(text("%1 第 %2 行：%3", "%1, line %2: %3").arg(name, line, result.toString()));
}

void checkScript(const QString &script, const QString &file) {
    QJSEngine engine;
    const QJSValue result = engine.evaluate("throw 0;" + script, QFileInfo(file).fileName());
    if (result.isError())
        throw ScriptError(text("%1 第 %2 行：%3", "%1, line %2: %3")
                              .arg(QFileInfo(file).fileName(), result.property("lineNumber").toString(),
                                   result.toString()));
}
