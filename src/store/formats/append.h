#pragma once
#include "store/row.h"
#include <functional>

class Store;
class TableFile;
namespace schema {
struct Field;
}

// Copying rows from outside into the store's tables, field by field by their names.

/// The value as the field keeps it; a text is read as a date or number where the field is one. Throws
/// TableFileError when the text is no such date or number, or the value is too wide.
Value valueFor(const schema::Field &field, const Value &value);

/// Adds the records of a table file to a table of the store, each value to the field of its name, and gives
/// how many were added. What the table lacks is dropped, what the file lacks stays blank. Throws
/// TableFileError with table, record and field when a value doesn't fit or a document number is taken. If the
/// file was opened to be mended, such a value stays blank instead, and of two records with one number the
/// first is kept. `read` is called for every record. Only inside write().
qint64 appendByName(TableFile &source, Store &store, std::string_view table,
                    const std::function<void()> &read = {});
