/*
 * Runs SQL that a user types against the store, without letting it write to the real tables
 * directly. The constructor registers the SQL functions and covers the tables with views; run()
 * then executes one command under an authorizer, inside a write of the store. A changed record
 * passes from the view's trigger through keep_value(), which fills m_record, to a function that
 * empties it into a statement on `main` and counts it in m_changed. Errors come back as a Refusal
 * in the user's language, and Result::text() puts the outcome into lines.
 */
#include "core/typed_sql.h"
#include "base/paths.h"
#include "base/text.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "core/table_repair.h"
#include "store/formats/append.h"
#include <QRegularExpression>
#include <sqlite3.h>

// Every table is covered by a temporary view of its name. The view shows numbers with their decimals; its
// triggers hand the values of each changed record to keep_value(), and keep_changed(), keep_added() or
// keep_deleted() stores it.

/// SQL functions of the triggers.
struct SqlFunctions {
    static TypedSql &commands(sqlite3_context *context) {
        return *static_cast<TypedSql *>(sqlite3_user_data(context));
    }
    // SQLite gives a null pointer for NULL, which becomes an empty string here.
    static QString text(sqlite3_value *value) {
        return QString::fromUtf8(reinterpret_cast<const char *>(sqlite3_value_text(value)));
    }

    /// Runs a function whose exceptions become SQL errors.
    template<void (*function)(TypedSql &, sqlite3_value **)>
    static void guarded(sqlite3_context *context, int, sqlite3_value **values) {
        TypedSql &owner = commands(context);
        // While this is set, allow() lets everything pass, so that the function's own statements
        // can reach the tables in `main`. It must be reset after a failure too, which is why the
        // exception is caught here. An exception also mustn't travel through SQLite's C code; its
        // wording is kept in m_refusal for run().
        owner.m_storing = true;
        try {
            function(owner, values);
        } catch (const std::exception &error) {
            owner.m_refusal = inWords(error);
            sqlite3_result_error(context, error.what(), -1);
        }
        owner.m_storing = false;
    }

    // Holds the authorizer in place for the length of a scope, also when the command throws.
    struct Guard {
        explicit Guard(TypedSql &commands) : db(commands.m_store.handle()) {
            sqlite3_set_authorizer(db, allow, &commands);
        }
        ~Guard() { sqlite3_set_authorizer(db, nullptr, nullptr); }
        sqlite3 *db;
    };

    // The name must be that of a known table, as the result is used without a test. It comes from
    // the triggers that define() writes, and allow() refuses a keep_ function that is typed
    // directly.
    static const schema::Table &table(sqlite3_value *name) {
        return *schema::table(text(name).toStdString());
    }

    static void put(TypedSql &commands, sqlite3_value **values) {
        const schema::Field *field = table(values[0]).field(text(values[1]).toStdString());
        // Only collects the value; nothing is stored until the trigger's second SELECT calls
        // keep_changed() or keep_added().
        commands.m_record[field] = valueFor(*field, Value(text(values[2])));
    }

    static void change(TypedSql &commands, sqlite3_value **values) {
        QStringList sets;
        Values stored = commands.takeRecord(sets, "%1=?");
        // The id belongs to the last question mark, after those of the SET list.
        stored.push_back(qint64(sqlite3_value_int64(values[1])));
        const QString name = table(values[0]).name;
        // With no field changed there is nothing to store, but the record still counts as one that
        // the command reached.
        if (!sets.isEmpty())
            commands.m_store.execute(QString("UPDATE main.%1 SET %2 WHERE id=?").arg(name, sets.join(',')),
                                     stored);
        ++commands.m_changed;
    }

    static void add(TypedSql &commands, sqlite3_value **values) {
        QStringList columns;
        const Values stored = commands.takeRecord(columns, "%1");
        // Three columns give `?,?,?,`, less the last comma.
        const QString marks = QString("?,").repeated(columns.size()).chopped(1);
        commands.m_store.execute(QString("INSERT INTO main.%1 (%2) VALUES (%3)")
                                     .arg(table(values[0]).name, columns.join(','), marks),
                                 stored);
        ++commands.m_changed;
    }

