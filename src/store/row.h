#pragma once
#include "base/decimal.h"
#include <QDate>
#include <QList>
#include <QSharedData>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <variant>
#include <vector>

/// One value of a table or a statement. It knows its kind, and can be read as a text, a number or a date.
/// It is small, since a long report holds a hundred million of them.
class Value {
public:
    /// A calculated column may be a count or a sum of Decimal units. Where the statement doesn't show which,
    /// it is Undeclared and throws when it is read.
    enum class Kind { Blank, Text, Date, Number, Integer, Undeclared };

    Value() = default;
    Value(const QString &text) : m_value(Text(text)) {}
    Value(const char *text) : Value(QString::fromUtf8(text)) {}
    Value(Decimal number) : m_value(number) {}
    Value(int integer) : m_value(qint64(integer)) {}
    Value(qint64 integer) : m_value(integer) {}
    Value(bool on) : Value(on ? 1 : 0) {}
    Value(QDate date);
    static Value undeclared(qint64 integer) {
        Value v;
        v.m_value = Undeclared{integer};
        return v;
    }
    /// The date in its stored form, 2026-12-26 or empty.
    static Value storedDate(const QString &text) {
        Value v;
        v.m_value = Date(text);
        return v;
    }

    Kind kind() const { return Kind(m_value.index()); }
    bool isText() const { return kind() == Kind::Text || kind() == Kind::Date; }
    bool isBlank() const; ///< empty text, 0 or the empty date
    QString text() const; ///< numbers as people write them, dates as 2026-12-26
    Decimal number() const;
    qint64 integer() const;
    QDate date() const;
    bool on() const { return integer() != 0; }

    friend bool operator==(const Value &a, const Value &b);

private:
    qint64 plainNumber() const;
    /// All copies of a value share its text. An empty one takes no memory.
    struct SharedText : QSharedData {
        explicit SharedText(const QString &text) : text(text) {}
        const QString text;
    };
    struct Text {
        explicit Text(const QString &text) : shared(text.isEmpty() ? nullptr : new SharedText(text)) {}
        QExplicitlySharedDataPointer<const SharedText> shared;
    };
    struct Date : Text {
        using Text::Text;
    };
    struct Undeclared {
        qint64 number;
    };
    std::variant<std::monostate, Text, Date, Decimal, qint64, Undeclared> m_value; ///< in the order of Kind
};

/// Column names that the rows of one result share.
class Columns {
public:
    explicit Columns(std::vector<std::string> names);
    int size() const { return int(m_names.size()); }
    const std::string &name(int at) const { return m_names[at]; }
    int find(std::string_view name) const; ///< -1 when there is none; names are in lower case

private:
    std::vector<std::string> m_names;
    std::unordered_map<std::string_view, int> m_places;
};

/// A record in memory: row["goodno"].text(), row.set("quantity", 3). Copies share their values until one of
/// them is changed.
class Row {
public:
    Row() = default;
    explicit Row(std::shared_ptr<const Columns> columns);
    Row(std::shared_ptr<const Columns> columns, QList<Value> values)
        : m_columns(std::move(columns))
        , m_values(std::move(values)) {}
    /// A row that belongs to no table, made of names and values.
    Row(std::initializer_list<std::pair<const char *, Value>> pairs);

    explicit operator bool() const { return m_columns != nullptr; }
    int size() const { return int(m_values.size()); }
    const std::string &name(int at) const { return m_columns->name(at); }
    const Value &at(int place) const { return m_values[place]; }
    bool has(std::string_view name) const { return m_columns && m_columns->find(name) >= 0; }
    /// Throws std::out_of_range for a name that the row doesn't have.
    const Value &operator[](std::string_view name) const { return m_values[place(name)]; }
    void set(std::string_view name, Value value) { m_values[place(name)] = std::move(value); }
    void set(int place, Value value) { m_values[place] = std::move(value); }
    int find(std::string_view name) const { return m_columns ? m_columns->find(name) : -1; }
    /// Takes the values of all columns that both rows have, the record number aside.
    void take(const Row &other);
    /// Compares the values only, so both rows must have the same columns.
    friend bool operator==(const Row &a, const Row &b) { return a.m_values == b.m_values; }

private:
    int place(std::string_view name) const;
    std::shared_ptr<const Columns> m_columns;
    QList<Value> m_values;
};

using Rows = std::vector<Row>;
