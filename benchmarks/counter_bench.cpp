/*
 * Measures whether the sales screen stays quick as a shop grows. One Counter has 300,000 goods and
 * a million sales, the other 300 goods and no sales; opening the screen and scanning are timed on
 * both. A scan is sent as single key events and ends when the event loop has handled what they
 * caused.
 */
#include "all_windows.h"
#include "bench.h"
#include "framework/widgets/theme.h"
#include "home/installation.h"
#include "pos/sales_window.h"
#include "trade/invoice/invoice_book.h"
#include <QApplication>
#include <QKeyEvent>
#include <QLineEdit>

namespace {
/// A till with this many goods and stored sales, most of them of its walk-in customer.
struct Counter {
    // The order of the members matters: the desk refers to the installation's shop and to the
    // windows, and the screen, declared after it, is destroyed first.
    SilentMessages messages;
    Installation installation;
    WindowTable windows = allWindows();
    Desk desk{installation.shop, windows};
    std::unique_ptr<SalesWindow> window;
    int scanned = 0;

    Counter(Bench &bench, int goods, int sales) : installation(bench.installation(goods, sales), messages) {
        theme::apply(*qApp, 1);
        Shop &shop = installation.shop;
        shop.settings.set(Setting::ctm_walkin_code, "C001");
        shop.settings.set(Setting::inv_printer_two_part, true);
        // Databases are shared within a run, so the company and its invoice book are added just
        // where there is no company yet.
        if (!shop.store.readOne("SELECT id FROM company")) {
            shop.store.write([&] { shop.store.insert("company", {{"titleno", "01"}}); });
            InvoiceBooks(shop).buy({"AB", "0", "99999999"});
        }
    }
    void open() {
        // The former screen is destroyed only after the new one is built, and both fall into the
        // measured time.
        window = std::make_unique<SalesWindow>(desk);
        window->show();
        QCoreApplication::processEvents();
    }
    /// As a scanner types, and until it is on the screen.
    void scan() {
        auto *input = window->findChild<QLineEdit *>("Stextbox4");
        // The form is that of the barcodes in Bench::database: 7 becomes 4710000000007. The count
        // starts over after 1,000.
        const QString code = QString("471%1\r").arg(scanned++ % 1000, 10, 10, QChar('0'));
        for (const QChar sign : code) {
            QKeyEvent key(QEvent::KeyPress, sign == '\r' ? int(Qt::Key_Return) : sign.unicode(), {}, sign);
            QCoreApplication::sendEvent(input, &key);
        }
        QCoreApplication::processEvents();
        // Text left in the input means that the scan wasn't taken, and its time would tell
        // nothing.
        if (!input->text().isEmpty()) std::abort();
    }
};

void selling(Bench &bench) {
    Counter busy(bench, 300000, 1000000), quiet(bench, 300, 0);
    bench.compare(
        "Sales screen opens: 300,000 goods, 1,000,000 sales / 300, none", 1.5, [&] { busy.open(); },
        [&] { quiet.open(); });
    while (busy.window->sale().lineCount() < 500) busy.scan();
    // Removing the extra line keeps the sale at its length from round to round; the quiet one
    // first grows to its 5 lines.
    const auto scanIn = [](Counter &counter, int lines) {
        counter.scan();
        if (counter.window->sale().lineCount() > lines) counter.window->sale().remove(lines);
    };
    bench.compare(
        "A scan is on the screen: the 500th line there / the 5th", 2, [&] { scanIn(busy, 500); },
        [&] { scanIn(quiet, 5); });
    bench.within("A scan is on the screen: milliseconds", 20, [&] { scanIn(busy, 500); });
}

const Benchmark benchmark("counter", selling);
}
