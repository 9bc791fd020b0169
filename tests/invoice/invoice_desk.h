/*
 * Sets up a shop that issues invoices, for window tests that run against its store. The
 * constructor fills in the company and whole-dollar amounts first, so each test begins with these.
 * A test then puts sales and number books straight into the tables with sell() and ownBook(),
 * opens a window, and reads its list back through column(). Nothing passes through the till here,
 * so a test must give every amount that differs from the 105-dollar sale.
 */
#pragma once
#include "framework/forms/form.h"
#include "support/test_outside.h"
#include "support/whole_program.h"
#include <QTableView>

/// A shop with a company, and sales with invoices.
struct InvoiceDesk : WholeProgram {
    InvoiceDesk() {
        shop.settings.set(Setting::sys_amount_decimals, "0");
        shop.add("company", {{"titleno", "01"}, {"titlename", "好味餅店"}, {"idno", "04595257"}});
    }

    static Form &form(QWidget &window) { return *window.findChild<Form *>(); }
    static QTableView &grid(QWidget &window) { return *window.findChild<QTableView *>(); }
    /// What one column of the window's list shows, from top to bottom.
    static QString column(QWidget &window, int place) {
        QStringList cells;
        const QAbstractItemModel *model = grid(window).model();
        // The cells are joined with a bar, so "S1|S2" means two rows in that order. No rows and
        // one empty cell both give an empty text.
        for (int row = 0; row < model->rowCount(); ++row) cells << model->index(row, place).data().toString();
        return cells.join('|');
    }

    /// A sale of today, of 105 dollars with the tax in them, unless `more` says otherwise.
    void sell(const QString &number, const QString &invoice, const Row &more = {}) {
        Row sale = shop.store.blank("outp");
        sale.take({{"tradeno", number},
                   {"recpno", invoice},
                   {"rem", '/' + invoice},
                   {"tradedate", shop.clock.today()},
                   {"tradetime", "09:30"},
                   {"chkcode", "0042"},
                   {"taxmark", 2},
                   {"taxrate", 5},
                   {"amount", 105},
                   {"taxamount", 105},
                   {"saleamo", 105},
                   {"tamount", 105}});
        // This has to come after the defaults, as the later value of a column replaces the earlier
        // one.
        sale.take(more);
        shop.store.write([&] { shop.store.insert("outp", sale); });
        // The item stays at 105 dollars even when `more` changes the amounts of the sale.
        shop.add("opitem", {{"tradeno", number}, {"goodno", "A"}, {"tradeqty", 1}, {"saleprice", 105}});
    }
    /// The shop's own numbers AB00000000 to AB99999999 of two months.
    void ownBook(const char *firstMonth, const char *lastMonth) {
        shop.add("recpseq", {{"tradeno", firstMonth},
                             {"titleno", "01"},
                             {"brecpmoth", firstMonth},
                             {"erecpmoth", lastMonth},
                             {"rphead2", "AB"},
                             {"init2", "00000000"},
                             {"final2", "99999999"}});
    }
    QString fileWith(const QByteArray &bytes) {
        return writeFile(shop.folder.filePath("A list with a rather long Name, in both cases.csv"), bytes);
    }
    qint64 count(const char *table) {
        return shop.store.readValue(QString("SELECT count(*) FROM ") + table).integer();
    }
};
