#pragma once
#include "core/messages.h"
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <QTimer>
#include <functional>
#include <map>
#include <mutex>
#include <thread>

class Store;

/// Another till, which stores a sale in this database every 40 ms for as long as it lives.
class Till {
public:
    explicit Till(const QString &database);
    ~Till(); ///< takes its sales back
    /// That it had to wait since the last call, in milliseconds; also that of a sale it still waits with.
    double longestWait();

private:
    using Clock = std::chrono::steady_clock;
    static void forgetSales(Store &store);
    void sell(std::stop_token stop);

    const QString m_database;
    std::mutex m_mutex;
    std::optional<Clock::time_point> m_began;
    Clock::duration m_longest = {};
    std::jthread m_thread;
};

/// Compares our way with a plain one in the same run, so that neither the machine nor its load counts.
class Bench {
public:
    /// Does both in turn, again and again for about two seconds, and prints how many times longer ours takes
    /// (by the medians). Above `limit` the whole run fails. `prepare` comes before each round and isn't
    /// timed.
    void compare(
        const char *name, double limit, const std::function<void()> &ours, const std::function<void()> &plain,
        size_t leastRounds = 5, const std::function<void()> &prepare = [] {});
    /// For what somebody waits for: its median must stay below so many milliseconds.
    void within(const char *name, double milliseconds, const std::function<void()> &ours);
    /// While the work is done, no sale of another till may wait longer than so many milliseconds.
    void tillWaits(const char *name, double milliseconds, const QString &database,
                   const std::function<void()> &work);

    /// Prints a figure that was measured elsewhere. Above `limit` the whole run fails.
    void report(const QString &what, double figure, double limit, const char *unit);

    /// A database with this many goods (G000000 and on) and stored sales (S0000000 and on). Made once in a
    /// run.
    QString database(int goods, int sales);
    /// The same as the folder of an installation with an account.
    QString installation(int goods, int sales);

    int failures = 0;

private:
    QTemporaryDir m_folder;
    std::map<std::pair<int, int>, QString> m_databases;
};

struct SilentMessages : Messages {
    Answer msgbox(const QString &) override { return Answer::Ok; }
};

/// Agrees to every question.
struct Agreeing : Messages {
    QString last;
    Answer msgbox(const QString &text) override {
        if (!text.isEmpty() && !text.startsWith(u'C')) last = text.simplified();
        return text.startsWith(u'Y') || text.startsWith(u'N') ? Answer::Yes : Answer::Ok;
    }
};

/// Measures how long the windows stand still.
class Heartbeat {
public:
    Heartbeat();
    /// The longest time between two turns of the event loop since the last call, in milliseconds.
    double longest();

private:
    void beat();
    QTimer m_timer;
    QElapsedTimer m_since;
    qint64 m_longest = 0;
};

/// Any file of this folder adds its measurements with a static object of this kind.
struct Benchmark {
    Benchmark(const char *name, void (*run)(Bench &)) { all().emplace_back(name, run); }
    static std::vector<std::pair<QString, void (*)(Bench &)>> &all();
};
