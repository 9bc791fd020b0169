/*
 * Stores file lines as records of one table. The constructor fixes the fields and builds three
 * statements from them; take() then fills a list of values in the same order, looks up the key and
 * inserts, updates or leaves the record. Columns of the file, entries of m_fields and placeholders
 * in the SQL thus go by one order, with the key first.
 */
#include "store/formats/record_import.h"
#include "base/big5.h"
#include "schema/codes.h"

RecordImport::RecordImport(Store &store, std::string_view tableName, const std::vector<std::string> &fields,
                           bool replace)
    : m_store(store)
    , m_table(QString::fromUtf8(tableName))
    , m_replace(replace) {
    const schema::Table &table = schema::tableNamed(tableName);
    QStringList names;
    for (const std::string &name : fields) {
        const schema::Field *field = table.field(name);
        if (!field) throw std::logic_error("no field " + name + " in " + table.name);
        m_fields.push_back(*field);
        names << field->name;
    }
    m_find = QString("SELECT id FROM %1 WHERE %2=? ORDER BY id LIMIT 1").arg(table.name, names.at(0));
    m_insert = QString("INSERT INTO %1 (%2) VALUES (%3)")
                   .arg(table.name, names.join(u','), QStringList(names.size(), "?").join(u','));
    // With the fields A and B this gives SET A=?,B=? WHERE id=?, so the id has to be the last
    // value.
    m_update = QString("UPDATE %1 SET %2=? WHERE id=?").arg(table.name, names.join("=?,"));
}

schema::Field RecordImport::inFile(const schema::Field &field) {
    switch (field.type) {
    case schema::Type::Memo: return schema::C(field.name, 250);
    case schema::Type::Integer: return {field.name, field.type, 4};
    case schema::Type::Date: return {field.name, field.type, 8};
    default: return field;
    }
}

FileFormat RecordImport::format(FileFormat::Kind kind) const {
    std::vector<int> widths;
    for (const schema::Field &field : m_fields) widths.push_back(inFile(field).width);
    return {kind, kind == FileFormat::Csv, widths, int(m_fields.size())};
}

// Asks the table only when trimming changes the text. With " 12" typed, the result is " 12" if a
// record has exactly that in this field, else "12".
QString RecordImport::code(const schema::Field &field, const QString &typed) const {
    const QString trimmed = typed.trimmed();
    if (typed == trimmed) return typed;
    const QString asTyped = QString("SELECT id FROM %1 WHERE %2=? LIMIT 1").arg(m_table, field.name);
    return m_store.readOne(asTyped, {typed}) ? typed : trimmed;
}

std::optional<QString> RecordImport::take(const FileLine &line) {
    const QString key = keyOf(line);
    Values values{key};
    for (int column = 1; column < int(m_fields.size()); ++column) {
        const schema::Field &field = m_fields[column];
        const bool memo = field.type == schema::Type::Memo; // it keeps its line breaks
        values.push_back(memo ? Value(big5::fit(line.text(column), inFile(field).width))
                              : line.value(column, field));
        if (schema::isScanned(field.name)) values.back() = code(field, values.back().text());
    }
    // Looked up with the key as keyOf() cleaned it; of several records with it, the one with the
    // lowest id is taken.
    const Value id = m_store.readValue(m_find, {key});
    if (id.isBlank()) {
        m_store.execute(m_insert, values);
    } else if (m_replace) {
        values.push_back(id);
        m_store.execute(m_update, values);
    } else {
        return std::nullopt;
    }
    return key;
}
