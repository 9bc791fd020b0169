/*
 * Builds one CREATE TABLE statement for each table from the columns that have a form in the chosen
 * layout, then an index on its key. The layout is an index into the forms of each column.
 */
#pragma once
#include "core/server.h"
#include "exchange/layouts.h"
#include "schema/schema.h"
#include <QStringList>

/// Gives a server the twelve tables of a head office, with just the columns that this layout writes.
inline void createOfficeTables(Server &server, int layout) {
    for (const char *table : {"outp", "opitem", "inp", "ipitem", "sgoods", "sgitem", "ctm", "goods", "sup",
                              "possch", "stock", "sales"}) {
        QStringList columns;
        for (const OfficeColumn &column : officeColumns(table)) {
            const ValueForm &form = column.forms[layout];
            if (form.kind == ValueForm::None) continue;
            // The first column written becomes the key, of fixed width whatever its form.
            const bool isKey = columns.isEmpty();
            columns << column.name + QString(isKey                            ? " char(30)"
                                             : form.kind == ValueForm::Number ? " numeric"
                                             : form.kind == ValueForm::Date   ? " varchar(8)"
                                                                              : " text");
        }
        server.execute(QString("CREATE TABLE st_%1 (%2)").arg(table, columns.join(',')));
        // Takes the first column of the whole list, so that one needs a form in the layout too.
        server.execute(QString("CREATE INDEX key_%1 ON st_%1 (%2)").arg(table, officeColumns(table)[0].name));
    }
}
