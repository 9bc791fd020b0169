/*
 * Values are converted when they are read, according to the kind they hold, and two values of
 * different kinds are compared as numbers or, failing that, as texts. A Row keeps its values by
 * place and finds the place of a name in a Columns that it shares with other rows.
 */
#include "store/row.h"
#include <algorithm>
#include <stdexcept>

[[noreturn]] static void refuseUndeclared() {
    throw std::logic_error("a calculated column must be declared: AS [name:count] or AS [name:amount]");
}

Value::Value(QDate date) : m_value(Date(date.isValid() ? date.toString(Qt::ISODate) : QString())) {}

/// As it is stored: Decimal units, or the integer.
qint64 Value::plainNumber() const {
    // The same figure has different plain numbers as Decimal and as integer, so they can be
    // compared only within one kind. Texts and dates give 0, on which isBlank() relies.
    switch (kind()) {
    case Kind::Number: return std::get<Decimal>(m_value).inUnits();
    case Kind::Integer: return std::get<qint64>(m_value);
    case Kind::Undeclared: return std::get<Undeclared>(m_value).number;
    default: return 0;
    }
}

// Zero is zero in either reading, so an Undeclared value can be asked without throwing. The text
// "0" is not blank, the number 0 is.
bool Value::isBlank() const {
    return plainNumber() == 0 && (!isText() || QStringView(text()).trimmed().isEmpty());
}

QString Value::text() const {
    switch (kind()) {
    case Kind::Number: return number().text();
    case Kind::Integer: return QString::number(integer());
    case Kind::Undeclared: refuseUndeclared();
    default: break;
    }
    // std::get_if finds only the exact type held. A Date is not found as Text although it derives
    // from it, so both are tried.
    const Text *text = std::get_if<Date>(&m_value);
    if (!text) text = std::get_if<Text>(&m_value);
    return text && text->shared ? text->shared->text : QString();
}

Decimal Value::number() const {
    switch (kind()) {
    case Kind::Number: return std::get<Decimal>(m_value);
    case Kind::Integer: return std::get<qint64>(m_value);
    case Kind::Undeclared: refuseUndeclared();
    default: return Decimal::from(text());
    }
}

qint64 Value::integer() const {
    return kind() == Kind::Integer ? std::get<qint64>(m_value) : number().whole();
}

QDate Value::date() const { return isText() ? QDate::fromString(text(), Qt::ISODate) : QDate(); }

bool operator==(const Value &a, const Value &b) {
    // Relies on the order of Kind: Number, Integer and Undeclared come last.
    const auto numeric = [](const Value &v) { return v.kind() >= Value::Kind::Number; };
    // Two Undeclared values are compared here without throwing. Against another numeric kind,
    // number() throws in the next step.
    if (a.kind() == b.kind() && numeric(a)) return a.plainNumber() == b.plainNumber();
    if (numeric(a) && numeric(b)) return a.number() == b.number();
    // A 0, an empty text and one of spaces are all equal to each other, though their texts differ.
    if (a.isBlank() && b.isBlank()) return true;
    return a.text() == b.text();
}

Columns::Columns(std::vector<std::string> names) : m_names(std::move(names)) {
    for (int i = 0; i < size(); ++i) {
        std::ranges::transform(m_names[i], m_names[i].begin(),
                               [](unsigned char c) { return std::tolower(c); });
        // The keys are views into m_names, so a name must be in lower case before this and must
        // not change afterwards. Of two equal names the first keeps its place, since emplace
        // doesn't overwrite.
        m_places.emplace(m_names[i], i);
    }
}

int Columns::find(std::string_view name) const {
    const auto found = m_places.find(name);
    return found == m_places.end() ? -1 : found->second;
}

// m_columns is declared before m_values, so it is already filled when its size is asked.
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

// A row without columns throws for every name, just as for an unknown one.
int Row::place(std::string_view name) const {
    const int found = m_columns ? m_columns->find(name) : -1;
    if (found < 0) throw std::out_of_range("no field " + std::string(name));
    return found;
}

// Places may differ between the two rows, so each is looked up by name. Fields that the other
// lacks keep their values, and "id" stays so that this remains the same record.
void Row::take(const Row &other) {
    for (int i = 0; i < size(); ++i) {
        if (name(i) == "id") continue;
        const int from = other.m_columns ? other.m_columns->find(name(i)) : -1;
        if (from >= 0) m_values[i] = other.m_values[from];
    }
}
