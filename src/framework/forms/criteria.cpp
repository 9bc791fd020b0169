/*
 * Turns what the user chose in a report window into the SQL that follows WHERE. Each builder pairs
 * form fields with a function that makes a condition from the chosen row; Criteria lays out the
 * fields of its criteria in order and later joins their conditions with AND. What was typed is
 * bound as a value and not written into the SQL, so the values have to keep the order of the
 * question marks. A statement that is read in slices takes its dates through slicesOf() instead.
 */
#include "framework/forms/criteria.h"
#include "base/dates.h"
#include "core/format.h"
#include "trade/sale/new_sale.h"
#include "trade/sale/sale.h"

// "1" is the neutral condition and is taken to have no values, so it drops out of the result.
// Otherwise "a = ?" and "b = ?" become "(a = ?) AND (b = ?)", and the second values are put behind
// the first because their question marks stand there too.
Condition operator&&(Condition first, const Condition &second) {
    if (first.sql == "1") return second;
    if (second.sql == "1") return first;
    first.sql = '(' + first.sql + ") AND (" + second.sql + ')';
    first.values.insert(first.values.end(), second.values.begin(), second.values.end());
    return first;
}

Criteria::operator std::vector<FormField>() const {
    std::vector<FormField> fields;
    for (const Criterion &each : m_all) fields.insert(fields.end(), each.fields.begin(), each.fields.end());
    return fields;
}

Condition Criteria::where(const Row &chosen) const {
    // Stays "1" when no criterion adds a condition, so there is still something to put after
    // WHERE.
    Condition all;
    for (const Criterion &each : m_all)
        if (each.condition) all = all && each.condition(chosen);
    return all;
}

namespace criterion {
namespace {
Criterion range(FormField first, FormField last, const char *column) {
    // The names of the fields are copied here, before the fields themselves are moved away below.
    // `column` remains a bare pointer, so its text must outlive the criterion, as a literal does.
    const auto between = [column, from = first.column, to = last.column](const Row &chosen) -> Condition {
        if (!column) return {};
        return {QString(column) + " BETWEEN ? AND ?", {chosen[from].text(), chosen[to].text()}};
    };
    return {{std::move(first), std::move(last)}, between};
}

/// Compares what a record would have `kept` of the typed text, or else all of it.
Criterion equalAs(FormField field, const char *column, QString (*kept)(const QString &)) {
    const auto same = [column, kept, name = field.column](const Row &chosen) -> Condition {
        const QString typed = chosen[name].text().trimmed();
        if (!column || typed.isEmpty()) return {};
        return {QString(column) + " = ?", {kept ? kept(typed) : typed}};
    };
    return {{std::move(field)}, same};
}

FormField code(const char *caption, const char *name, const char *picker) {
    return field::text(caption, name).width(20).opens(picker).keeping().span(4);
}
}

// With the calendar at 2 May and the business day still at 1 May, the period opens as 1 May to 2
// May. When the two agree it is that single day.
Value firstOfToday(const Shop &shop) { return std::min(shop.clock.today(), presentBusinessDay(shop)); }
Value lastOfToday(const Shop &shop) { return std::max(shop.clock.today(), presentBusinessDay(shop)); }

Criterion period(const char *caption, const char *column, Since since, Ends names) {
    const FormField first = field::fromDate(caption, "", "", names.first);
    return range(since == Since::Today ? first.starting(firstOfToday) : first,
                 field::upToDate("至", "", "", names.last).starting(lastOfToday), column);
}

Criterion codes(const char *caption, const char *picker, const char *table, const char *key,
                const char *column, Ends names) {
    return range(field::from(caption, picker, table, key, names.first),
                 field::upTo("至", picker, table, key, names.last), column);
}

Criterion goodsCodes(const char *column) {
    return codes("貨品代號 從", "seekgood", "goods", "goodno", column, {"xbgoodno", "xegoodno"});
}
Criterion customerCodes(const char *column) {
    return codes("客戶代號 從", "seekctm", "ctm", "ctmno", column, {"xbctmno", "xectmno"});
}
Criterion supplierCodes(const char *column) {
    return codes("廠商代號 從", "seeksup", "sup", "supno", column, {"xbsupno", "xesupno"});
}
Criterion warehouseCodes(const char *column) {
    return codes("庫別代號 從", "seekstock", "stock", "stno", column, {"xbstno", "xestno"});
}

Criterion equal(FormField field, const char *column) { return equalAs(std::move(field), column, nullptr); }

Criterion shift(const char *column) {
    return equalAs(code("班　　別", "lcschno", "seekpossch"), column, keptOfShift);
}
Criterion staff(const char *column) { return equal(code("員工代號", "lcsalesno", "seeksales"), column); }
Criterion customer(const char *column) { return equal(code("客戶代號", "lcctmno", "ctmsfmt"), column); }

FormField statementMonth() {
    const auto thisMonth = [](const Shop &shop) {
        return billingMonth(shop.clock.today(), 31, usesRepublicYears(shop.settings));
    };
    return field::text("對帳月份", "lcmonthsec").width(6).starting(thisMonth).note("(F4中斷查詢)");
}
}

QDate chosenMonth(const Row &chosen) {
    const QDate month = monthOf(chosen["lcmonthsec"].text());
    if (!month.isValid()) throw Refusal("S 對帳月份有誤,請輸入四位年份及兩位月份");
    return month;
}

Slices slicesOf(const char *table, const char *as, const Row &chosen, criterion::Ends period) {
    // Without a valid last day the period ends on 1 January of the year 1, so that no later record
    // can lie in it.
    const QDate last = chosen[period.last].date(), beforeAll(1, 1, 1);
    return {table, as, "tradedate", chosen[period.first].date(), last.isValid() ? last : beforeAll};
}
