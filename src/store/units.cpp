#include "store/units.h"
#include <QRegularExpression>
#include <QSet>
#include <stdexcept>

using schema::Type;

namespace {
/// Splits a statement into names, numbers and operators, in lower case. Every parameter gets its number,
/// "?3"; a field loses the table before it, and a quoted text its content.
QStringList wordsOf(const QString &sql) {
    static const QRegularExpression piece(R"('[^']*'|\[[^\]]*\]|\?\d*|[\w.]+|[<>=!|]+|\S)");
    QStringList words;
    int highest = 0;
    for (const QRegularExpressionMatch &match : piece.globalMatch(sql)) {
        QString word = match.captured().toLower();
        if (word.startsWith(u'?')) {
            const int number = word.size() > 1 ? word.mid(1).toInt() : highest + 1;
            highest = std::max(highest, number);
            word = '?' + QString::number(number);
        } else if (word.startsWith(u'\'')) {
            word = "''";
        } else if (word.front().isLetter()) {
            word = word.section(u'.', -1);
        }
        if (!word.isEmpty()) words << word;
    }
    return words;
}

bool isOperand(const QString &word) {
    return word.startsWith(u'?') || (!word.isEmpty() && word[0].isDigit());
}
bool compares(const QString &word) { return !word.isEmpty() && QStringView(u"<>=!").contains(word[0]); }

bool endsExpression(const QString &word) {
    static const QSet<QString> ends{",",    "select", "distinct", "from",  "where",   "having", "on",
                                    "case", "when",   "then",     "else",  "end",     "and",    "or",
                                    "not",  "in",     "is",       "as",    "between", "set",    "group",
                                    "by",   "order",  "limit",    "union", "join",    "left"};
    return compares(word) || ends.contains(word);
}

bool keepsUnits(const QString &function) {
    static const QSet<QString> all{"sum", "total", "avg", "abs", "min", "max", "ifnull", "coalesce"};
    return all.contains(function);
}

std::optional<Type> resultOf(const QString &function) {
    if (function == u"count" || function == u"length" || function == u"exists") return Type::Integer;
    if (function == u"imul" || function == u"iratio" || function == u"iround") return Type::Number;
    return {};
}

int depthChange(const QString &word) { return (word == u"(") - (word == u")"); }
}

Units::Units(const QString &sql, std::span<const schema::Table> tables) : m_words(wordsOf(sql)) {
    for (const schema::Table &table : tables)
        if (m_words.contains(QLatin1StringView(table.name))) m_tables.push_back(&table);
    for (qsizetype at = 1; at + 1 < m_words.size(); ++at)
        if (m_words[at] == u"as") m_aliases.emplace(m_words[at + 1], of(expressionFrom(at - 1, -1)));

    for (qsizetype at = 0; at < m_words.size(); ++at) {
        const QString &word = m_words[at];
        if (word == u"*" || word == u"/") checkProduct(at, sql);
        const std::optional<Type> type = isOperand(word) ? of(partnerOf(at)) : std::nullopt;
        if (type && word.startsWith(u'?'))
            m_parameters[word.mid(1).toInt()] = *type;
        else if (type == Type::Number && word.toDouble() != 0)
            throw std::logic_error("bind the number " + word.toStdString() + ": " + sql.toStdString());
    }
}

std::optional<Type> Units::ofParameter(int place) const {
    const auto found = m_parameters.find(place);
    return found == m_parameters.end() ? std::nullopt : std::optional(found->second);
}

std::optional<Type> Units::ofColumn(const QString &expression) const {
    const QStringList words = wordsOf(expression);
    if (words.size() > 1) return of(words);
    if (isOperand(words.value(0))) return Type::Integer; // SELECT 1
    const auto alias = m_aliases.find(words.value(0));
    return alias == m_aliases.end() ? std::nullopt : alias->second;
}

/// The type of a field, unless the tables of the statement disagree, or that of an alias.
std::optional<Type> Units::ofName(const QString &name) const {
    if (name == u"id" || name.endsWith(u":count]")) return Type::Integer;
    if (name.endsWith(u":amount]")) return Type::Number;
    std::optional<Type> type;
    for (const schema::Table *table : m_tables) {
        const schema::Field *field = table->field(name.toStdString());
        if (field && type && type != field->type) return {};
        if (field) type = field->type;
    }
    const auto alias = m_aliases.find(name);
    return type || alias == m_aliases.end() ? type : alias->second;
}

