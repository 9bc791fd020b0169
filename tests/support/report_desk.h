#pragma once
#include "all_windows.h"
#include "devices/printers.h"
#include "framework/forms/form.h"
#include "framework/widgets/row_list.h"
#include "support/output_of.h"
#include "support/test_desk.h"
#include <QAbstractButton>
#include <QPrinter>

/// The visible button of this name, or whose caption begins so.
inline void click(QWidget &window, const QString &button) {
    for (auto *each : window.findChildren<QAbstractButton *>())
        if (each->isVisible() && (each->objectName() == button || each->text().startsWith(button)))
            return each->click();
    ADD_FAILURE() << "no button " << button.toStdString();
}

/// A shop with all windows, whose reports are printed into files.
struct ReportDesk : TestDesk {
    const QString papers = shop.folder.filePath("papers");

    ReportDesk() {
        windows = allWindows();
        shop.devices.openPrinter = openPrinter;
        shop.devices.reportPrinter.name = "file:" + papers;
    }

    /// Opens a window, works in it and closes it.
    void in(const char *name, const std::function<void(QWidget &)> &steps, const Values &arguments = {}) {
        inDialog([&](QWidget &window) {
            steps(window);
            if (window.isVisible()) static_cast<QDialog &>(window).done(0);
        });
        desk.open(name, arguments);
    }
    /// The same after these fields were filled in.
    void in(const char *name, const Row &choice, const std::function<void(QWidget &)> &work,
            const Values &arguments = {}) {
        const auto steps = [&](QWidget &window) {
            for (int i = 0; i < choice.size(); ++i)
                window.findChild<Form *>()->setValue(choice.name(i), choice.at(i));
            work(window);
            picture(window, name);
        };
        in(name, steps, arguments);
    }

    QString paper(const QString &title) const { return papers + '/' + title + ".pdf"; }
    /// The text of a printed paper, which is then thrown away. PICTURES gets a copy.
    QString takePaper(const QString &title) const {
        const QString text = textOfPdf(paper(title));
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            QFile::copy(paper(title), QString("%1/%2-%3.pdf").arg(folder, title).arg(qHash(text)));
        QFile::remove(paper(title));
        return text;
    }
    /// That of all papers since the last call, in the order of their names, with single blanks.
    QString takePapers() const {
        QString all;
        for (const QFileInfo &file : QDir(papers).entryInfoList({"*.pdf"}, QDir::Files, QDir::Name))
            all += takePaper(file.completeBaseName());
        return all.simplified();
    }

    /// What a report window prints for this choice; one with a list loads it first.
    QString printed(const char *name, const Row &choice = {}, const Values &arguments = {}) {
        const auto print = [](QWidget &window) {
            if (window.findChild<RowList *>()) click(window, "load");
            click(window, "prtbtn");
        };
        in(name, choice, print, arguments);
        return takePapers();
    }

    Rows listed(const char *name, const Row &choice = {}) {
        Rows rows;
        in(name, choice, [&](QWidget &window) {
            click(window, "load");
            rows = window.findChild<RowList *>()->rows();
        });
        return rows;
    }
};

inline testing::AssertionResult holds(const QString &paper, const QString &part) {
    if (paper.contains(part)) return testing::AssertionSuccess();
    return testing::AssertionFailure() << part.toStdString() << " is not in: " << paper.toStdString();
}
inline testing::AssertionResult holds(const QString &paper, std::initializer_list<const char *> parts) {
    for (const char *part : parts)
        if (!paper.contains(part)) return holds(paper, part);
    return testing::AssertionSuccess();
}
