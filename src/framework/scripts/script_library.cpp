/*
 * Lets scripts call the program's own functions for settings, numbers, dates and table fields.
 * Texts from the script become Decimal or QDate on the way in, and results go back as texts,
 * numbers or booleans. Settings pass through mark(), which blanks secret positions; table fields
 * pass through look(), which checks the names against the schema before it asks the store.
 * addLibrary() makes the engine the parent of the object, so the object goes with the engine, and
 * the Shop it refers to must outlive both.
 */
#include "framework/scripts/script_library.h"
#include "base/dates.h"
#include "base/remark_numbers.h"
#include "core/accounts.h"
#include "core/format.h"
#include "core/hidden_fields.h"
#include "core/host.h"
#include "core/identity.h"
#include "core/lookup.h"
#include "core/shop.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_routines.h"
#include <QJSEngine>

namespace {
// Only the first ten characters count, so a time behind the date is dropped: "2024-05-01 12:30"
// gives 1 May 2024. A text that isn't an ISO date gives an invalid QDate.
QDate dateOf(const QString &text) { return QDate::fromString(text.left(10), Qt::ISODate); }

/// Every function that a script can call stands here under its name.
class ScriptLibrary : public QObject {
    Q_OBJECT
public:
    ScriptLibrary(const Shop &shop, QObject *parent) : QObject(parent), m_shop(shop) {}

    Q_INVOKABLE QString getmark(int position, int length) const { return mark('m', position, length); }
    Q_INVOKABLE QString get2mark(int position, int length) const { return mark('2', position, length); }
    // The first letter names the string, in either case, so "M" reads the same one as getmark().
    // An empty name becomes a zero character.
    Q_INVOKABLE QString getNmark(const QString &string, int position, int length) const {
        return mark(string.trimmed().left(1).toLower().toLatin1().constData()[0], position, length);
    }

    // The :: is needed here and in the functions below, because a member hides the global function
    // of the same name.
    Q_INVOKABLE QString getcomma(const QString &number, int width, int decimals) const {
        return ::getcomma(Decimal::from(number), width, decimals);
    }
    Q_INVOKABLE QString capprice(const QString &amount) const { return ::capprice(Decimal::from(amount)); }
    Q_INVOKABLE QString ntop(const QString &number, const QString &code, int decimals) const {
        return ::ntop(Decimal::from(number), code, decimals);
    }
    Q_INVOKABLE QString capdate(const QString &date) const { return ::capdate(dateOf(date)); }
    Q_INVOKABLE QString getdebtm(int closingDay, const QString &date) const {
        return billingMonth(dateOf(date), closingDay, usesRepublicYears(m_shop.settings));
    }
    // The && belongs to the last branch of the ?:, so a kind other than "C" and "P" gives false
    // whatever the number is.
    Q_INVOKABLE bool chkid(const QString &kind, const QString &number) const {
        return kind == "C" ? isBusinessNumber(number) : kind == "P" && isNationalIdentity(number);
    }

    /// One field of the first record whose keys have these values; blank when there is none.
    Q_INVOKABLE QJSValue getfldname(const QString &value, const QString &table, const QString &key,
                                    const QString &field) {
        return look(table, field, {{key.toStdString(), value}});
    }
    Q_INVOKABLE QJSValue get2fldname(const QString &value1, const QString &value2, const QString &table,
                                     const QString &key1, const QString &key2, const QString &field) {
        return look(table, field, {{key1.toStdString(), value1}, {key2.toStdString(), value2}});
    }
    Q_INVOKABLE QJSValue get3fldname(const QString &value1, const QString &value2, const QString &value3,
                                     const QString &table, const QString &key1, const QString &key2,
                                     const QString &key3, const QString &field) {
        return look(
            table, field,
            {{key1.toStdString(), value1}, {key2.toStdString(), value2}, {key3.toStdString(), value3}});
    }

    /// The numbers before and after the first # in the remark of a stored line.
    Q_INVOKABLE QJSValue getremb(const QString &sale, int key) {
        return toScript(::getremb(remarkOf(sale, key)));
    }
    Q_INVOKABLE QJSValue getremn(const QString &sale, int key) {
        return toScript(::getremn(remarkOf(sale, key)));
    }

    Q_INVOKABLE QString getfunchk(const QString &function) const {
        return ::getfunchk(m_shop.session, function);
    }

    Q_INVOKABLE bool ISTS() const { return host::isRemoteSession(); }
    Q_INVOKABLE QString GetLoIp() const {
        const QString address = host::address();
        return address.isEmpty() ? "!!!!" : address;
    }

private:
    QString remarkOf(const QString &sale, int key) {
        return look("opitem", "rem", {{"tradeno", sale}, {"pkno", key}}).toString();
    }

    // The character at index i stands at position + i of the string: with position 10 and length
    // 3, positions 10 to 12 are checked. A secret one becomes a blank instead of being cut out, so
    // the others keep their places.
    QString mark(char string, int position, int length) const {
        QString text = m_shop.settings.getNmark(string, position, length);
        for (int i = 0; i < text.size(); ++i)
            if (Settings::isSecret(string, position + i)) text[i] = u' ';
        return text;
    }

    // A hidden name ends it with an empty text, as if the field were blank; an unknown table or
    // field becomes an error of the script. The keys live only until the caller's statement ends,
    // so nothing here may keep them.
    QJSValue look(const QString &table, const QString &field,
                  std::initializer_list<std::pair<std::string_view, Value>> keys) {
        QStringList names{field};
        for (const auto &[key, value] : keys) names << QString::fromStdString(std::string(key));
        // A hidden key would let its value be guessed.
        if (std::ranges::any_of(names, [&](const QString &name) { return isHiddenField(m_shop, name); }))
            return "";
        QJSValue found;
        guarded(*qjsEngine(this), [&] {
            const schema::Table *known = schema::table(table.toStdString());
            for (const QString &name : names)
                if (!known || !known->field(name.toStdString())) throw noSuchField(table, name);
            const Value value = ::getfldname(m_shop.store, table.toStdString(), field.toStdString(), keys);
            // The loop has thrown for an unknown table or field, and `field` is among the names,
            // so neither pointer is null here.
            const schema::Type type = known->field(field.toStdString())->type;
            const bool isNumber = type == schema::Type::Number || type == schema::Type::Integer;
            // A blank number reads as 0, so a script can calculate with it.
            found = value.kind() == Value::Kind::Blank && isNumber ? QJSValue(0) : toScript(value);
        });
        return found;
    }

    const Shop &m_shop;
};
}

void addLibrary(QJSEngine &engine, const Shop &shop) {
    addFunctions(engine, new ScriptLibrary(shop, &engine));
    addRoutines(engine, shop);
}

#include "script_library.moc"
