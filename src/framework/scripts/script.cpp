#include "framework/scripts/script.h"
#include "base/stopped.h"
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
            do m_ended.wait_for(lock, stop, limit, [] { return false; });
            while (!stop.stop_requested() && (paused || renewed.exchange(false)));
            if (!stop.stop_requested()) m_engine.setInterrupted(true);
        }) {
        engine.setProperty("watch", QVariant::fromValue<void *>(this));
    }
    ~Watch() { m_engine.setProperty("watch", {}); }
    static Watch *of(const QJSEngine &engine) {
        return static_cast<Watch *>(engine.property("watch").value<void *>());
    }

    std::atomic<bool> paused = false, renewed = false;

private:
    QJSEngine &m_engine;
    std::mutex m_mutex;
    std::condition_variable_any m_ended;
    std::jthread m_thread;
};

/// A script's thread, and the steps that it has this one do. Both never run at once.
class Beside {
public:
    /// Calls `meanwhile` many times a second until `script` has ended.
    static void run(const std::function<void()> &script, const std::function<void()> &meanwhile) {
        Beside here;
        const std::jthread thread([&] {
            s_here = &here;
            script();
            const std::lock_guard lock(here.m_mutex);
            here.m_ended = true;
            here.m_changed.notify_all();
        });
        here.serve(meanwhile);
    }
    /// Runs steps in the program's own thread, whichever this is.
    static void leave(const std::function<void()> &steps) { s_here ? s_here->hand(steps) : steps(); }

private:
    void hand(const std::function<void()> &steps) {
        std::unique_lock lock(m_mutex);
        m_steps = &steps;
        m_changed.notify_all();
        m_changed.wait(lock, [this] { return !m_steps; });
    }

    void serve(const std::function<void()> &meanwhile) {
        constexpr std::chrono::milliseconds turn(20);
        auto next = std::chrono::steady_clock::now() + turn;
        std::unique_lock lock(m_mutex);
        while (!m_ended) {
            m_changed.wait_until(lock, next, [this] { return m_steps || m_ended; });
            if (const auto *steps = m_steps) {
                lock.unlock();
                (*steps)();
                lock.lock();
                m_steps = nullptr;
                m_changed.notify_all();
            }
            if (std::chrono::steady_clock::now() < next) continue;
            lock.unlock();
            meanwhile();
            lock.lock();
            next = std::chrono::steady_clock::now() + turn;
        }
    }

    static inline thread_local Beside *s_here = nullptr; ///< in the script's thread
    std::mutex m_mutex;
    std::condition_variable m_changed;
    const std::function<void()> *m_steps = nullptr;
    bool m_ended = false;
};

/// Stands for an object whose functions must run in the program's own thread.
class Deputy : public QObject {
public:
    explicit Deputy(QObject *object) : QObject(object), m_object(object) {}
    const QMetaObject *metaObject() const override { return m_object->metaObject(); }
    int qt_metacall(QMetaObject::Call call, int id, void **arguments) override {
        int rest = 0;
        Beside::leave([&] { rest = m_object->qt_metacall(call, id, arguments); });
        return rest;
    }

private:
    QObject *const m_object;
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
    if (!thrown.isError()) return thrown.toString();
    const QString message = thrown.property("message").toString();
    const auto with = [&](const char *kind) {
        return usesEnglish() ? message : kind + (" (" + message + ')');
    };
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
                   std::chrono::milliseconds limit, const std::function<bool()> &goesOn) {
    const QString name = QFileInfo(file).fileName();
    QStringList trace;
    QJSValue result;
    bool stopped = false;
    const auto evaluate = [&] { result = engine.evaluate(script, name, 1, &trace); };
    const auto listen = [&] {
        if (!goesOn()) engine.setInterrupted(stopped = true);
    };
    {
        const Watch watch(engine, limit);
        goesOn ? Beside::run(evaluate, listen) : evaluate();
    }
    const bool tookTooLong = engine.isInterrupted();
    engine.setInterrupted(false);
    if (stopped) throw Stopped();
    if (tookTooLong)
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

void addFunctions(QJSEngine &engine, QObject *object) {
    engine.newQObject(object); // from then on the object knows its engine
    const QJSValue library = engine.newQObject(new Deputy(object));
    const QMetaObject &functions = *object->metaObject();
    for (int i = functions.methodOffset(); i < functions.methodCount(); ++i) {
        const QString name = functions.method(i).name();
        engine.globalObject().setProperty(name, library.property(name));
    }
}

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
    const auto back = qScopeGuard([watch] {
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
    if (value.isNumber()) return Decimal::from(QString::number(value.toNumber(), 'f', Decimal::places));
    const QDate date = isDate ? QDate::fromString(value.toString(), Qt::ISODate) : QDate();
    return date.isValid() ? Value(date) : Value(value.toString());
}