/// The numeric type that all parts of a sum share.
std::optional<Type> Units::of(const QStringList &expression) const {
    std::optional<Type> shared;
    for (qsizetype at = 0; at < expression.size(); ++at) {
        const QString &word = expression[at];
        if (isOperand(word) || QStringView(u"(),+-*").contains(word[0])) continue;
        const bool function = expression.value(at + 1) == u"(";
        if (function && keepsUnits(word)) continue;
        const std::optional<Type> type = function ? resultOf(word) : ofName(word);
        if ((type != Type::Number && type != Type::Integer) || (shared && shared != type)) return {};
        shared = type;
        if (!function) continue;
        int depth = 0;
        do depth += depthChange(expression.value(++at));
        while (depth > 0 && at < expression.size());
    }
    return shared;
}

/// The words of the expression that begins at `first`, or with a direction of -1 ends there.
QStringList Units::expressionFrom(qsizetype first, int direction) const {
    QStringList words;
    int depth = 0;
    for (qsizetype at = first; at >= 0 && at < m_words.size(); at += direction) {
        depth += direction * depthChange(m_words[at]);
        if (depth < 0 || (depth == 0 && endsExpression(m_words[at]))) break;
        words.insert(direction > 0 ? words.size() : 0, m_words[at]);
    }
    return words;
}

/// The name, number, call or bracket that begins at a word, or with a direction of -1 ends there.
QStringList Units::factorAt(qsizetype word, int direction) const {
    const auto isName = [&](qsizetype at) {
        const QString name = m_words.value(at);
        return !name.isEmpty() && name[0].isLetter() && !endsExpression(name);
    };
    qsizetype end = word;
    if (direction > 0 && isName(word) && m_words.value(word + 1) == u"(") ++end;
    for (int depth = direction * depthChange(m_words.value(end));
         depth > 0 && m_words.size() > end && end > 0;)
        depth += direction * depthChange(m_words.value(end += direction));
    if (direction < 0 && end < word && isName(end - 1)) --end;
    return m_words.mid(std::min(word, end), std::abs(word - end) + 1);
}

/// Both units of a product would be hundred-thousandths, and those of a quotient would cancel out.
void Units::checkProduct(qsizetype sign, const QString &sql) {
    const QStringList left = factorAt(sign - 1, -1), right = factorAt(sign + 1, +1);
    const bool ofNumber = of(left) == Type::Number, byNumber = of(right) == Type::Number;
    if (ofNumber && byNumber)
        throw std::logic_error("multiply Number fields with imul(), divide them with iratio(): " +
                               sql.toStdString());
    for (const QString &factor :
         {ofNumber ? right.value(0) : QString(), byNumber ? left.value(0) : QString()})
        if (factor.startsWith(u'?')) m_factors.insert(factor.mid(1).toInt());
}

/// What a number or parameter is compared with, added to or stored in.
QStringList Units::partnerOf(qsizetype operand) const {
    const auto leftOf = [&](qsizetype word) {
        return expressionFrom(word - (m_words.value(word - 1) == u"not" ? 2 : 1), -1);
    };
    qsizetype at = operand - 1;
    if (m_words.value(at) == u"-" && leftOf(at).isEmpty()) --at; // its sign
    if (m_words.value(at) == u"and" && m_words.value(at - 2) == u"between") at -= 2;
    const QString before = m_words.value(at);
    if (compares(before) || before == u"+" || before == u"-" || before == u"between") return leftOf(at);
    if (compares(m_words.value(operand + 1)) && (before == u"(" || endsExpression(before)))
        return expressionFrom(operand + 2, 1);

    while (isOperand(m_words.value(at)) || m_words.value(at) == u",") --at;
    if (m_words.value(at) == u"(" && m_words.value(at - 1) == u"in") return leftOf(at - 1);
    return insertedField(operand);
}

/// The field that a value goes into, where it stands by itself in "INSERT INTO goods (goodno, listprice)
/// VALUES (?, ?)".
QStringList Units::insertedField(qsizetype operand) const {
    const qsizetype values = m_words.indexOf(u"values"), into = m_words.indexOf(u"into");
    if (into < 0 || values < 0 || operand < values || m_words.value(into + 2) != u"(") return {};
    qsizetype place = 0;
    int depth = 0;
    for (qsizetype at = values; at < operand; ++at) {
        depth += depthChange(m_words[at]);
        place = depth == 0 ? 0 : place + (depth == 1 && m_words[at] == u",");
    }
    const qsizetype field = into + 3 + 2 * place;
    return depth == 1 && m_words[operand - 1] != u"*" && field < values ? QStringList{m_words[field]}
                                                                        : QStringList();
}
