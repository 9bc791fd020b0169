#pragma once
#include "all_windows.h"
#include "devices/printers.h"
#include "support/output_of.h"
#include "support/test_desk.h"
#include <QAbstractButton>
#include <QLineEdit>
#include <QPrinter>

/// For tests that go from window to window. Reports are printed into the shop's folder "pdf".
struct WholeProgram : testing::Test, TestDesk {
    WholeProgram() {
        windows = allWindows();
        shop.settings.set(Setting::ui_no_continue_after_save, true);
        shop.devices.openPrinter = openPrinter;
        shop.devices.reportPrinter.name = "file:" + shop.folder.filePath("pdf");
    }

    /// Opens a window, works in it and closes it.
    void in(const char *name, const std::function<void(QWidget &)> &steps, const Values &arguments = {}) {
        inDialog([&](QWidget &window) {
            steps(window);
            if (window.isVisible()) static_cast<QDialog &>(window).done(0);
        });
        desk.open(name, arguments);
    }
    /// The button of this name, or whose caption begins so.
    static void click(QWidget &window, const QString &button) {
        for (auto *each : window.findChildren<QAbstractButton *>())
            if (each->isVisible() && (each->objectName() == button || each->text().startsWith(button)))
                return each->click();
        ADD_FAILURE() << "no button " << button.toStdString();
    }
    static void put(QWidget &window, const QString &field, const QString &text) {
        window.findChild<QLineEdit *>(field)->setText(text);
    }
    static QString shown(QWidget &window, const QString &field) {
        return window.findChild<QLineEdit *>(field)->text();
    }

    QString paper(const QString &title) const { return shop.folder.filePath("pdf/" + title + ".pdf"); }
    /// The text of a printed report, which is then thrown away. PICTURES gets a copy.
    QString printed(const QString &title) const {
        const QString text = textOfPdf(paper(title));
        if (const QString folder = qEnvironmentVariable("PICTURES"); !folder.isEmpty())
            QFile::copy(paper(title), QString("%1/%2-%3.pdf").arg(folder, title).arg(text.size()));
        QFile::remove(paper(title));
        return text;
    }
};
