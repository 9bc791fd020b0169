/*
 * Reads serial records together with the names that belong to their codes, in one statement.
 */
#include "merchandise/serial_rows.h"
#include "store/sorted_read.h"

Rows serialsWithNames(Store &store, const Condition &where, const Going &going) {
    // `%3` serves both sides, as the code's column has the same name in both tables. A blank or
    // unknown code gives an empty name; of several records with the same code the one with the
    // lowest `id` counts.
    const QString name = "ifnull((SELECT %1 FROM %2 WHERE %3=s.%3 AND %3<>'' ORDER BY id LIMIT 1), '') AS %1";
    const QStringList names{name.arg("goodname", "goods", "goodno"), name.arg("ctmname", "ctm", "ctmno"),
                            name.arg("supname", "sup", "supno")};
    return readSorted(store, {"pdsn", "s"},
                      "SELECT s.*, " + names.join(u',') + " FROM pdsn s WHERE {slice} AND " + where.sql,
                      where.values, {"sno"}, going);
}
