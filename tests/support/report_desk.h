#pragma once
#include "all_windows.h"
#include "devices/printers.h"
#include "framework/forms/form.h"
#include "framework/widgets/row_list.h"
#include "support/output_of.h"
#include "support/test_desk.h"
#include <QAbstractButton>
#include <QPrinter>

inline void click(QWidget &window, const char *button) {
    window.findChild<QAbstractButton *>(button)->click();
}

/// A shop with all windows, whose reports are printed into files.
struct ReportDesk : TestDesk {
    const QString papers = shop.folder.filePath("papers");

    ReportDesk() {
        windows = allWindows();
        shop.devices.openPrinter = openPrinter;
        shop.devices.reportPrinter.name = "file:" + papers;
    }

    /// Opens a window, fills in these fields, works in it and closes it.
    void in(const char *name, const Row &choice, const std::function<void(QWidget &)> &work) {
        inDialog([&](QWidget &window) {
            for (int i = 0; i < choice.size(); ++i)
                window.findChild<Form *>()->setValue(choice.name(i), choice.at(i));
            work(window);
            picture(window, name);
            static_cast<QDialog &>(window).done(0);
        });
        desk.open(name);
    }

    /// The text of all papers since the last call, in the order of their names, with single blanks.
    QString takePapers() {
        QString all;
        for (const QFileInfo &file : QDir(papers).entryInfoList({"*.pdf"}, QDir::Files, QDir::Name)) {
            all += textOfPdf(file.filePath());
            if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
                QFile::copy(file.filePath(),
                            QString("%1/%2-%3.pdf").arg(folder, file.baseName()).arg(file.size()));
            QFile::remove(file.filePath());
        }
        return all.simplified();
    }

    /// What a report window prints for this choice; one with a list loads it first.
    QString printed(const char *name, const Row &choice = {}) {
        in(name, choice, [](QWidget &window) {
            if (window.findChild<RowList *>()) click(window, "load");
            click(window, "prtbtn");
        });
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

inline testing::AssertionResult holds(const QString &paper, std::initializer_list<const char *> parts) {
    for (const char *part : parts)
        if (!paper.contains(part))
            return testing::AssertionFailure() << part << " is not in " << paper.toStdString();
    return testing::AssertionSuccess();
}
