#include "all_windows.h"
#include "base/memory.h"
#include "bench.h"
#include "framework/forms/form.h"
#include "framework/printing/report_panel.h"
#include "framework/printing/report_window.h"
#include "framework/widgets/theme.h"
#include "home/installation.h"
#include "large_shop.h"
#include "trade/sale/sale.h"
#include <QApplication>
#include <QDialog>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QProgressBar>
#include <QProgressDialog>
#include <QPushButton>
#include <QTimer>

namespace {
/// The most memory since the last call, in MB.
double mostMemory() {
    // VmHWM is the kernel's peak of resident memory in kB, hence the division by 1024. Where these
    // files can't be opened, the result is 0.
    QFile status("/proc/self/status"), reset("/proc/self/clear_refs");
    double most = 0;
    if (status.open(QFile::ReadOnly))
        for (const QByteArray &line : status.readAll().split('\n'))
            if (line.startsWith("VmHWM:")) most = line.mid(6).trimmed().split(' ').front().toDouble() / 1024;
    // Writing 5 sets the peak back to the present resident size. Without it each window would
    // inherit the peak of the greediest one before it.
    if (reset.open(QFile::WriteOnly)) reset.write("5");
    return most;
}

/// What is measured of each window, and the worst of them.
struct Worst {
    const char *what, *unit;
    double limit;
    double value = 0;
    QString window = {};

    void note(double measured, const QString &name) {
        // On a tie the earlier window stays, and a figure of zero or less is not noted.
        if (measured > value) value = measured, window = name;
    }
};

/// Reports about one record have to be told which.
Row subjectOf(const QString &report) {
    // The keys are the object names of the report windows. A window not listed gets an empty row,
    // and work() then sets no field.
    static const std::map<QString, Row> about = {{"pgio", {{"lcgoodno", "A008"}}},
                                                 {"pdctmcomm", {{"ctmno", "C0001"}}},
                                                 {"ppointio", {{"lcctmno", "C0002"}}},
                                                 {"ppreoutio", {{"lcctmno", "C0002"}}},
                                                 {"pchkstock", {{"tradeno", "KALL"}, {"stno", "W01"}}}};
    return about.contains(report) ? about.at(report) : Row();
}

/// Works in every window that opens, as somebody would who wants to see all that it can show.
class Visitor : public QObject {
public:
    // The values also index periods[] in everyWindow(), so both orders must agree. Export covers a
    // year as well, since chooseYear() runs for all but AsProposed.
    enum Period { AsProposed, Year, Export } period = AsProposed;
    bool report = false; ///< one was seen

protected:
    // Returns false in every case, so the dialog still gets its event. Spontaneous shows come from
    // the window system, for a window that was already open, and would start the work a second
    // time.
    bool eventFilter(QObject *object, QEvent *event) override {
        auto *dialog = qobject_cast<QDialog *>(object);
        if (!dialog || event->type() != QEvent::Show || event->spontaneous()) return false;
        if (!qobject_cast<QProgressDialog *>(dialog))
            QTimer::singleShot(0, dialog, [this, dialog] {
                // Progress dialogs are left out, since closing one would interfere with the work
                // it stands for. The zero timer waits until the show is over, and with the dialog
                // as its context it lapses if the dialog is destroyed first.
                work(*dialog);
                if (dialog->isVisible()) dialog->done(0);
            });
        return false;
    }

private:
    void work(QDialog &window) {
        if (window.objectName() == "nvpreview") return waitForPages(window);
        const bool isReport = qobject_cast<ReportWindow *>(&window);
        // Or-ed in, so that a later dialog which is no report can't clear it. everyWindow() resets
        // it for each name.
        report |= isReport;
        auto *form = window.findChild<Form *>();
        if (isReport && period != AsProposed) chooseYear(*form);
        const Row subject = subjectOf(window.objectName());
        for (int i = 0; i < subject.size(); ++i) form->setValue(subject.name(i), subject.at(i));
        if (auto *load = window.findChild<QPushButton *>("load")) load->click();
        // Comes last, as the report is made from the dates and the subject set above. A preview
        // that opens passes through the same filter and ends up in waitForPages().
        if (isReport) window.findChild<QAbstractButton *>(period == Export ? "exportbtn" : "prvbtn")->click();
    }

