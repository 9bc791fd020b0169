/*
 * Asks for search criteria in a form and answers the key of one record. A typed key without a test
 * of its own is answered directly; otherwise the criteria become an SQL condition, or go to the
 * function in the description, and the number of matches decides between no answer, the single key
 * and a picker. The search runs with a limit of two, which is enough to tell these cases apart.
 */
#include "framework/kinds/query_dialog.h"
#include "framework/forms/dialog.h"
#include "framework/forms/name_check.h"
#include "framework/widgets/theme.h"

namespace {
/// A text with the wildcards % and _ as a GLOB pattern, which minds upper and lower case.
QString pattern(QString text, bool wildcards) {
    // Special characters are put in brackets first and the wildcards turned last, or the new * and
    // ? would be taken literally too: "5%*" becomes "5%[*]" and then "5*[*]".
    for (const char *special : {"[", "*", "?"}) text.replace(special, QString("\x01%1\x02").arg(special));
    text.replace(u'\x01', u'[').replace(u'\x02', u']');
    return wildcards ? text.replace(u'%', u'*').replace(u'_', u'?') : text;
}

// `values` holds one value for each ? in `sql`, in the same order.
struct Condition {
    QString sql; ///< empty when nothing was asked for
    Values values;
};

Condition conditionOf(const QuerySpec &spec, const Row &criteria) {
    QStringList conditions;
    Values values;
    for (const FormField &field : spec.fields) {
        if (field.column.empty() || criteria[field.column].isBlank()) continue;
        const Value &typed = criteria[field.column];
        // The two ends of a range have field names of their own, so the column they look in comes
        // from `tableKey`.
        const QString column =
            QString::fromStdString(field.range == FormField::Single ? field.column : field.tableKey);
        const auto found = spec.tests.find(field.column);
        const QuerySpec::Test test = found == spec.tests.end() ? QuerySpec::Contains : found->second;
        // Both ends are inclusive, and either may be left blank for an open range.
        if (field.range != FormField::Single) {
            conditions << column + (field.range == FormField::Begin ? ">=?" : "<=?");
            // Numbers, dates and other values that aren't text are compared for equality whatever
            // the test says.
            values.push_back(typed);
        } else if (test == QuerySpec::Equals || typed.kind() != Value::Kind::Text) {
            conditions << column + "=?";
            values.push_back(typed);
        } else {
            // For "a_b", Contains gives "*a?b*" with wildcards on, while Begins gives "a_b*" and
            // takes the underscore literally.
            const bool anywhere = test == QuerySpec::Contains;
            conditions << column + " GLOB ?";
            values.push_back((anywhere ? "*" : "") +
                             pattern(typed.text().trimmed(), anywhere && spec.wildcards) + "*");
        }
    }
    return {conditions.join(" AND "), values};
}
}

Rows findMatches(Store &store, const QuerySpec &spec, const Row &criteria, int atMost) {
    Condition condition = conditionOf(spec, criteria);
    // LIMIT holds the last placeholder, so its value goes last. A negative limit means no limit in
    // SQLite.
    condition.values.push_back(atMost);
    return store.read(QString("SELECT * FROM %1%2 ORDER BY %3 LIMIT ?")
                          .arg(QString::fromStdString(spec.table),
                               condition.sql.isEmpty() ? "" : " WHERE " + condition.sql,
                               QString::fromStdString(spec.key)),
                      condition.values);
}

static std::optional<Value> ask(const Desk &desk, const QuerySpec &spec, const Values &arguments) {
    Dialog dialog(desk, spec.name, spec.title, spec.script);
    auto *form = dialog.add(new Form(dialog.desk, spec.fields, spec.table), 1);
    form->setState(Editing::Changing);
    form->answersAtOnce = true;
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    const auto typedKey = [&](const Row &criteria) {
        return criteria.has(spec.key) && !criteria[spec.key].isBlank() && !spec.tests.contains(spec.key);
    };
    const auto find = [&](const Row &criteria) {
        return spec.rows ? spec.rows(desk, criteria) : findMatches(desk.shop.store, spec, criteria, 2);
    };
    dialog.buttons->addMain("確定", "OK", [&] {
        if (!form->check()) return;
        // The search is left out when there is no message to give or a key was typed. Such a key
        // is accepted without checking that a record has it.
        if (spec.nothing.isEmpty() || typedKey(form->values()) || !find(form->values()).empty())
            return dialog.accept();
        desk.shop.messages.msgbox(spec.nothing);
    });
    dialog.setMinimumWidth(theme::px(640));
    if (spec.takesProposal && !arguments.empty()) form->setValue(spec.key, arguments.front());
    // Runs after the proposal is set, so it sees that value and can replace it.
    if (spec.opened) spec.opened(*form, desk);
    if (!dialog.ask(form)) return std::nullopt;

    const Row criteria = form->values();
    if (typedKey(criteria)) return criteria[spec.key];
    if (spec.hits.columns.empty()) return std::nullopt;
    const Condition condition = conditionOf(spec, criteria);
    if (condition.sql.isEmpty() && !spec.blankFindsAll) return std::nullopt;
    Rows found = find(criteria);
    if (found.size() < 2 && !spec.alwaysLists)
        return found.empty() ? std::nullopt : std::optional(found.front()[spec.key]);
    // Rows from the function are handed over as they are. Otherwise `found` has two records at
    // most, so the picker reads again with the same condition and no limit.
    if (spec.rows) return pick(desk, spec.hits, std::move(found));
    return pick(desk, spec.hits, spec.table, condition.sql, condition.values);
}

void followNumber(Form &form, const char *key, const char *party, const char *date,
                  std::function<Row(const Value &number)> find) {
    // The lambda copies the pointers and not the texts, so the names must live as long as the
    // form; string literals do.
    QObject::connect(&form, &Form::left, &form, [=, &form](const QString &column) {
        if (column != key) return;
        const Value number = form.value(key);
        for (const char *name : {party, "xbeginno", "xendno"}) form.setLocked(name, !number.isBlank());
        if (number.isBlank()) return;
        const Row document = find(number);
        // A number that isn't found empties the party and both dates, so nothing of an earlier
        // document stays on show.
        const Value day = document ? document[date] : Value(QDate());
        form.show({{party, document ? document[party] : Value("")}, {"xbeginno", day}, {"xendno", day}});
    });
}

void addQueryDialog(WindowTable &windows, const QuerySpec &spec) {
    if (spec.rows) {
        checkLookups(spec.name, spec.fields);
    } else {
        const NameCheck names(spec.name, spec.table);
        names.field(spec.key);
        names.form(spec.fields);
        names.columns(spec.hits.columns);
        // A misspelt name here would otherwise go unnoticed, and its column would be searched with
        // Contains.
        for (const auto &[name, test] : spec.tests) names.field(name);
    }
    mentionPickers(windows, spec.fields);
    windows.add(spec.name,
                [spec](const Desk &desk, const Values &arguments) { return ask(desk, spec, arguments); });
}
