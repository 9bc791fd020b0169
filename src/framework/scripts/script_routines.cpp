/*
 * Answers script calls about texts, number masks, rights, lists of records and the machine. Most
 * are methods of an object whose parent is the engine; two are JavaScript source that
 * addRoutines() evaluates in the same engine. Records are read through recordsFor(), which puts
 * names from the schema into the SQL and binds the value. Reading records and converting
 * characters run inside guarded(), so after an error the method still returns the result it had
 * set beforehand.
 */
#include "framework/scripts/script_routines.h"
#include "base/dates.h"
#include "base/simplified.h"
#include "core/format.h"
#include "core/hidden_fields.h"
#include "core/search_path.h"
#include "core/shop.h"
#include "framework/scripts/script.h"
#include <QJSEngine>
#include <QProcess>
#include <QStandardPaths>

namespace {
// Upper bound for the mask of getimk(), so that a script can't ask for a text of enormous size.
constexpr int longestMask = 255;

/// The records whose key begins with the value, as they were entered. Only names of the schema reach the SQL.
/// Blanks after the value match the end of a key.
Rows recordsFor(const Shop &shop, const QString &value, const QString &tableName, const QString &key,
                const QStringList &fields, int most) {
    const schema::Table *table = schema::table(tableName.toStdString());
    const auto known = [&](const QString &name) -> const schema::Field & {
        const schema::Field *field = table ? table->field(name.trimmed().toStdString()) : nullptr;
        // A hidden field is refused as a key too: its beginnings would give a password's hash away letter by
        // letter.
        if (!field || isHiddenField(shop, name)) throw noSuchField(tableName, name);
        return *field;
    };
    QStringList columns;
    for (const QString &name : fields) columns << known(name).name;
    // known() throws for an unknown table too, so `table` can be dereferenced from the next line
    // on.
    const bool isText = known(key).type == schema::Type::Text;
    const QString select = QString("SELECT %1 FROM %2 WHERE ").arg(columns.join(','), table->name);
    // The key is padded with as many blanks as the value has characters, then cut to that length.
    // For "A1 " the key "A1" becomes "A1 " and matches, while "A12" doesn't. The length counts
    // code points, as SQLite's substr does, not UTF-16 units. Keys of other types must equal the
    // whole value.
    const QString condition = QString(isText ? "substr(%1||printf('%*s',%2,''),1,%2)=?" : "%1=?")
                                  .replace("%2", QString::number(value.toUcs4().size()))
                                  .arg(known(key).name);
    // SQLite takes a negative LIMIT as no limit, hence the floor of 0.
    return shop.store.read(select + condition + " ORDER BY id LIMIT " + QString::number(std::max(0, most)),
                           {value});
}

class ScriptRoutines : public QObject {
    Q_OBJECT
public:
    ScriptRoutines(const Shop &shop, QObject *parent) : QObject(parent), m_shop(shop) {}

    /// True when the right is denied. Only column 1, row 1 is ever looked at.
    Q_INVOKABLE bool isgetright(int column, int row) const {
        return m_shop.settings.on(Setting::rights_check) && column == 1 && row == 1 &&
               m_shop.session.rights.startsWith(u'0');
    }

    // Formats "1", "2" and "3" take the year as it stands; with others a year below 1000 counts
    // from the Republic, so "113" and "2" mean February 2024 and give 29. A month outside 1 to 12
    // gives 0.
    Q_INVOKABLE int GetMmaxday(const QString &format, const QString &year, const QString &month) const {
        const bool republic = format != "1" && format != "2" && format != "3" && year.toInt() < 1000;
        return QDate(year.toInt() + (republic ? yearsBeforeRepublic : 0), month.toInt(), 1).daysInMonth();
    }

    // The point replaces one of the digits, so the mask keeps its length: 8 and "2" give
    // "99999.99". Without room for a digit before the point, it stays all nines.
    Q_INVOKABLE QString getimk(int length, const QString &decimals) const {
        QString mask(std::clamp(length, 0, longestMask), u'9');
        if (const int places = decimals.toInt(); places > 0 && places < mask.size())
            mask[mask.size() - places - 1] = u'.';
        return mask;
    }

    // Cuts the picture from the right: width 9 with 2 decimals gives "99,999.99". A cut that would
    // begin with a comma gets one more 9, so width 7 gives "9,999.99", one character wider than
    // asked.
    Q_INVOKABLE QString getpiccomma(int width, int decimals) const {
        const QString point = decimals > 0 ? '.' + QString(std::min(decimals, 7), u'9') : QString();
        const QString picture = ("9,999,999,999,999,999,999" + point).right(std::max(0, width));
        return picture.startsWith(u',') ? '9' + picture : picture;
    }

