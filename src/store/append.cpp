/*
 * Copies rows from a table file or from memory into a store table, matching values to fields by
 * name. Both appendByName() overloads number the rows from 1 and pass them to append(), which
 * starts from a blank row, converts through valueFor() and inserts. A value that doesn't fit or a
 * duplicate number ends the run with a TableFileError naming table and record; rows inserted
 * before it are not taken back here.
 */
#include "store/append.h"
#include "store/store.h"
#include "store/table_file.h"

namespace {
QDate dateFrom(const QString &text) {
    // The forms are tried in order and must match the whole text: "2024/3/5" fails the first three
    // and is read by the last.
    for (const char *form : {"yyyy-MM-dd", "yyyyMMdd", "yyyy/MM/dd", "yyyy/M/d"})
        if (const QDate date = QDate::fromString(text, form); date.isValid()) return date;
    return {};
}
}

Value valueFor(const schema::Field &field, const Value &value) {
    const bool text = value.kind() == Value::Kind::Text;
    const auto refuse = [&](const char *reason) {
        throw TableFileError(QString("欄位 %1 的內容「%2」%3").arg(field.name, value.text(), reason));
    };
    Value result = value;
    switch (field.type) {
    case schema::Type::Number:
    case schema::Type::Integer:
        if (!text) break;
        if (value.isBlank())
            result = 0;
        else if (const auto number = Decimal::parse(value.text()))
            result = *number;
        else
            refuse("不是數字");
        break;
    case schema::Type::Date:
        if (value.kind() == Value::Kind::Date || value.isBlank()) break;
        result = dateFrom(value.text().trimmed());
        if (result.isBlank()) refuse("不是日期");
        break;
    default: break;
    }
    try {
        return Store::fitted(field, result);
    } catch (const std::range_error &) {
        refuse("超過欄位寬度");
    }
    return {};
}

namespace {
void append(const Row &source, qint64 number, Store &store, const schema::Table &table) {
    const auto refuse = [&](const QString &reason) {
        throw TableFileError(
            QString("%1 第 %2 筆: %3").arg(QString(table.name).toUpper()).arg(number).arg(reason));
    };
    Row row = store.blank(table.name);
    try {
        // A field that the source lacks keeps its value from blank(), and source columns unknown
        // to the table are ignored.
        for (const schema::Field &field : table.fields)
            if (const int at = source.find(field.name); at >= 0)
                row.set(field.name, valueFor(field, source.at(at)));
        store.insert(table, row);
    } catch (const TableFileError &error) {
        refuse(QString::fromUtf8(error.what()));
    } catch (const StoreError &error) {
        // Only a taken number is the row's fault; other store errors, such as a full disk, go on
        // unchanged.
        if (!error.duplicate()) throw;
        refuse("編號重複 (" + row.at(0).text() + ')');
    }
}
}

qint64 appendByName(TableFile &source, Store &store, std::string_view table) {
    qint64 count = 0;
    source.readEach([&](const Row &row) {
        append(row, ++count, store, schema::tableNamed(table));
        return true;
    });
    return count;
}

qint64 appendByName(const Rows &source, Store &store, std::string_view table) {
    qint64 count = 0;
    for (const Row &row : source) append(row, ++count, store, schema::tableNamed(table));
    return count;
}
