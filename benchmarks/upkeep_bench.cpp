#include "all_windows.h"
#include "bench.h"
#include "core/backup.h"
#include "core/maintenance.h"
#include "exchange/transfer.h"
#include "framework/kinds/record_window.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include "home/installation.h"
#include "large_shop.h"
#include "trade/inventory/carry_forward.h"
#include <QAbstractButton>
#include <QApplication>
#include <ctime>
#include <filesystem>
#include <unistd.h>

namespace {
/// A copy of the large shop, for work that changes it.
struct LargeCopy {
    QTemporaryDir folder;
    Agreeing messages;
    std::optional<Installation> installation;

    LargeCopy() {
        std::filesystem::copy(largeShop().toStdString(), folder.path().toStdString(),
                              std::filesystem::copy_options::recursive);
        sync(); // or the tills wait for the disk
        installation.emplace(folder.path(), messages);
        installation->shop.session.user = "S01";
        installation->shop.session.manager = true;
    }
};

/// How long the windows stand still, and a till has to wait. The time of the processor tells what a busy
/// machine adds.
class Watcher {
public:
    Watcher(Bench &bench, const Shop &shop) : m_bench(bench), m_shop(shop) {}

    void watch(const QString &name, double mostWait, const std::function<void()> &work) {
        Till till(m_shop.store.file());
        const std::clock_t began = std::clock();
        QElapsedTimer time;
        time.start();
        m_heart.longest();
        work();
        std::printf("%s: %.1f s, %.1f s of the processor\n", qPrintable(name), double(time.elapsed()) / 1000,
                    double(std::clock() - began) / CLOCKS_PER_SEC);
        m_bench.report("  the longest standstill", m_heart.longest(), 2000, "ms");
        m_bench.report("  a till waits", till.longestWait(), mostWait, "ms");
    }

    /// For work that keeps the tills out. It ends with a commit or a VACUUM, which can't show a progress.
    void watchAlone(const char *name, const std::function<void(const Going &)> &work) {
        double longest = 0;
        const std::clock_t began = std::clock();
        QElapsedTimer time, last;
        time.start();
        m_heart.longest();
        withProgress(nullptr, name, [&](const Going &going) {
            work([&](double part) {
                longest = std::max(longest, m_heart.longest());
                last.start();
                return going(part);
            });
            return true;
        });
        std::printf("%s: %.1f s, %.1f s of the processor; the end takes %.1f s\n", name,
                    double(time.elapsed()) / 1000, double(std::clock() - began) / CLOCKS_PER_SEC,
                    double(last.elapsed()) / 1000);
        m_bench.report("  the longest standstill before that", longest, 2000, "ms");
    }

private:
    Bench &m_bench;
    const Shop &m_shop;
    Heartbeat m_heart;
};

/// A count of all goods: filled from the books, saved, and saved again as it is.
void countAll(Shop &shop, Watcher &watcher) {
    const WindowTable windows = allWindows();
    QTimer::singleShot(0, [&] {
        auto &window = dynamic_cast<RecordWindow &>(*QApplication::activeModalWidget());
        window.press("newbtn");
        constexpr double never = 1e9;
        watcher.watch("代庫別", 200, [&] { window.findChild<QAbstractButton *>("fill")->click(); });
        std::printf("  %zu lines\n", window.lines()->lines().size());
        watcher.watch("A new count is saved", never, [&] { window.press("savebtn"); });
        window.press("abortbtn"); // the next one
        window.press("editbtn");
        watcher.watch("The same count is saved unchanged", 2000, [&] { window.press("savebtn"); });
        window.done(0);
    });
    Desk{shop, windows}.open("chkstock");
}

void sendMonth(Shop &shop, Watcher &watcher, QDate last) {
    SilentMessages messages;
    QTemporaryDir folder;
    Installation other(folder.path(), messages);
    shop.settings.set(Setting::xfer_folder_path, folder.path());
    watcher.watch("A month is sent to another folder", 200, [&] {
        sendToFolder(shop)->move(dataKind(kinds::Sales), {last.addMonths(-1), last},
                                 [](const QString &, double) {
                                     QApplication::processEvents();
                                     return true;
                                 });
    });
}

void upkeep(Bench &bench) {
    theme::apply(*qApp, 1);
    LargeCopy copy;
    Shop &shop = copy.installation->shop;
    Watcher watcher(bench, shop);
    const auto lastDay = [&] { return shop.store.readValue("SELECT max(tradedate) FROM outp").date(); };
    const std::pair<const char *, std::function<void()>> works[] = {
        {"count", [&] { countAll(shop, watcher); }},
        {"send", [&] { sendMonth(shop, watcher, lastDay()); }},
        {"backup",
         [&] {
             watcher.watchAlone("Backup", [&](const Going &going) {
                 backup7(shop, [&](const auto &copying) { copying(going); });
             });
         }},
        {"maintain",
         [&] {
             watcher.watchAlone("Maintenance",
                                [&](const Going &going) { maintenance::run(shop, {}, {.going = going}); });
         }},
        {"carry", [&] {
             watcher.watchAlone("Carry-forward", [&](const Going &going) {
                 purgeDocuments(shop, Purge::CarryForward, lastDay().addMonths(-1), going);
             });
         }}};
    const QStringList only = qEnvironmentVariable("ONLY").split(' ', Qt::SkipEmptyParts);
    for (const auto &[name, work] : works)
        if (only.isEmpty() || only.contains(name)) work();
}

const Benchmark benchmark("upkeep", upkeep);
}
