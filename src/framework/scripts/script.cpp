/*
 * Runs JavaScript under a time limit that can be paused, and carries functions, values and errors
 * between C++ and the engine. runScript() sets up a Watch and leaves its address in a property of
 * the engine, where offTheClock() finds it when a called function needs time that shouldn't count.
 * Functions come in through addFunctions(); guarded() turns their exceptions into script errors,
 * which runScript() reports as a ScriptError if the script doesn't catch them. toScript() and
 * fromScript() convert values in each direction.
 */
#include "framework/scripts/script.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/search_path.h"
#include "core/shop.h"
#include <QFileInfo>
#include <QJSEngine>
#include <QMetaMethod>
#include <QScopeGuard>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace {
/// Interrupts the engine when the time limit passes while this object lives.
class Watch {
public:
    Watch(QJSEngine &engine, std::chrono::milliseconds limit)
        : m_engine(engine)
        , m_thread([this, limit](std::stop_token stop) {
            std::unique_lock lock(m_mutex);
            // Each timeout is followed by another full wait if the clock is paused or was paused
            // since the last one. With a limit of 5 seconds and a pause from 4 to 12, the waits
            // end at 5, 10, 15 and 20, and the engine is interrupted at 20.
            do m_ended.wait_for(lock, stop, limit, [] { return false; });
            while (!stop.stop_requested() && (paused || renewed.exchange(false)));
            if (!stop.stop_requested()) m_engine.setInterrupted(true);
        }) {
        engine.setProperty("watch", QVariant::fromValue<void *>(this));
    }
    // Clears the address before the members go, so that offTheClock() finds no watch that has
    // ended.
    ~Watch() { m_engine.setProperty("watch", {}); }
    // Gives null when no script is running under a watch.
    static Watch *of(const QJSEngine &engine) {
        return static_cast<Watch *>(engine.property("watch").value<void *>());
    }

    // Written by the thread that runs the script and read by the watching thread, hence atomic.
    std::atomic<bool> paused = false, renewed = false;

private:
    QJSEngine &m_engine;
    std::mutex m_mutex;
    std::condition_variable_any m_ended;
    // Declared last, so that it starts after the flags and the mutex exist and is joined before
    // they are destroyed.
    std::jthread m_thread;
};

/// Entries of a trace are "function:line:column:file".
QString lineIn(const QStringList &trace, const QString &file) {
    for (const QString &entry : trace)
        if (entry.endsWith(file)) return entry.section(':', 1, 1);
    return {};
}

/// The engine's messages are English. They follow our own text, because they name the variable or the
/// character that is wrong.
QString described(const QJSValue &thrown) {
    // A script may throw a plain value, such as a text, which is shown as it is.
    if (!thrown.isError()) return thrown.toString();
    const QString message = thrown.property("message").toString();
    const auto with = [&](const char *kind) {
        return usesEnglish() ? message : kind + (" (" + message + ')');
    };
    // A message with Chinese characters is already readable and gets no text in front. Others do:
    // "x is not defined" becomes "用了沒有定義的名稱 (x is not defined)".
    if (std::ranges::any_of(message, [](QChar c) { return c.script() == QChar::Script_Han; })) return message;
    switch (thrown.errorType()) {
    case QJSValue::SyntaxError: return with("語法有誤");
    case QJSValue::ReferenceError: return with("用了沒有定義的名稱");
    case QJSValue::TypeError: return with("此值不能這樣使用");
    case QJSValue::RangeError: return with("超出範圍");
    default: return message;
    }
}

ScriptError error(const QString &file, const QString &line, const QJSValue &what) {
    return ScriptError(text("%1 第 %2 行：%3", "%1, line %2: %3").arg(file, line, described(what)),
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
        // The short name is what the trace entries end with, so lineIn() must search for this same
        // name.
        result = engine.evaluate(script, name, 1, &trace);
    }
    const bool stopped = engine.isInterrupted();
    // Reset before any throw, so that the engine can run another script.
    engine.setInterrupted(false);
    if (stopped)
        throw ScriptError(text("程式 %1 執行過久,已停止", "%1 took too long and was stopped").arg(name));
    if (!result.isError() && trace.isEmpty()) return result;
    QString line = result.isError() ? result.property("lineNumber").toString() : QString();
    // The trace names the line reached in this file and is preferred; the error's own line number
    // serves when the trace has no entry for it.
    if (const QString traced = lineIn(trace, name); !traced.isEmpty()) line = traced;
    throw error(name, line, result);
}

void checkScript(const QString &script, const QString &file) {
    QJSEngine engine;
    const QString name = QFileInfo(file).fileName();
    // The leading throw keeps the script from running, yet all of it is parsed first. Its 0 isn't
    // an error object, so isError() is true just for a text that can't be parsed.
    const QJSValue result = engine.evaluate("throw 0;" + script, name);
    if (result.isError()) throw error(name, result.property("lineNumber").toString(), result);
}

void addFunctions(QJSEngine &engine, QObject *object) {
    const QJSValue library = engine.newQObject(object);
    const QMetaObject &functions = *object->metaObject();
    // Starting at methodOffset() leaves out what the class inherits, such as deleteLater(). Each
    // function becomes a global name that scripts call without an object.
    for (int i = functions.methodOffset(); i < functions.methodCount(); ++i) {
        const QString name = functions.method(i).name();
        engine.globalObject().setProperty(name, library.property(name));
    }
}

// Wraps the body of a function called from a script, so that a C++ exception doesn't travel
// through the engine's own frames. The script sees an error it can catch.
void guarded(QJSEngine &engine, const std::function<void()> &steps) try {
    steps();
} catch (const std::exception &problem) {
    qWarning("%s", problem.what());
    engine.throwError(inWords(problem));
}

void offTheClock(QJSEngine &engine, const std::function<void()> &steps) {
    Watch *watch = Watch::of(engine);
    if (!watch) return steps();
    watch->paused = true;
    // The guard restarts the clock even if the steps throw.
    const auto back = qScopeGuard([watch] {
        // Set before the pause ends: the other way round, a timeout between the two lines would
        // find neither flag and interrupt the script.
        watch->renewed = true;
        watch->paused = false;
    });
    steps();
}

QString findScript(const Shop &shop, const QString &name) { return findOnPath(shop, name + ".js", "prg"); }

QString shownPath(const Shop &shop, const QString &file) { return shop.folder.relativeFilePath(file); }

QString readScript(const QString &name) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly)) throw ScriptError(text("%1 無法讀取", "%1 can't be read").arg(name));
    return QString::fromUtf8(file.readAll());
}

ScriptError noSuchField(const QString &table, const QString &field) {
    return ScriptError(text("沒有此欄位: %1.%2", "no field %1.%2").arg(table, field.trimmed()));
}

QJSValue toScript(const Value &value) {
    // Depends on Number standing before the other numeric kinds in Value::Kind; whatever comes
    // earlier is passed as text.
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

Value fromScript(const QJSValue &value, bool isDate) {
    if (value.isUndefined() || value.isNull()) return {};
    // Rounding to fixed places removes the noise of binary fractions: with two places, 0.1 + 0.2
    // arrives as 0.30 and not as 0.30000000000000004.
    if (value.isNumber()) return Decimal::from(QString::number(value.toNumber(), 'f', Decimal::places));
    const QDate date = isDate ? QDate::fromString(value.toString(), Qt::ISODate) : QDate();
    // A text that isn't a valid ISO date stays text, even for a date field.
    return date.isValid() ? Value(date) : Value(value.toString());
}
