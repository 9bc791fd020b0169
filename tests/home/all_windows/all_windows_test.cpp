#include "devices/real_devices.h"
#include "framework/printing/report_panel.h"
#include "framework/printing/report_window.h"
#include "framework/widgets/key.h"
#include "framework/widgets/window_care.h"
#include "home/sign_in.h"
#include "support/report_desk.h"
#include "support/test_outside.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/new_sale.h"
#include "trade/sample/sample.h"
#include "window_faults.h"
#include <QCheckBox>
#include <QFileDialog>
#include <QProgressDialog>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>

namespace {
/// For the windows that are about something. All others are opened without arguments.
Values argumentsOf(const QString &window) {
    static const std::map<QString, Values> about = {
        {"bomadd", {"A002", 380, 1}},
        {"goodspg", {"", int(Editing::Changing)}},
        {"photospg", {"", int(Editing::Changing)}},
        {"lookgqty", {"W01"}},
        {"lookpgood", {"A001"}},
        {"looksqty", {"A001"}},
        {"pinput", {"P00002"}},
        {"ppreout", {"R00001"}},
        {"scr_stdadj", {"goods"}},
    };
    return about.contains(window) ? about.at(window) : Values();
}

/// Reports about one record have to be told which.
Row subjectOf(const QString &report) {
    static const std::map<QString, Row> about = {
        {"pgio", {{"lcgoodno", "A008"}}},
        {"pdctmcomm", {{"ctmno", "C0001"}}},
        {"ppointio", {{"lcctmno", "C0002"}}},
        {"ppreoutio", {{"lcctmno", "C0002"}}},
        {"pchkstock", {{"tradeno", "K00001"}, {"stno", "W01"}}},
    };
    return about.contains(report) ? about.at(report) : Row();
}

void chooseSubject(QWidget &window) {
    const Row subject = subjectOf(window.objectName());
    for (int i = 0; i < subject.size(); ++i)
        window.findChild<Form *>()->setValue(subject.name(i), subject.at(i));
}

/// What is meant to be so: the window, and how the fault begins.
constexpr std::pair<const char *, const char *> intended[] = {
    {"erecpup", "it doesn't open"},     // it starts the browser
    {"getexcel", "it doesn't open"},    // it chooses a file and starts the spreadsheet program
    {"nvtool", "a finger can't leave"}, // its menu has an entry for that
    {"output4", "Esc doesn't leave"},   // it empties the input line
};

/// A form without a document is printed with one blank row.
bool tellsSomething(const Rows &rows) {
    for (int i = 0; !rows.empty() && i < rows.front().size(); ++i)
        if (!rows.front().at(i).isBlank()) return true;
    return false;
}

/// Agrees to nothing, so that a button which asks first leaves the shop as it is.
struct Refuser : Messages {
    QStringList told;
    Answer msgbox(const QString &text) override {
        told << text;
        return text.startsWith(u'Y') || text.startsWith(u'N') ? Answer::No : Answer::Cancel;
    }
    void ownFault(const QString &technical) override { ADD_FAILURE() << technical.toStdString(); }
};

/// The sample shop with all windows on one of the two screens, and a sale for the windows that need one.
/// Every dialog that opens is handed to `visit`.
struct AllWindows : testing::Test, ReportDesk, QObject {
    Refuser messages;
    Shop sample{shop.folder.path(), shop.store, shop.settings, shop.session, messages,
                shop.clock,         shop.log,   shop.devices,  shop.presence};
    TestPrograms programs;
    WindowCare care;
    QWidget ground;
    std::function<void(QDialog &)> visit;

    AllWindows() {
        loadSampleWithHistory(shop);
        shop.session.user = "S01";
        shop.session.shift = "早班";
        shop.session.manager = true;
        shop.settings.set(Setting::pts_earn_mode, "0"); // or the window for typing points is refused
        shop.devices.openPrinter =
            realDevices(shop.folder).openPrinter; // the sample names its printers by files
        programs.add("xdg-open");
        qApp->installEventFilter(&care);
        qApp->installEventFilter(this);
    }

    /// All of the table, or those that match ONLY in the environment.
    QStringList names() const {
        return windows.names().filter(QRegularExpression(qEnvironmentVariable("ONLY")));
    }

    void useScreen(int width) {
        QRect screen;
        for (const QScreen *each : QApplication::screens())
            if (each->size().width() == width) screen = each->geometry();
        ASSERT_TRUE(screen.isValid()) << "no screen is " << width << " wide";
        theme::apply(*qApp, theme::scaleFor(screen.size()));
        ground.setGeometry(screen);
        show(ground, {});
    }

    void open(const QString &name) {
        Sale sale(shop.store.blank("outp"), shop.store.blank("opitem"), SaleRules::from(shop.settings));
        startSale(sample, sale);
        addGoods(sample, sale, "A002", EntryRules::typed());
        sale.set("ctmno", "C0002");
        Row record = sale.header();
        messages.told.clear();
        Desk{sample, windows, &ground, &record, &sale}.open(name, argumentsOf(name));
    }

    bool eventFilter(QObject *object, QEvent *event) override {
        auto *dialog = qobject_cast<QDialog *>(object);
        if (!dialog || event->type() != QEvent::Show || event->spontaneous()) return false;
        if (qobject_cast<QProgressDialog *>(dialog)) return false;
        QTimer::singleShot(1, dialog, [this, dialog] { // not before its own event loop runs
            chooseSubject(*dialog);
            if (!qobject_cast<QFileDialog *>(dialog) && QTest::qWaitForWindowActive(dialog)) visit(*dialog);
            if (dialog->isVisible()) dialog->done(0);
        });
        return false;
    }
};

/// Opens every window of the table and presses each of its buttons, which leads to its other pages, into its
/// editing state and to the dialogs that the table doesn't know. Whatever comes into sight is looked at.
struct Tour : AllWindows {
    QString opened;     ///< the name in the table
    int depth = 0;      ///< of dialogs above one another
    QSet<QString> seen; ///< windows, with the controls that they showed
    QSet<QString> pressed;
    bool unfinished = false; ///< a button closed the window before all were pressed
    std::map<QString, int> pictures;
    std::map<QString, QStringList> faults;

