#pragma once
#include "store/formats/import_file.h"
#include "store/store.h"

/// Stores the lines of a file as records of a master table, each column in one field.
class RecordImport {
public:
    /// The first of the fields is the key. A record that exists takes the file's values when `replace` is
    /// set; its other fields stay.
    RecordImport(Store &store, std::string_view table, const std::vector<std::string> &fields, bool replace);

    /// How a file holds a field: a memo as a text of 250, a whole number in 4 places, a date in 8.
    static schema::Field inFile(const schema::Field &field);
    /// How a file of this kind is read. A Csv has titles, and each of its lines must have all columns: a
    /// missing one would empty that field of a record that is replaced.
    FileFormat format(FileFormat::Kind kind) const;

    /// Stores one line and gives its key; nothing when an existing record was left alone. Only inside
    /// write().
    std::optional<QString> take(const FileLine &line);
    /// The key that take() would store this line under.
    QString keyOf(const FileLine &line) const { return code(m_fields[0], line.code(0, m_fields[0])); }

private:
    /// Without the blanks before it, unless it is on file with them.
    QString code(const schema::Field &field, const QString &typed) const;

    Store &m_store;
    const QString m_table;
    const bool m_replace;
    std::vector<schema::Field> m_fields;
    QString m_find, m_insert, m_update;
};
