#include "store/row.h"
#include <algorithm>
#include <stdexcept>

[[noreturn]] static void refuseUndeclared() {
    throw std::logic_error("a calculated column must be declared: AS [name:count] or AS [name:amount]");
}

Value::Value(QDate date) : m_kind(Kind::Date) {
    if (date.isValid()) m_text = date.toString(Qt::ISODate);
}

bool Value::isBlank() const { return m_number == 0 && QStringView(m_text).trimmed().isEmpty(); }

QString Value::text() const {
    switch (m_kind) {
    case Kind::Number: return Decimal::fromUnits(m_number).text();
    case Kind::Integer: return QString::number(m_number);
    case Kind::Undeclared: refuseUndeclared();
    default: return m_text;
    }
}

Decimal Value::number() const {
    switch (m_kind) {
    case Kind::Number: return Decimal::fromUnits(m_number);
    case Kind::Integer: return Decimal(m_number);
    case Kind::Undeclared: refuseUndeclared();
    default: return Decimal::from(m_text);
    }
}

qint64 Value::integer() const {
    switch (m_kind) {
    case Kind::Number: return Decimal::fromUnits(m_number).whole();
    case Kind::Integer: return m_number;
    case Kind::Undeclared: refuseUndeclared();
    default: return Decimal::from(m_text).whole();
    }
}

QDate Value::date() const { return QDate::fromString(m_text, Qt::ISODate); }

bool operator==(const Value &a, const Value &b) {
    const auto numeric = [](const Value &v) { return v.m_kind >= Value::Kind::Number; };
    if (a.m_kind == b.m_kind && numeric(a)) return a.m_number == b.m_number;
    if (numeric(a) && numeric(b)) return a.number() == b.number();
    if (a.isBlank() && b.isBlank()) return true;
    return a.text() == b.text();
}

Columns::Columns(std::vector<std::string> names) : m_names(std::move(names)) {
    for (int i = 0; i < size(); ++i) {
        std::ranges::transform(m_names[i], m_names[i].begin(),
                               [](unsigned char c) { return std::tolower(c); });
        m_places.emplace(m_names[i], i);
    }
}

int Columns::find(std::string_view name) const {
    const auto found = m_places.find(name);
    return found == m_places.end() ? -1 : found->second;
}

Row::Row(std::shared_ptr<const Columns> columns)
    : m_columns(std::move(columns))
    , m_values(m_columns->size()) {}

Row::Row(std::initializer_list<std::pair<const char *, Value>> pairs) {
    std::vector<std::string> names;
    for (const auto &[name, value] : pairs) {
        names.emplace_back(name);
        m_values.push_back(value);
    }
    m_columns = std::make_shared<Columns>(std::move(names));
}

int Row::place(std::string_view name) const {
    const int found = m_columns ? m_columns->find(name) : -1;
    if (found < 0) throw std::out_of_range("no field " + std::string(name));
    return found;
}

void Row::take(const Row &other) {
    for (int i = 0; i < size(); ++i) {
        if (name(i) == "id") continue;
        const int from = other.m_columns ? other.m_columns->find(name(i)) : -1;
        if (from >= 0) m_values[i] = other.m_values[from];
    }
}
