#pragma once
#include "schema/schema.h"
#include <QStringList>
#include <map>
#include <optional>
#include <set>

/// Number fields are stored in hundred-thousandths, Integer fields as they are. This reads a statement to
/// find out in which of the two units its expressions count.
class Units {
public:
    /// Throws std::logic_error where a number other than 0 is written into the statement against a Number
    /// field, and where Number fields are multiplied with each other, or divided by each other.
    Units(const QString &sql, std::span<const schema::Table> tables);

    /// The type of what a parameter, counted from 1, is compared with, added to or stored in; nothing unless
    /// that is numeric.
    std::optional<schema::Type> ofParameter(int place) const;
    /// Whether a Number field is multiplied with or divided by this parameter, so that it can't be a Decimal.
    bool isFactor(int place) const { return m_factors.contains(place); }
    /// Integer for "count(*)", Number for "sum(tamount - moneypay)"; nothing where it isn't plain to see.
    std::optional<schema::Type> ofColumn(const QString &expression) const;

    /// Whether the statement itself names this column, as "SELECT *" doesn't.
    bool names(const char *column) const { return m_words.contains(QString(column).toLower()); }

private:
    std::optional<schema::Type> ofName(const QString &name) const;
    std::optional<schema::Type> of(const QStringList &expression) const;
    QStringList expressionFrom(qsizetype first, int direction) const;
    QStringList factorAt(qsizetype word, int direction) const;
    void checkProduct(qsizetype sign, const QString &sql);
    QStringList partnerOf(qsizetype operand) const;
    QStringList insertedField(qsizetype operand) const;

    QStringList m_words;
    std::vector<const schema::Table *> m_tables; ///< that the statement names
    std::map<QString, std::optional<schema::Type>> m_aliases;
    std::map<int, schema::Type> m_parameters;
    std::set<int> m_factors; ///< parameters
};
