/*
 * Copies the records of a table file into a store table by field name, and leaves it to the file
 * what becomes of bad ones. valueFor() converts or throws; append() catches that and passes the
 * trouble to TableFile::mend(), and when mend() returns, the field keeps its blank value and the
 * row goes on. Texts that will be cut are reported through remark() beforehand, as cutting raises
 * no error.
 */
#include "store/formats/append.h"
#include "store/formats/table_file.h"
#include "store/store.h"
#include <QRegularExpression>

namespace {
QDate dateFrom(const QString &text) {
    for (const char *form : {"yyyy-MM-dd", "yyyyMMdd", "yyyy/MM/dd", "yyyy/M/d"})
        if (const QDate date = QDate::fromString(text, form); date.isValid()) return date;
    return {};
}

// Tells apart why Decimal::parse() failed: plain digits such as "-12.5" are reported as too wide,
// while "1,200" or "abc" is reported as no number.
bool looksLikeNumber(const QString &text) {
    static const QRegularExpression digits(R"(^\s*[-+]?\d+\.?\d*\s*$)");
    return text.contains(digits);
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
        // A value that isn't text skips the parsing and goes straight to the check of its width
        // below.
        if (!text) break;
        if (value.isBlank())
            result = 0;
        else if (const auto number = Decimal::parse(value.text()))
            result = *number;
        else
            refuse(looksLikeNumber(value.text()) ? "超過欄位寬度" : "不是數字");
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
bool append(const Row &source, Store &store, const schema::Table &table, TableFile &file) {
    Row row = store.blank(table.name);
    for (int place = 0; place < row.size(); ++place) {
        // Relies on the blank row having its places in the order of table.fields.
        const schema::Field &field = table.fields[place];
        const int at = source.find(field.name);
        if (at < 0) continue;
        try {
            row.set(place, valueFor(field, source.at(at)));
        } catch (const TableFileError &error) {
            // Cuts the start of valueFor()'s message, as the field is named separately: "欄位 X
            // 的內容「abc」不是數字" becomes "內容「abc」不是數字". The wording there and the separator here must
            // change together.
            file.mend(field.name, error.text().section(" 的", 1),
                      field.type == schema::Type::Date ? "日期留白" : "改為 0");
        }
    }
    try {
        store.insert(table, row);
        return true;
    } catch (const StoreError &error) {
        if (!error.duplicate()) throw;
        file.mend({}, "編號重複 (" + row.at(0).text() + ')', "只保留第一筆");
        return false;
    }
}
}

qint64 appendByName(TableFile &source, Store &store, std::string_view name,
                    const std::function<void()> &read) {
    const schema::Table &table = schema::tableNamed(name);
    std::vector<const schema::Field *> narrower; // texts that may be cut
    for (const schema::Field &field : table.fields)
        if (const auto *wide = source.field(field.name);
            wide && field.type == schema::Type::Text &&
            (wide->type == schema::Type::Memo || wide->width > field.width))
            narrower.push_back(&field);
    qint64 count = 0;
    source.readEach([&](const Row &row) {
        for (const schema::Field *field : narrower)
            if (const Value &text = row[field->name]; Store::fitted(*field, text) != text)
                source.remark(field->name, "內容「" + text.text() + "」超過欄位寬度", "只取前段");
        // Adds 1 only for an inserted record; a dropped duplicate gives false, yet read() is still
        // called for it.
        count += append(row, store, table, source);
        if (read) read();
        return true;
    });
    return count;
}
