#pragma once
#include "framework/forms/form_field.h"
#include "store/slices.h"

/// The SQL that follows WHERE, with a value for each question mark.
struct Condition {
    QString sql = "1";
    Values values = {};

    friend Condition operator&&(Condition first, const Condition &second);
};

/// One thing that the user can choose for a report: its fields, and what they ask of the records.
struct Criterion {
    Criterion(FormField field) : fields{std::move(field)} {} ///< a field that selects nothing by itself
    Criterion(std::vector<FormField> fields, std::function<Condition(const Row &)> condition)
        : fields(std::move(fields))
        , condition(std::move(condition)) {}

    std::vector<FormField> fields;
    std::function<Condition(const Row &chosen)> condition;
};

/// All that a report can be narrowed by. It stands for its fields in a description:
///
///     const Criteria choice{criterion::period("交易日期 從", "o.tradedate"), criterion::shift("o.schno")};
///     ... .fields = choice ...
///     const Condition where = choice.where(chosen);
///     store.read("SELECT * FROM outp o WHERE " + where.sql, where.values);
class Criteria {
public:
    Criteria(std::initializer_list<Criterion> all) : m_all(all) {}
    operator std::vector<FormField>() const;
    Condition where(const Row &chosen) const;

private:
    std::vector<Criterion> m_all;
};

/// `column` is always the one that the condition tests, as the statement calls it. With nullptr there is no
/// condition: a statement that is read in slices gets its dates from the slices.
namespace criterion {
/// What the boxes of a period hold that begins and ends today. Around midnight documents may bear the
/// business day before or after the calendar's.
Value firstOfToday(const Shop &shop);
Value lastOfToday(const Shop &shop);

/// What the first box of a period holds when the window opens. The last one holds today.
enum class Since { Ever, Today };

/// The names of a range's two fields.
struct Ends {
    const char *first, *last;
};

/// An empty first day sets no bound; an empty last day admits nothing.
Criterion period(const char *caption, const char *column, Since since = Since::Ever,
                 Ends names = {"xbeginno", "xendno"});
/// Codes of a master table, at first all of them.
Criterion codes(const char *caption, const char *picker, const char *table, const char *key,
                const char *column, Ends names);
Criterion goodsCodes(const char *column);     ///< xbgoodno, xegoodno
Criterion customerCodes(const char *column);  ///< xbctmno, xectmno
Criterion supplierCodes(const char *column);  ///< xbsupno, xesupno
Criterion warehouseCodes(const char *column); ///< xbstno, xestno

/// Exactly what stands in the field; a blank one admits everything.
Criterion equal(FormField field, const char *column);
Criterion shift(const char *column);    ///< lcschno; compared as far as a sale keeps the name
Criterion staff(const char *column);    ///< lcsalesno
Criterion customer(const char *column); ///< lcctmno

/// lcmonthsec, the billing month of a run of statements; at first the present one.
FormField statementMonth();
}

/// The first day of the month in criterion::statementMonth(). Throws Refusal for a text that is no month.
QDate chosenMonth(const Row &chosen);

/// The records of a table whose tradedate lies in the period that was chosen.
Slices slicesOf(const char *table, const char *as, const Row &chosen,
                criterion::Ends period = {"xbeginno", "xendno"});
