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

/// A field, and the piece of the statement whose numbers and parameters belong to it.
struct Use {
    QString field, operands;
};

const char operand[] = R"([?-]?\d[\d.]*)";

QRegularExpression pattern(const QString &text) {
    return QRegularExpression(text, QRegularExpression::CaseInsensitiveOption);
}

/// "price > ?", "? < price", "ifnull(sum(price), 0) BETWEEN ? AND ?", "price + ?".
std::vector<Use> comparisonsIn(const QString &statement) {
    // A field, also inside functions that keep its units.
    static const QString term = R"((?<term>\b(?:sum|total|avg|abs|min|max|ifnull|coalesce|iround)\()"
                                R"(\s*(?&term)\s*(?:,\s*\d+\s*)?\)|\b(?:\w+\.)?[a-z_]\w*+(?![(.])))";
    static const QRegularExpression forms[] = {
        pattern(term + QString(R"((?<operands>\s*(?:[<>=!]{1,2}|[-+])\s*%1|)"
                               R"(\s+(?:NOT\s+)?BETWEEN\s+%1\s+AND\s+%1|)"
                               R"(\s+(?:NOT\s+)?IN\s*\((?:\s*%1\s*,?)+\)))")
                           .arg(operand)),
        pattern(
            QString(R"((?:\b(?:WHERE|HAVING|ON|WHEN|AND|OR|NOT)\b|\()\s*(?<operands>%1)\s*[<>=!]{1,2}\s*)")
                .arg(operand) +
            term),
    };
    static const QRegularExpression innermost = pattern(R"(\b[a-z_]\w*+(?![(.]))");
    std::vector<Use> uses;
    for (const QRegularExpression &form : forms)
        for (const QRegularExpressionMatch &match : form.globalMatch(statement))
            uses.push_back({innermost.match(match.captured("term")).captured(), match.captured("operands")});
    return uses;
}

/// "INSERT INTO goods (goodno, listprice) VALUES (?, ?)".
std::vector<Use> insertionsIn(const QString &statement) {
    static const QRegularExpression form =
        pattern(R"(\bINTO\s+[\w.]+\s*\(([^()]*)\)\s*VALUES\s*\(([^()]*)\))");
    static const QRegularExpression single(QRegularExpression::anchoredPattern(operand));
    const QRegularExpressionMatch match = form.match(statement);
    const QStringList fields = match.captured(1).split(u','), values = match.captured(2).split(u',');
    std::vector<Use> uses;
    for (int i = 0; i < std::min(fields.size(), values.size()); ++i)
        if (single.match(values[i].trimmed()).hasMatch()) uses.push_back({fields[i].trimmed(), values[i]});
    return uses;
}

/// The product of two Number fields would be a hundred thousand times too large.
void refuseProducts(const QString &statement, const std::vector<const schema::Table *> &tables) {
    static const QRegularExpression product(R"(\b(\w+)\s*\*\s*(?=(?:\w+\.)?(\w+)))");
    for (const QRegularExpressionMatch &match : product.globalMatch(statement))
        if (typeOf(match.captured(1).toStdString(), tables) == schema::Type::Number &&
            typeOf(match.captured(2).toStdString(), tables) == schema::Type::Number)
            throw std::logic_error("multiply two Number fields with imul(): " + statement.toStdString());
}
}

std::map<int, schema::Type> numericParameters(const QString &sql, std::span<const schema::Table> tables) {
    static const QRegularExpression operands(operand);

    const QString statement = numbered(sql);
    const auto named = tablesIn(statement, tables);
    refuseProducts(statement, named);
    std::vector<Use> uses = comparisonsIn(statement);
    for (const Use &use : insertionsIn(statement)) uses.push_back(use);

    std::map<int, schema::Type> parameters;
    for (const Use &use : uses) {
        const auto type = typeOf(use.field.toStdString(), named);
        if (type != schema::Type::Number && type != schema::Type::Integer) continue;
        for (const QRegularExpressionMatch &each : operands.globalMatch(use.operands)) {
            const QString value = each.captured();
            if (value.startsWith(u'?'))
                parameters[value.mid(1).toInt()] = *type;
            else if (type == schema::Type::Number && value.toDouble() != 0)
                throw std::logic_error("bind the number for " + use.field.toStdString() + ": " +
                                       sql.toStdString());
        }
    }
    return parameters;
}
