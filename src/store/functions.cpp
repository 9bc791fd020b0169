/*
 * Lets SQL statements compare texts in Big5 order and calculate with amounts without floating
 * point. The functions read Decimal columns as the integers they are stored as, calculate in
 * Decimal and give the units back as an integer.
 */
#include "store/functions.h"
#include "base/big5.h"
#include "base/decimal.h"
#include <sqlite3.h>

namespace {
// SQLite passes lengths in bytes and promises no closing zero, so both texts are taken by length.
int compare(void *, int leftSize, const void *left, int rightSize, const void *right) {
    return big5::compareUtf8({static_cast<const char *>(left), size_t(leftSize)},
                             {static_cast<const char *>(right), size_t(rightSize)});
}

// SQLite reads NULL as 0 here, so an empty column counts as zero.
Decimal argument(sqlite3_value *value) { return Decimal::fromUnits(sqlite3_value_int64(value)); }

void multiply(sqlite3_context *context, int, sqlite3_value **values) {
    try {
        // A product is the ratio a * b / 1, so it shares the rounding to values[2] decimals with
        // iratio.
        const Decimal product =
            Decimal::ratio(argument(values[0]), argument(values[1]), 1, sqlite3_value_int(values[2]));
        sqlite3_result_int64(context, product.inUnits());
    } catch (const std::exception &error) {
        // An exception must not run through SQLite's C code, so it ends the statement as an SQL
        // error.
        sqlite3_result_error(context, error.what(), -1);
    }
}

void ratio(sqlite3_context *context, int, sqlite3_value **values) {
    try {
        const Decimal share = Decimal::ratio(argument(values[0]), argument(values[1]), argument(values[2]),
                                             sqlite3_value_int(values[3]));
        sqlite3_result_int64(context, share.inUnits());
    } catch (const std::exception &error) {
        sqlite3_result_error(context, error.what(), -1);
    }
}

void round(sqlite3_context *context, int, sqlite3_value **values) {
    sqlite3_result_int64(context, argument(values[0]).rounded(sqlite3_value_int(values[1])).inUnits());
}
}

void addFunctions(sqlite3 *db) {
    sqlite3_create_collation_v2(db, "BIG5", SQLITE_UTF8, nullptr, compare, nullptr);
    // Deterministic lets SQLite use the functions in indexes and calculate constant calls once;
    // innocuous allows them in views and triggers even where the schema isn't trusted.
    const int flags = SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS;
    sqlite3_create_function_v2(db, "imul", 3, flags, nullptr, multiply, nullptr, nullptr, nullptr);
    sqlite3_create_function_v2(db, "iratio", 4, flags, nullptr, ratio, nullptr, nullptr, nullptr);
    sqlite3_create_function_v2(db, "iround", 2, flags, nullptr, round, nullptr, nullptr, nullptr);
}
