/*
 * Runs the registered benchmarks and judges their figures. main picks them by the names on the
 * command line and passes one Bench to each; it prints a line per figure and counts those over
 * their limit, and that count decides the exit code together with unknown names. compare and
 * within take medians of repeated rounds, while tillWaits lets a Till sell from a second thread
 * and asks it for its longest wait. Databases are filled on first demand and kept by size, so
 * later benchmarks get the same file with whatever earlier ones wrote to it.
 */
#include "bench.h"
#include "core/accounts.h"
#include "core/settings.h"
#include "store/store.h"
#include <QApplication>
#include <QDir>
#include <algorithm>
#include <cstdio>
#include <thread>

namespace {
qint64 nanoseconds(const std::function<void()> &work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return timer.nsecsElapsed();
}

// Takes a copy, because nth_element reorders it. Of an even number it gives the upper middle one,
// the 51st of 100. There must be at least one time.
double median(std::vector<qint64> times) {
    const auto middle = times.begin() + times.size() / 2;
    std::nth_element(times.begin(), middle, times.end());
    return double(*middle);
}
}

void Bench::compare(const char *name, double limit, const std::function<void()> &ours,
                    const std::function<void()> &plain, size_t leastRounds,
                    const std::function<void()> &prepare) {
    prepare();
    ours(); // a first round warms the caches
    plain();
    std::vector<qint64> mine, theirs;
    QElapsedTimer timer;
    timer.start();
    // The least number of rounds is done even if it takes far longer than two seconds; very quick
    // work stops at 100,000 rounds.
    while (mine.size() < leastRounds || (timer.elapsed() < 2000 && mine.size() < 100000)) {
        prepare();
        mine.push_back(nanoseconds(ours));
        theirs.push_back(nanoseconds(plain));
    }
    const double ratio = median(mine) / median(theirs);
    const bool over = ratio > limit;
    failures += over;
    std::printf("%-60s %6.2f  limit %5.2f  %s (%.3f ms)\n", name, ratio, limit, over ? "TOO SLOW" : "ok",
                median(mine) / 1e6);
    std::fflush(stdout);
}

void Bench::within(const char *name, double limit, const std::function<void()> &ours) {
    // One untimed round and 100 timed ones follow, so the work has to bear being done 101 times.
    ours();
    std::vector<qint64> times;
    for (int i = 0; i < 100; ++i) times.push_back(nanoseconds(ours));
    const double taken = median(times) / 1e6;
    const bool over = taken > limit;
    failures += over;
    std::printf("%-60s %6.2f  limit %5.2f  %s (ms)\n", name, taken, limit, over ? "TOO SLOW" : "ok");
    std::fflush(stdout);
}

void Bench::tillWaits(const char *name, double limit, const QString &database,
                      const std::function<void()> &work) {
    // The Till is asked before its destructor runs, so a sale that the work still holds up counts
    // too.
    Till till(database);
    work();
    report(name, till.longestWait(), limit, "ms");
}

void Bench::report(const QString &what, double figure, double limit, const char *unit) {
    failures += figure > limit;
    std::printf("%-60s %6.2f  limit %5.2f  %s (%s)\n", qPrintable(what), figure, limit,
                figure > limit ? "TOO MUCH" : "ok", unit);
    std::fflush(stdout);
}

// The thread uses the mutex and the times, so m_thread has to stay the last member: it starts when
// the others exist.
Till::Till(const QString &database)
    : m_database(database)
    , m_thread([this](std::stop_token stop) { sell(stop); }) {}

Till::~Till() {
    // The thread must have ended before the sales are deleted, or it could store another one
    // afterwards.
    m_thread.request_stop();
    m_thread.join();
    Store store(m_database);
    forgetSales(store);
}

void Till::forgetSales(Store &store) {
    store.write([&] { store.execute("DELETE FROM outp WHERE tradeno LIKE 'TILL%'"); });
}