    static void drop(TypedSql &commands, sqlite3_value **values) {
        commands.m_store.execute(QString("DELETE FROM main.%1 WHERE id=?").arg(table(values[0]).name),
                                 {qint64(sqlite3_value_int64(values[1]))});
        ++commands.m_changed;
    }

    template<int (*repair)(const QString &)>
    static void repaired(sqlite3_context *context, int, sqlite3_value **values) {
        // The store's file lies in a folder of the installation, so the folder above is the one
        // from which a typed path is resolved.
        const QDir installation(QFileInfo(commands(context).m_store.file()).path() + "/..");
        sqlite3_result_int(context, repair(realPath(installation, text(values[0]))));
    }

    /// Lets a typed command read and write records through the views, and nothing else.
    static int allow(void *commands, int action, const char *, const char *name, const char *database,
                     const char *trigger) {
        // SQLite asks this while it prepares a statement, including those which the keep_
        // functions prepare while the typed command is running.
        if (static_cast<TypedSql *>(commands)->m_storing) return SQLITE_OK;
        switch (action) {
        case SQLITE_SELECT:
        case SQLITE_READ:
        case SQLITE_RECURSIVE: return SQLITE_OK;
        // `trigger` names the innermost trigger or view that the call stands in, and is null for a
        // call typed directly.
        case SQLITE_FUNCTION: return trigger || qstrncmp(name, "keep_", 5) ? SQLITE_OK : SQLITE_DENY;
        case SQLITE_INSERT:
        case SQLITE_UPDATE:
        // The views live in `temp`, so a write to a view passes and one to `main.` and a table
        // name doesn't.
        case SQLITE_DELETE: return database && !qstrcmp(database, "temp") ? SQLITE_OK : SQLITE_DENY;
        default: return SQLITE_DENY;
        }
    }
};

Values TypedSql::takeRecord(QStringList &columns, const char *format) {
    Values values;
    // The exchange leaves m_record empty, so the next record of the same command starts without
    // values of this one. Names and values are added in step, which keeps them matched.
    for (const auto &[field, value] : std::exchange(m_record, {})) {
        columns << QString(format).arg(field->name);
        values.push_back(value);
    }
    return values;
}

TypedSql::TypedSql(const QString &storeFile) : m_store(storeFile) {
    using F = SqlFunctions;
    const auto function = [&](const char *name, int arguments, auto *call) {
        // SQLite holds on to `this` and hands it to each call, so the object must not move while
        // the connection is in use.
        sqlite3_create_function_v2(m_store.handle(), name, arguments, SQLITE_UTF8, this, call, nullptr,
                                   nullptr, nullptr);
    };
    function("keep_value", 3, F::guarded<F::put>);
    function("keep_changed", 2, F::guarded<F::change>);
    function("keep_added", 1, F::guarded<F::add>);
    function("keep_deleted", 2, F::guarded<F::drop>);
    function("ufixdbf", 1, F::repaired<ufixdbf>);
    function("ufixfpt", 1, F::repaired<ufixfpt>);
    for (const schema::Table &table : schema::tables()) define(table);
}

void TypedSql::define(const schema::Table &table) {
    const QString name = table.name;
    QStringList columns{"id"}, changes, additions;
    for (const schema::Field &field : table.fields) {
        const QString column = field.name;
        // Numbers are stored as whole hundred-thousandths: 1250000 shows as 12.5. Dividing by
        // 100000.0 rather than 100000 keeps the decimals.
        columns << (field.type == schema::Type::Number ? column + "/100000.0 AS " + column : column);
        const QString put = QString(" THEN keep_value('%1','%2',NEW.%2) END").arg(name, column);
        // IS NOT also compares with null, where <> would give null and miss a field that is filled
        // or emptied.
        changes << QString("CASE WHEN NEW.%1 IS NOT OLD.%1").arg(column) + put;
        additions << QString("CASE WHEN NEW.%1 IS NOT NULL").arg(column) + put;
    }
    const auto trigger = [&](const char *event, const QString &body) {
        m_store.read(
            QString("CREATE TEMP TRIGGER %1_%2 INSTEAD OF %2 ON %1 BEGIN %3 END").arg(name, event, body));
    };
    // SQLite looks in `temp` before `main`, so a plain table name finds this view, while `main.`
    // still reaches the table behind it. Temporary views and triggers belong to the connection and
    // aren't written to the store's file.
    m_store.read(QString("CREATE TEMP VIEW %1 AS SELECT %2 FROM main.%1").arg(name, columns.join(',')));
    // The first SELECT must come first, since keep_changed() stores what it has collected. OLD.id
    // picks the record, so a new id in the command has no effect.
    trigger("UPDATE", QString("SELECT %1; SELECT keep_changed('%2', OLD.id);").arg(changes.join(','), name));
    trigger("INSERT", QString("SELECT %1; SELECT keep_added('%2');").arg(additions.join(','), name));
    trigger("DELETE", QString("SELECT keep_deleted('%1', OLD.id);").arg(name));
}

