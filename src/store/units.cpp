#include "store/units.h"
#include <QRegularExpression>
#include <optional>
#include <stdexcept>

namespace {
/// The statement with every parameter numbered, and without its quoted texts.
QString numbered(const QString &sql) {
    static const QRegularExpression piece(R"('[^']*'|\?(\d*))");
    QString result;
    qsizetype done = 0;
    int highest = 0;
    for (const QRegularExpressionMatch &match : piece.globalMatch(sql)) {
        result += sql.mid(done, match.capturedStart() - done);
        done = match.capturedEnd();
        if (match.capturedView().startsWith(u'\'')) {
            result += "''";
        } else {
            const int number = match.capturedLength(1) > 0 ? match.captured(1).toInt() : highest + 1;
            highest = std::max(highest, number);
            result += '?' + QString::number(number);
        }
    }
    return result + sql.mid(done);
}

/// The type that a field has in the tables of the statement, unless they disagree.
std::optional<schema::Type> typeOf(const std::string &name,
                                   const std::vector<const schema::Table *> &tables) {
    std::optional<schema::Type> type;
    for (const schema::Table *table : tables) {
        const schema::Field *field = table->field(name);
        if (!field) continue;
        if (type && type != field->type) return {};
        type = field->type;
    }
    return type;
}

std::vector<const schema::Table *> tablesIn(const QString &sql, std::span<const schema::Table> tables) {
    static const QRegularExpression gap(R"(\W+)");
    const QStringList words = sql.split(gap);
    std::vector<const schema::Table *> named;
    for (const schema::Table &table : tables)
        if (words.contains(QLatin1StringView(table.name), Qt::CaseInsensitive)) named.push_back(&table);
    return named;
}
}

std::map<int, schema::Type> numericParameters(const QString &sql, std::span<const schema::Table> tables) {
    static const QString operand = R"([?-]?\d[\d.]*)";
    static const QRegularExpression use(
        QString(R"((?|\b(?:sum|abs|min|max)\(\s*(?:\w+\.)?(\w+)\s*\)|\b([a-z_]\w*)))"
                R"((\s*(?:[<>=!]{1,2}|[-+])\s*%1|\s+(?:NOT\s+)?BETWEEN\s+%1\s+AND\s+%1|)"
                R"(\s+(?:NOT\s+)?IN\s*\((?:\s*%1\s*,?)+\)))")
            .arg(operand),
        QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression operands(operand);

    const QString statement = numbered(sql);
    const auto named = tablesIn(statement, tables);
    std::map<int, schema::Type> parameters;
    for (const QRegularExpressionMatch &match : use.globalMatch(statement)) {
        const auto type = typeOf(match.captured(1).toStdString(), named);
        if (type != schema::Type::Number && type != schema::Type::Integer) continue;
        const QString tail = match.captured(2);
        for (const QRegularExpressionMatch &each : operands.globalMatch(tail)) {
            const QString value = each.captured();
            if (value.startsWith(u'?'))
                parameters[value.mid(1).toInt()] = *type;
            else if (type == schema::Type::Number && value.toDouble() != 0)
                throw std::logic_error("bind the number in '" + match.captured().toStdString() +
                                       "': " + sql.toStdString());
        }
    }
    return parameters;
}
