/*
 * Measures the back office at its heaviest: a purchase entered among 300,000 goods, a count of
 * 20,000 lines imported from a file, and the rebuild of all stock from a million sales. The
 * purchase is held against the small sample shop, the other two against plain SQL doing comparable
 * writes. Office drives the real windows through timers that fire inside their modal loops. The
 * bare functions work on the same database file as the large office, through a connection of their
 * own.
 */
#include "all_windows.h"
#include "bare.h"
#include "bench.h"
#include "framework/kinds/record_window.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include "home/installation.h"
#include "trade/inventory/movements.h"
#include "trade/sample/sample.h"
#include <QAbstractButton>
#include <QApplication>
#include <QTimer>

namespace {
constexpr int goods = 300000, sales = 1000000, counted = 20000;

/// A back office in a folder of its own, on a copy of this database or with the sample shop.
struct Office {
    // Declared before installation, whose initializer calls holding() and needs the folder to
    // exist.
    QTemporaryDir folder;
    SilentMessages messages;
    Installation installation;
    Shop &shop = installation.shop;
    WindowTable windows = allWindows();
    Desk desk{shop, windows};

    explicit Office(const QString &database = {}) : installation(holding(database), messages) {
        theme::apply(*qApp, 1);
        if (database.isEmpty()) loadSample(shop);
    }
    // Without a database only the empty data folder is made, and the constructor then loads the
    // sample shop.
    QString holding(const QString &database) {
        QDir(folder.path()).mkdir("data");
        if (!database.isEmpty()) QFile::copy(database, folder.filePath("data/zaradido.db"));
        return folder.path();
    }

    /// Opens a document window, has a new document written in it, and saves that.
    void addDocument(const QString &name, const std::function<void(RecordWindow &)> &write) {
        // Queued before open(), which blocks until accept() below ends the window. The reference
        // cast throws if some other window has come up.
        QTimer::singleShot(0, qApp, [&] {
            auto &window = dynamic_cast<RecordWindow &>(*QApplication::activeModalWidget());
            window.press("newbtn");
            write(window);
            // Draws the filled document, so that showing it is part of the time.
            window.grab();
            window.press("savebtn");
            // A window that is not back to browsing has not finished its saving, and the time
            // would mean nothing.
            if (window.state() != Editing::Browsing) std::abort();
            window.accept();
        });
        desk.open(name);
    }

    void purchase() {
        addDocument("input", [&](RecordWindow &window) {
            Row line = shop.store.blank("ipitem");
            // The newest of the goods, so no code has to be known that both shops share.
            line.set("goodno", shop.store.readValue("SELECT goodno FROM goods ORDER BY id DESC LIMIT 1"));
            line.set("tradeqty", 1);
            window.lines()->filled(line, "goodno");
            window.lines()->setLines({line});
        });
    }