    void go(int screenWidth) {
        useScreen(screenWidth);
        visit = [this](QDialog &dialog) {
            ++depth;
            work(dialog);
            --depth;
        };
        for (const QString &name : names()) {
            SCOPED_TRACE((opened = name).toStdString());
            pressed.clear();
            do {
                unfinished = false;
                open(name);
            } while (unfinished);
            if (!pictures.contains(name)) faults[name] << "it doesn't open: " + messages.told.join(' ');
        }
        lookAtSignIn();
        for (auto &[window, found] : faults) {
            found.removeDuplicates();
            for (const auto &[where, what] : intended)
                if (window == where)
                    found.removeIf([start = what](const QString &f) { return f.startsWith(start); });
            for (const QString &fault : found) ADD_FAILURE() << (window + ": " + fault).toStdString();
        }
    }

    /// The program's first window, which no other one opens.
    void lookAtSignIn() {
        SignInWindow first({sample, windows});
        first.setGeometry(ground.geometry());
        show(first, {});
        look(first, "sign-in");
    }

    void work(QDialog &window) {
        const bool inTable = depth > 1 && windows.find(window.objectName());
        if (inTable) return; // it has a turn of its own
        const QString title = window.objectName().isEmpty() ? window.windowTitle() : window.objectName();
        const QString name = depth == 1 ? opened : title;
        if (depth == 1 && pressed.isEmpty())
            for (const QString &text : messages.told) faults[name] << "it opens with the message " + text;
        look(window, name);
        while (QAbstractButton *button = depth == 1 || name == "nvpreview" ? nextButton(window) : nullptr) {
            if (auto *tile = window.findChild<QAbstractButton *>("Thobj1"))
                tile->click(); // most keys of a till need a sale
            button->click();
            if (!window.isVisible()) return void(unfinished = true);
            look(window, name);
        }
        press(window, Qt::Key_F4); // ends the editing of a record
        press(window, Qt::Key_Escape);
        if (window.isVisible()) press(window, Qt::Key_Escape); // the first has closed a cell of a list
        if (window.isVisible()) faults[name] << "Esc doesn't leave it";
    }

    QAbstractButton *nextButton(const QWidget &window) {
        for (auto *button : window.findChildren<QAbstractButton *>()) {
            if (!button->isVisible() || !button->isEnabled() || standsForAKey(*button)) continue;
            if (qobject_cast<QCheckBox *>(button) || qobject_cast<QRadioButton *>(button)) continue;
            const QString caption = captionOf(*button);
            if (button->objectName() == "exitbtn") continue;
            if (pressed.contains(caption) || caption.contains(QRegularExpression("取消|離開|存檔"))) continue;
            if (qobject_cast<ReportPanel *>(button->parent()) && opened != "pctm") continue;
            pressed << caption;
            return button;
        }
        return nullptr;
    }

    void look(QWidget &window, const QString &name) {
        for (int round = 0; round < 6; ++round)
            QCoreApplication::processEvents(); // layouts settle one by one
        QString sight = name;
        for (const QWidget *widget : window.findChildren<QWidget *>()) {
            if (!widget->isVisible()) continue;
            sight += widget->metaObject()->className() + widget->objectName();
            if (const auto *view = qobject_cast<const QAbstractItemView *>(widget))
                sight += view->model()->rowCount() ? "rows" : "none";
            if (const auto *tab = dynamic_cast<const Key *>(widget); tab && tab->isChecked())
                sight += tab->text();
        }
        const QStringList found = faultsOf(window);
        faults[name] << found;
        sight += found.join(' ');
        if (seen.contains(sight)) return;
        seen << sight;
        picture(window,
                QString("%1-%2-%3").arg(ground.width()).arg(name).arg(++pictures[name], 2, 10, QChar('0')));
    }
};
}

TEST_F(Tour, OfASmallScreen) {
    ASSERT_EQ(qApp->primaryScreen()->size(), QSize(1024, 768));
    go(1024);
}

TEST_F(Tour, OfALargeScreen) { go(1920); }

TEST_F(AllWindows, EveryReportIsPrintedWithRowsAndUncut) {
    useScreen(1024);
    int reports = 0;
    for (const QString &name : names()) {
        SCOPED_TRACE(name.toStdString());
        bool isReport = false;
        visit = [&](QDialog &window) {
            auto *report = qobject_cast<ReportWindow *>(&window);
            if (!report && isReport) // the list of labels, with their numbers
                for (auto *button : window.findChildren<QPushButton *>())
                    if (button->isDefault()) button->click();
            if (!report) return;
            isReport = true;
            if (window.findChild<RowList *>()) click(window, "load");
            const bool ofLabels = window.findChild<QWidget *>("trsbtn")->isHidden();
            EXPECT_TRUE(ofLabels || tellsSomething(report->sample().rows));
            click(window, "prtbtn");
        };
        open(name);
        if (!isReport) continue;
        ++reports;
        const QString paper = takePapers();
        EXPECT_FALSE(paper.isEmpty()) << messages.told.join(' ').toStdString();
        EXPECT_FALSE(paper.contains(u'…') || paper.contains("...")) << paper.left(200).toStdString();
    }
    EXPECT_GT(reports, 0);
}
