#include "all_windows.h"
#include "bench.h"
#include "framework/kinds/picker.h"
#include "framework/kinds/record_window.h"
#include "framework/widgets/theme.h"
#include "home/installation.h"
#include <QApplication>
#include <QTimer>

namespace {
/// A back office with this many goods.
struct Office {
    SilentMessages messages;
    Installation installation;
    WindowTable windows = allWindows();
    Desk desk{installation.shop, windows};
    QString code; ///< in the middle of them

    Office(Bench &bench, int goods)
        : installation(bench.installation(goods, 0), messages)
        , code(QString("G%1").arg(goods / 2, 6, 10, QChar('0'))) {
        theme::apply(*qApp, 1);
    }

    /// Opens a window, waits until it is painted, does something in it and closes it.
    template<class Window>
    void visit(const QString &name, const Values &arguments, const std::function<void(Window &)> &steps) {
        QTimer::singleShot(0, qApp, [&] {
            auto *window = dynamic_cast<Window *>(QApplication::activeModalWidget());
            if (!window) std::abort();
            window->grab();
            steps(*window);
            window->accept();
        });
        desk.open(name, arguments);
    }
    void maintain() {
        visit<RecordWindow>("goods", {}, [&](RecordWindow &window) {
            if (!window.goTo(code)) std::abort();
            window.press("nextbtn");
            if (window.record()["goodno"].text() <= code) std::abort();
            window.grab();
        });
    }
    void pick() {
        visit<Picker>("seekgood", {code.left(2)}, [](Picker &picker) {
            if (!picker.list().row(0)) std::abort();
        });
    }
};

void opening(Bench &bench) {
    Office large(bench, 300000), small(bench, 300);
    bench.compare(
        "Record window: opens, finds a code, steps on: 300,000 goods / 300", 1.5, [&] { large.maintain(); },
        [&] { small.maintain(); });
    bench.compare(
        "Picker: its first page: 300,000 goods / 300", 1.5, [&] { large.pick(); }, [&] { small.pick(); });
}

const Benchmark benchmark("windows", opening);
}
