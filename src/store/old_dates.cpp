/*
 * Sends one UPDATE for each table that has date fields, and compares dates as texts: '1899-12-30'
 * is less than '1901', '1901-01-01' is not.
 */
#include "store/old_dates.h"
#include "store/store.h"

void emptyOldDates(Store &store, std::span<const schema::Table> tables) {
    for (const schema::Table &table : tables) {
        QStringList emptied, old;
        for (const schema::Field &field : table.fields) {
            if (field.type != schema::Type::Date) continue;
            emptied << QString("%1 = iif(%1 < '%2', '', %1)").arg(field.name, firstYear);
            // An empty text is also less than '1901'. Without the first test, every row with an
            // empty date would be written again.
            old << QString("(%1 > '' AND %1 < '%2')").arg(field.name, firstYear);
        }
        if (!old.empty())
            store.execute(QString("UPDATE main.%1 SET %2 WHERE %3")
                              .arg(table.name, emptied.join(", "), old.join(" OR ")));
    }
}