    void count(const QString &file) {
        addDocument("chkstock", [&](RecordWindow &window) {
            // The click on the window's import button opens a dialog and returns only when that is
            // closed, so the work in the dialog must be queued first.
            QTimer::singleShot(0, qApp, [&] {
                QWidget *import = QApplication::activeModalWidget();
                import->findChild<Form *>()->setValue("file", file);
                import->findChild<QAbstractButton *>("import")->click();
            });
            window.findChild<QAbstractButton *>("import")->click();
            if (window.lines()->lines().size() != counted) std::abort();
        });
    }
};

/// Two lines for every sale, spread over all goods.
void addLines(Bare &bare) {
    // 7919 shares no factor with 300,000, so any 300,000 lines in a row touch every one of the
    // goods once, and the 2,000,000 give each six or seven. Sale 1 gets G015838 as its first line.
    bare.run("BEGIN; UPDATE outp SET stno='W1';"
             "INSERT INTO opitem (tradeno, pkno, tradedate, goodno, tradeqty, wtradeqty) "
             "SELECT tradeno, n, tradedate, printf('G%06d', (id*2+n)*7919 % 300000), 100000, 100000 "
             "FROM outp CROSS JOIN (SELECT 0 AS n UNION ALL SELECT 1); COMMIT");
    // Counts the rows of the INSERT alone: neither the UPDATE before it nor the COMMIT adds to it.
    if (sqlite3_changes(bare.db) != 2 * sales) std::abort();
}

/// It leaves every quantity wrong by one, so that the rebuild beside it has to write them all, too.
void rebuildBare(Bare &bare) {
    // Sales count as negative, purchases and counts as positive. The iif takes wtradeqty unless
    // that is 0 or null, and tradeqty then. Quantities are stored in units of 1/100,000, so the
    // 100000 added is the one by which they end up wrong.
    bare.run(
        "BEGIN IMMEDIATE; DELETE FROM dgoods;"
        "INSERT INTO dgoods (stno, goodno, quantity) SELECT stno, goodno, sum(moved) + 100000 FROM ("
        "SELECT stno, goodno, -iif(wtradeqty, wtradeqty, tradeqty) AS moved FROM outp JOIN opitem "
        "USING (tradeno) WHERE outmark=0 AND stmark=0 UNION ALL "
        "SELECT stno, goodno, iif(wtradeqty, wtradeqty, tradeqty) FROM ipitem LEFT JOIN inp USING (tradeno) "
        "UNION ALL SELECT stno, goodno, tradeqty FROM sgitem) GROUP BY stno, goodno;"
        "UPDATE goods SET quantity=(SELECT coalesce(sum(quantity), 0) FROM dgoods d WHERE "
        "d.goodno=goods.goodno);"
        "COMMIT");
    // The changes are those of the last UPDATE, one for each of the goods. Being back in
    // autocommit shows that the COMMIT went through.
    if (sqlite3_changes(bare.db) != goods || !sqlite3_get_autocommit(bare.db)) std::abort();
}

QByteArray barcodeOf(int line) {
    return "471" + QByteArray::number(line * 13 % goods).rightJustified(10, '0');
}

void countBare(Bare &bare, const QByteArray &number) {
    sqlite3_stmt *find = bare.prepare("SELECT goodno, cost FROM goods WHERE gbarcode=?");
    sqlite3_stmt *steps[] = {
        bare.prepare("SELECT quantity FROM dgoods WHERE stno='W1' AND goodno=?"),
        bare.prepare("INSERT INTO sgitem (tradeno, stno, goodno, tradeqty) VALUES ('" + number +
                     "', 'W1', ?, 100000)"),
        bare.prepare("UPDATE goods SET quantity=quantity+100000 WHERE goodno=?"),
        bare.prepare("UPDATE dgoods SET quantity=quantity+100000 WHERE stno='W1' AND goodno=?")};
    bare.run("BEGIN IMMEDIATE");
    for (int line = 0; line < counted; ++line) {
        sqlite3_bind_text(find, 1, barcodeOf(line), -1, SQLITE_TRANSIENT);
        if (sqlite3_step(find) != SQLITE_ROW) std::abort();
        // Each step takes the goodno straight from the row that find stands on, so find may be
        // reset only after the last of them.
        for (sqlite3_stmt *step : steps) {
            sqlite3_bind_value(step, 1, sqlite3_column_value(find, 0));
            sqlite3_step(step);
            sqlite3_reset(step);
        }
        sqlite3_reset(find);
    }
    bare.run("COMMIT");
    sqlite3_finalize(find);
    for (sqlite3_stmt *step : steps) sqlite3_finalize(step);
}

QString countFile(Office &office) {
    using enum Setting;
    Settings &settings = office.shop.settings;
    for (Setting on : {stock_import_enabled, stock_imp_qty_sel, stock_imp_wh_sel}) settings.set(on, true);
    settings.set(stock_import_format, '2');
    int column = 0;
    // Numbers the columns 1, 2 and 3 in the order of the file's heading below; changing one means
    // changing the other.
    for (Setting place : {stock_csv_goods_col, stock_csv_qty_col, stock_csv_wh_col})
        settings.set(place, ++column);
    QFile file(office.folder.filePath("count.csv"));
    if (!file.open(QFile::WriteOnly)) std::abort();
    file.write("goods,count,warehouse\n");
    for (int line = 0; line < counted; ++line) file.write(barcodeOf(line) + ",5,W1\n");
    return file.fileName();
}

void documents(Bench &bench) {
    Office large(bench.database(goods, sales)), sample;
    bench.compare(
        "Purchase: opens, saves one line: 300,000 goods / sample shop", 1.5, [&] { large.purchase(); },
        [&] { sample.purchase(); });

    Bare bare(large.shop.store.file());
    // Gives all goods a row in W1, as the update of dgoods in countBare() would otherwise match
    // nothing.
    bare.run("INSERT INTO dgoods (stno, goodno) SELECT 'W1', goodno FROM goods");
    const QString file = countFile(large);
    int number = 0;
    bench.compare(
        "Count of 20,000 lines: imported, shown, saved / bare", 3, [&] { large.count(file); },
        [&] { countBare(bare, "X" + QByteArray::number(++number)); });
}

void rebuild(Bench &bench) {
    Office large(bench.database(goods, sales));
    Bare bare(large.shop.store.file());
    // Written into the office's own copy, so the database that bench handed out stays as it was.
    addLines(bare);
    const auto work = [&](const Going &going) {
        return rebuildStock(large.shop.store, large.shop.settings, going);
    };
    bench.compare(
        "Stock rebuild, 1,000,000 sales / bare statement and writes", 2,
        [&] { withProgress(nullptr, {}, work); }, [&] { rebuildBare(bare); });
}

const Benchmark ofDocuments("stock", documents), ofRebuild("rebuild", rebuild);
}
