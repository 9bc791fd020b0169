#pragma once
#include "support/whole_program.h"
#include "trade/customers/ledger.h"
#include "trade/sample/sample.h"
#include <QPlainTextEdit>

/// The sample shop with all its windows, prepayments switched on, and papers that can be read back.
struct MemberTest : WholeProgram {
    MemberTest() {
        loadSample(shop);
        shop.settings.set(Setting::sys_qty_decimals, "0"); // points are written as quantities
        shop.session.user = "S01";
        shop.settings.set(Setting::pre_enabled, true);
        shop.settings.set(Setting::num_points_mode, '0');
        shop.settings.set(Setting::num_prepay_mode, '0');
        shop.devices.openPrinter = [this](const QString &, const QString &title) {
            return openPrinter("file:" + papers, title);
        };
    }

    /// "points prepaid"
    QString balances(const char *customer = "C0002") {
        return balanceOf(shop.store, Balance::Points, customer).text() + ' ' +
               balanceOf(shop.store, Balance::Prepaid, customer).text();
    }
    /// Types over what a field holds.
    static void fill(QWidget &window, const char *field, const QString &text) {
        if (auto *memo = window.findChild<QPlainTextEdit *>(field)) return memo->setPlainText(text);
        auto *line = window.findChild<QLineEdit *>(field);
        ASSERT_TRUE(line && !line->isReadOnly()) << field;
        line->selectAll();
        line->insert(text);
    }

    /// What a report window prints after these fields were filled.
    QString report(const char *name, const std::map<const char *, QString> &choice = {},
                   const Values &arguments = {}) {
        const auto print = [&](QWidget &window) {
            for (const auto &[field, text] : choice) fill(window, field, text);
            picture(window, name);
            click(window, "prtbtn");
        };
        in(name, print, arguments);
        return takePapers();
    }
};