void Till::sell(std::stop_token stop) {
    Store store(m_database);
    forgetSales(store); // of a run that was killed
    // The till shall wait for others who use the store, not for the disk.
    store.read("PRAGMA synchronous=OFF");
    for (int sold = 1; !stop.stop_requested(); ++sold) {
        {
            // The lock is held just to note the start, not during the write, so that longestWait()
            // can look at a sale that is still waiting.
            const std::lock_guard lock(m_mutex);
            m_began = Clock::now();
        }
        store.write([&] { store.insert("outp", {{"tradeno", QString("TILL%1").arg(sold)}}); });
        {
            const std::lock_guard lock(m_mutex);
            m_longest = std::max(m_longest, Clock::now() - *m_began);
            m_began.reset();
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(40));
    }
}

double Till::longestWait() {
    const std::lock_guard lock(m_mutex);
    const Clock::duration present = m_began ? Clock::now() - *m_began : Clock::duration();
    // Finished waits are forgotten once reported, but one in progress keeps its start: asked after
    // 150 ms and again after 400 ms, it counts as 150 and then as 400.
    const auto longest = std::max(std::exchange(m_longest, {}), present);
    return std::chrono::duration<double, std::milli>(longest).count();
}

Heartbeat::Heartbeat() {
    // No timer event arrives while the event loop is held up, so the gap between two beats grows
    // from about 5 ms to the length of the delay.
    QObject::connect(&m_timer, &QTimer::timeout, [this] { beat(); });
    m_since.start();
    m_timer.start(5);
}

double Heartbeat::longest() {
    // Counts the stretch up to now as well, which no timer event has closed yet.
    beat();
    return double(std::exchange(m_longest, 0));
}

void Heartbeat::beat() { m_longest = std::max(m_longest, m_since.restart()); }

QString Bench::database(int goods, int sales) {
    // A reference into the map, so the assignment below also remembers the file for the next call.
    QString &file = m_databases[{goods, sales}];
    if (!file.isEmpty()) return file;
    const QString folder = m_folder.filePath(QString("%1-%2/data").arg(goods).arg(sales));
    QDir().mkpath(folder);
    file = folder + "/zaradido.db";
    Store store(file);
    store.read("PRAGMA synchronous=OFF");
    const auto fill = [&](const QString &insert, int count) {
        store.execute("WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i+1 FROM n WHERE i+1<?) " + insert,
                      {count});
    };
    store.write([&] {
        // The recursion in fill yields its first row, 0, without a check, so a count of 0 must not
        // get there.
        if (goods > 0)
            fill("INSERT INTO goods (goodno, goodname, gbarcode, listprice) "
                 "SELECT printf('G%06d', i), '商品' || i, printf('471%010d', i), 100000*(i%1000) FROM n",
                 goods);
        // Each day from 2024-01-01 gets 2,000 sales, so sale 120,000 is the first of 2024-03-01.
        if (sales > 0)
            fill("INSERT INTO outp (tradeno, recpno, tradedate, ctmno, tamount, moneypay) "
                 "SELECT printf('S%07d', i), printf('AB%08d', i), date('2024-01-01', (i/2000) || ' days'), "
                 "'C001', 100000*(i%1000), 100000*(i%1000) FROM n",
                 sales);
    });
    return file;
}

QString Bench::installation(int goods, int sales) {
    const QString folder = QFileInfo(database(goods, sales)).dir().filePath("..");
    Settings settings(folder);
    if (settings.named("firstuser").isEmpty()) createFirstAccount(settings, "001", "0000");
    return folder;
}

std::vector<std::pair<QString, void (*)(Bench &)>> &Benchmark::all() {
    // Made at the first call, since the static objects of other source files register here in an
    // order that the language leaves open.
    static std::vector<std::pair<QString, void (*)(Bench &)>> benchmarks;
    return benchmarks;
}

int main(int argc, char **argv) {
    // Has to be set before QApplication is constructed, as that chooses the platform.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "default.warning=false"); // this platform warns at every window
    QApplication app(argc, argv);
    Bench bench;
    QStringList wanted = app.arguments().mid(1);
    const bool all = wanted.isEmpty();
    // Each name found is taken off the list, so what remains is unknown: "import foo" runs import,
    // reports foo and returns 1. The order is that of registration, not of the arguments.
    for (const auto &[name, run] : Benchmark::all())
        if (wanted.removeAll(name) > 0 || all) run(bench);
    for (const QString &unknown : wanted) std::printf("There is no benchmark %s\n", qPrintable(unknown));
    return bench.failures > 0 || !wanted.isEmpty();
}