    Q_INVOKABLE QString getOS() const {
        return QString("%1 (%2-bit)").arg(QSysInfo::prettyProductName()).arg(QSysInfo::WordSize);
    }

    // Joins the fields of a record without a separator and, when `most` is above 1, puts a comma
    // after each record, the last one too: two records can give "AB,CD,". Type "D" writes the
    // fields as dates. Type "N" ignores the list and gives the first field of the last record as a
    // number.
    Q_INVOKABLE QJSValue getbfldname(const QString &value, const QString &table, const QString &key,
                                     const QString &fields, const QString &type, int most) {
        // An empty value would match the beginning of every key.
        if (value.trimmed().isEmpty()) return "";
        QJSValue result("");
        guarded(*qjsEngine(this), [&] {
            const Rows rows = recordsFor(m_shop, value, table, key, fields.split(u'+'), most);
            QString list;
            for (const Row &row : rows) {
                for (int i = 0; i < row.size(); ++i)
                    list += type == "D" ? dateText(m_shop.settings, row.at(i).date()) : row.at(i).text();
                if (most > 1) list += u',';
            }
            result = type == "N" && !rows.empty() ? toScript(rows.back().at(0).number()) : QJSValue(list);
        });
        return result;
    }

    // Line breaks inside the text go without a blank in their place, so two lines run together.
    Q_INVOKABLE QString getmemotrim(const QString &text) const {
        return text.trimmed().remove(u'\r').remove(u'\n');
    }

    // Pieces count from 1; a number outside the range gives an empty text.
    Q_INVOKABLE QString getMarkStr(const QString &text, const QString &separator, int number) const {
        return text.split(separator).value(number - 1);
    }

    // Fills the script's own array, since a copied QJSValue still refers to the same object. The
    // array's length decides: with length 3, "a b" gives "a", "b" and "", and surplus pieces are
    // dropped.
    Q_INVOKABLE void M_Carray(const QString &text, const QString &separator, QJSValue array) const {
        const QStringList pieces = text.split(separator.trimmed().isEmpty() ? " " : separator.trimmed());
        // A script can set any length on an array; the cap keeps the loop short.
        const quint32 size = std::min<quint32>(array.property("length").toUInt(), 1 << 16);
        for (quint32 i = 0; i < size; ++i) array.setProperty(i, pieces.value(i));
    }

    Q_INVOKABLE QString big2gb(const QString &text, bool simplified = true) {
        QString result = text;
        if (simplified) guarded(*qjsEngine(this), [&] { result = ::big2gb(text); });
        return result;
    }

    Q_INVOKABLE QString gb2big(const QString &text) {
        QString result;
        guarded(*qjsEngine(this), [&] { result = ::gb2big(text); });
        return result;
    }

    /// Doesn't wait for the end. False when there is no such sound, or nothing to play it with.
    Q_INVOKABLE bool bellbox(const QString &name) const {
        const QString sound =
            name.endsWith(".wav", Qt::CaseInsensitive) ? findOnPath(m_shop, name) : QString();
        if (sound.isEmpty()) return false;
        // The first player that is installed decides the result; a failed start doesn't lead on to
        // the next.
        for (const char *player : {"paplay", "pw-play", "aplay"})
            if (const QString program = QStandardPaths::findExecutable(player); !program.isEmpty())
                return QProcess::startDetached(program, {sound});
        return false;
    }

private:
    const Shop &m_shop;
};

/// Two functions that are written in JavaScript, because they look at the script's own variables.
constexpr const char *inScript = R"(
function isnullobj(name) {
    const value = Function('return this')()[String(name).split('.')[0]];
    return typeof value == 'object' && value !== null;
}
function isSenabled(path) {
    const names = String(path).toLowerCase().replace(/^form1\./, '').split('.');
    try {
        const member = names.length > 1 ? names.pop() : '';
        const control = names.map(name => ooKey[name]).pop(); // each on the way must be there
        const value = member ? control[member] : control;
        return value === undefined ? false : value;
    } catch (missing) {
        return false;
    }
})";
}

void addRoutines(QJSEngine &engine, const Shop &shop) {
    addFunctions(engine, new ScriptRoutines(shop, &engine));
    // isnullobj is true when the global variable holds an object. isSenabled("Form1.Name.Enabled")
    // reads ooKey.name.enabled, since it lowers the path and drops "form1."; it gives false if
    // that is missing. ooKey is looked up at the call, so the script may create it later.
    engine.evaluate(inScript);
}

#include "script_routines.moc"
