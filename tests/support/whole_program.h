#pragma once
#include "support/report_desk.h"

/// For tests that go from window to window, typing into their fields. A save asks no question.
struct WholeProgram : testing::Test, ReportDesk {
    WholeProgram() { shop.settings.set(Setting::ui_no_continue_after_save, true); }

    static void put(QWidget &window, const QString &field, const QString &text) {
        window.findChild<QLineEdit *>(field)->setText(text);
    }
    static QString shown(QWidget &window, const QString &field) {
        return window.findChild<QLineEdit *>(field)->text();
    }
};