/// What is wrong with a typed command, from the reason that SQLite gives in English.
static QString mistakeIn(const QString &reason) {
    static const struct {
        const char *pattern, *chinese, *english;
    } known[] = {
        {R"(no such table: ([\w.]+))", "沒有此資料表: ", "No such table: "},
        {R"((?:no such column:|has no column named) ([\w.]+))", "沒有此欄位: ", "No such field: "},
        {R"(no such function: (\w+))", "沒有此函式: ", "No such function: "},
        {R"x((?:near|unrecognized token:) "(.*?)":)x",
         "指令語法有誤,在此處附近: ", "The command is wrong near: "},
        {"^incomplete input", "指令不完整", "The command is incomplete"},
        {"^one statement", "一次只能執行一個指令", "One command at a time"},
        {"^not authorized", "只能用 SELECT、INSERT、UPDATE、DELETE 讀寫資料表的記錄",
         "Only records can be read and written, with SELECT, INSERT, UPDATE and DELETE"},
    };
    // The first pattern that fits wins. What its brackets caught goes after the text, as in `No
    // such table: abc`; a pattern without brackets adds nothing.
    for (const auto &[pattern, chinese, english] : known)
        if (const QRegularExpressionMatch match = QRegularExpression(pattern).match(reason); match.hasMatch())
            return text(chinese, english) + match.captured(1);
    return text("指令無法執行: ", "The command can't be run: ") + reason;
}

TypedSql::Result TypedSql::run(const QString &command) try {
    Result result;
    m_changed = 0;
    // A command that failed halfway may have left values here, which would otherwise end up in the
    // first record of this one.
    m_record.clear();
    m_refusal.clear();
    m_store.write([&] {
        {
            // The inner scope takes the authorizer away before hashClearPasswords(), which runs in
            // the same write but isn't bound by the rules for typed commands.
            const SqlFunctions::Guard guard(*this);
            result.rows = m_store.readPlain(command.trimmed());
        }
        result.changed = m_changed;
        hashClearPasswords(m_store);
    });
    return result;
} catch (const StoreError &error) {
    // Only mistakes in the command itself and refusals by allow() are put into words here; other
    // store errors go on to the caller as they are.
    if (!error.malformed() && error.code != SQLITE_AUTH) throw;
    // Leaves out the first line of the message, so that SQLite's reason is at the start, where the
    // patterns with ^ look for it.
    const QString reason = QString::fromUtf8(error.what()).section(u'\n', 1);
    // A message kept by guarded() tells more than SQLite's reason, so it goes first.
    throw Refusal('W' + (m_refusal.isEmpty() ? mistakeIn(reason) : m_refusal));
}

QString TypedSql::Result::text() const {
    constexpr size_t most = 20;
    // A SELECT that finds nothing ends here too, and gives `0 records`.
    if (rows.empty()) return ::text("%1 筆", "%1 records").arg(changed);
    QStringList lines;
    // Of 25 rows this shows the names, the first 20 rows and then `... 25 records`.
    for (const Row &row : std::span(rows).first(std::min(most, rows.size()))) {
        QStringList names, values;
        for (int i = 0; i < row.size(); ++i) {
            names << QString::fromStdString(row.name(i));
            values << row.at(i).text();
        }
        if (lines.isEmpty()) lines << names.join(" | ");
        lines << values.join(" | ");
    }
    if (rows.size() > most) lines << ::text("... 共 %1 筆", "... %1 records").arg(rows.size());
    return lines.join('\n');
}