    // Moves only the beginning of a date range: with a proposal of today to today, the report then
    // spans the last year.
    static void chooseYear(Form &form) {
        for (const FormField &field : form.fields())
            if (field.kind == FormField::Date && field.range == FormField::Begin)
                form.setValue(field.column, QDate::currentDate().addYears(-1));
    }

    static void waitForPages(QDialog &preview) {
        const auto *progress = preview.findChild<QProgressBar *>();
        while (progress->isVisible()) QApplication::processEvents(QEventLoop::WaitForMoreEvents);
        // One statement tells enough: this key stops a report that makes one for each customer.
        QKeyEvent stop(QEvent::KeyPress, Qt::Key_F4, {});
        QApplication::sendEvent(&preview, &stop);
    }
};

void everyWindow(Bench &bench) {
    const QString folder = largeShop();
    theme::apply(*qApp, 1);
    qputenv("PATH", ""); // no spreadsheet program opens
    Agreeing messages;
    Installation installation(folder, messages);
    Shop &shop = installation.shop;
    shop.session.user = "S01";
    shop.session.manager = true;
    const WindowTable windows = allWindows();
    Visitor visitor;
    qApp->installEventFilter(&visitor);
    Till till(shop.store.file());
    Heartbeat heart;

    Worst wait{"A till's longest wait", "ms", 200}, standstill{"The longest standstill", "ms", 2000},
        memory{"The most memory", "MB", 2048}, kept{"The most memory kept", "MB", 200};
    const QStringList only = qEnvironmentVariable("ONLY").split(' ', Qt::SkipEmptyParts);
    for (const QString &name : only.isEmpty() ? windows.names() : only) {
        visitor.report = false;
        for (const auto period : {Visitor::AsProposed, Visitor::Year, Visitor::Export}) {
            // Whether a window is a report is known only after its first round, so AsProposed has
            // to lead the list.
            if (period != Visitor::AsProposed && !visitor.report) break;
            visitor.period = period;
            messages.last.clear();
            Sale sale(shop.store.blank("outp"), shop.store.blank("opitem"), {});
            Row record = sale.header();
            // The results are dropped on purpose: what was gathered while the sale was set up must
            // not count for the window.
            mostMemory();
            till.longestWait();
            heart.longest();
            const qint64 before = memoryInUse();
            QElapsedTimer time;
            time.start();
            Desk{shop, windows, nullptr, &record, &sale}.open(name);
            // In the order of all[] below. The memory kept is a difference in bytes divided by
            // 1,048,576, and is negative when the window leaves less in use than before.
            const double figures[] = {till.longestWait(), heart.longest(), mostMemory(),
                                      double(memoryInUse() - before) / (1 << 20)};
            Worst *const all[] = {&wait, &standstill, &memory, &kept};
            bool bad = false;
            for (int i = 0; i < 4; ++i) {
                all[i]->note(figures[i], name);
                bad |= figures[i] > all[i]->limit;
            }
            static const char *const periods[] = {"as proposed", "a year", "exported"};
            // Reports get a line in every round, other windows only when they exceed a limit.
            if (bad || visitor.report)
                std::printf("  %-11s %-11s %6.1f s: %5.0f ms wait, %6.0f ms still, %5.0f MB, %4.0f kept %s\n",
                            qPrintable(name), periods[period], double(time.elapsed()) / 1000, figures[0],
                            figures[1], figures[2], figures[3], qPrintable(messages.last.left(60)));
            std::fflush(stdout);
        }
    }
    for (const Worst &each : {wait, standstill, memory, kept})
        bench.report(each.what + (": " + each.window), each.value, each.limit, each.unit);
    qApp->removeEventFilter(&visitor);
}

const Benchmark benchmark("large", everyWindow);
}
