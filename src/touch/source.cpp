/*
 * Builds SQL from local table names, key lists and orders, and runs it on the shop's store or on
 * the shared server, as m_onServer says. Reads go through ask(), which turns a failure of the
 * server into a Refusal, and rows from the server then pass through shaped(), so that callers meet
 * the same fields in either place. Changes go through execute() and belong inside the function
 * given to write(). Values are bound by position, so each method must append them in the order in
 * which its SQL text uses them.
 */
#include "touch/source.h"
#include "base/text.h"
#include "core/server_calls.h"
#include <algorithm>

namespace touch {
namespace {
/// "a=? AND b=?"; the values are appended.
QString listed(const Keys &keys, const char *between, Values &values) {
    // One value is appended for each placeholder, in the same order. No keys give an empty text,
    // which is not valid after WHERE; matching() covers that case.
    QStringList terms;
    for (const auto &[field, value] : keys) {
        terms << field + "=?";
        values.push_back(value);
    }
    return terms.join(between);
}

// Without keys the condition holds for each row, so an update or removal with empty keys reaches
// the whole table.
QString matching(const Keys &keys, Values &values) {
    return keys.empty() ? "1=1" : listed(keys, " AND ", values);
}
}

// The rows are copied into the reading function, so the listing may outlive the caller's rows. The
// count is fixed at this moment.
Listing listingOf(const Rows &rows) {
    return {[all = int(rows.size())] { return all; },
            [rows](int skipped, int most) {
                const int all = int(rows.size());
                // Both ends are cut to the size. Of 10 rows, skipping 8 and asking for 5 gives the
                // last two; skipping 12 gives none.
                return Rows(rows.begin() + std::min(skipped, all),
                            rows.begin() + std::min(skipped + most, all));
            }};
}

Source Source::patient() const {
    Source other = *this;
    other.m_patient = true;
    return other;
}

Source Source::saying(const QString &failure) const {
    Source other = *this;
    other.m_failure = failure;
    return other;
}

QString Source::name(const QString &table) const {
    if (!m_onServer) return table;
    if (table == "holitem") return "sa_holitem";
    if (table == "psusermark") return "ts_usermark";
    if (table == "meb") return "me_meb";
    // These two take st_ although they begin with ts, so they must be tested before the general
    // rule. By that rule goods becomes st_goods and tsmenu becomes ts_tsmenu; the compact tstable
    // becomes ts_tstable.
    if (table == "tsarea" || (table == "tstable" && m_set == ButtonSet::Full)) return "st_" + table;
    return (table.startsWith("ts") || table == "taste" ? "ts_" : "st_") + table;
}

// A local read runs once and its errors pass unchanged; tries and m_failure matter only on the
// server.
Rows Source::ask(const QString &sql, const Values &values) const {
    if (!m_onServer) return m_shop.store.read(sql, values);
    const int wanted = m_shop.settings.number(Setting::sql_lookup_tries);
    for (int triesLeft = !m_patient ? 1 : wanted > 0 ? wanted : 3;;) {
        try {
            return sharedServer(m_shop).read(sql, values);
        } catch (const DeviceError &) {
            // With two tries, the first failure leaves one and asks lookUpGoesOn(); the second
            // leaves none and throws without asking.
            if (--triesLeft == 0 || !lookUpGoesOn(m_shop)) throw Refusal(m_failure);
        }
    }
}

/// Rows of the server with the fields of the local table.
Rows Source::shaped(const char *table, Rows answer) const {
    // The table must belong to the set, since the result of the search is used unchecked.
    const auto all = tables(m_set);
    const auto &fields = std::ranges::find(all, std::string_view(table), &schema::Table::name)->fields;
    for (Row &row : answer) {
        Row whole = m_shop.store.blank(table);
        whole.take(row);
        for (const schema::Field &field : fields) // a blank number must go back to the server as 0
            if (whole[field.name].isBlank()) whole.set(field.name, Store::fitted(field, {}));
        row = whole;
    }
    return answer;
}

Rows Source::select(const char *table, const QString &rest, const Values &values) const {
    // Each promotion table has two twins on the server. The menus' buttons use the one with ts_ in front of
    // its name.
    const bool named = QLatin1StringView(table).startsWith(QLatin1StringView("ts_"));
    // Skips the prefix: ts_promotion1 is read under that name on the server and as promotion1 in
    // the shop, while a plain promotion1 becomes st_promotion1 on the server. The local name also
    // decides the fields in shaped().
    const char *local = named ? table + 3 : table;
    const Rows rows =
        ask("SELECT * FROM " + (named && m_onServer ? table : name(local)) + " WHERE " + rest, values);
    return m_onServer ? shaped(local, rows) : rows;
}

Rows Source::rows(const char *table, const Keys &keys, const QString &order) const {
    Values values;
    const QString where = matching(keys, values);
    QStringList orders = order.split(',', Qt::SkipEmptyParts);
    // Locally id settles ties, so find() gets the lowest id. On the server no order is added.
    if (!m_onServer) orders << "id";
    return select(table, where + (orders.isEmpty() ? "" : " ORDER BY " + orders.join(',')), values);
}

/// Servers have no common word for a limit, but all of them can number rows.
Listing Source::listing(const char *table, const Keys &keys, const QString &order) const {
    // `order` must not be empty, because both texts below put it straight after ORDER BY.
    Values values;
    const QString where = matching(keys, values), from = " FROM " + name(table) + " t WHERE " + where;
    const QString counting = (m_onServer ? "SELECT count(*)" : "SELECT count(*) AS [n:count]") + from;
    // Both functions hold copies of the source and the values, so the listing may outlive this
    // object. The shop stays a reference and `table` a bare pointer; those must live on.
    const auto count = [=, *this] { return int(ask(counting, values).at(0).at(0).integer()); };
    const auto read = [=, *this](int skipped, int most) {
        if (!m_onServer)
            return select(table,
                          where +
                              QString(" ORDER BY %1,id LIMIT %2 OFFSET %3").arg(order).arg(most).arg(skipped),
                          values);
        const QString numbered =
            "SELECT t.*, ROW_NUMBER() OVER (ORDER BY " + order + ") AS list_place" + from;
        // ROW_NUMBER starts at 1, so skipping 20 and asking for 10 means places 21 to 30.
        const QString piece = QString("list_place BETWEEN %1 AND %2").arg(skipped + 1).arg(skipped + most);
        return shaped(
            table,
            ask("SELECT * FROM (" + numbered + ") numbered WHERE " + piece + " ORDER BY list_place", values));
    };
    return {count, read};
}

Row Source::find(const char *table, const Keys &keys) const {
    const Rows found = rows(table, keys);
    return found.empty() ? Row() : found.front();
}

Row Source::findOrBlank(const char *table, const Keys &keys) const {
    const Row row = find(table, keys);
    return row ? row : m_shop.store.blank(table);
}

Row Source::lastSold(const Keys &keys) const {
    // Both queries need this. If goods were sold on the 3rd and only returned on the 5th, an inner
    // query without it would give the 5th, and the outer one would find nothing.
    const QString sold = " AND tradeqty > 0";
    Values values;
    // Each call appends the keys again, so the values hold them twice, as the two sets of
    // placeholders require.
    const QString outer = matching(keys, values) + sold, inner = matching(keys, values) + sold;
    const Rows found = select("opitem",
                              QString("%1 AND tradedate=(SELECT max(tradedate) FROM %2 WHERE %3)")
                                  .arg(outer, name("opitem"), inner),
                              values);
    return found.empty() ? Row() : found.back();
}

// Only a DeviceError becomes a Refusal; anything else thrown by `change` passes through. The words
// are fixed here and don't follow saying().
void Source::write(const std::function<void()> &change) const {
    if (!m_onServer) return m_shop.store.write(change);
    try {
        sharedServer(m_shop).write(change);
    } catch (const DeviceError &) {
        throw Refusal(
            text("W通道無法建立,請重新進入", "WConnection can not be established, please re-enter the"));
    }
}

int Source::execute(const QString &sql, const Values &values) const {
    return m_onServer ? sharedServer(m_shop).execute(sql, values) : m_shop.store.execute(sql, values);
}

int Source::update(const char *table, const Keys &keys, const Keys &changes) const {
    Values values;
    const QString set = listed(changes, ", ", values);
    return update(table, keys, set, "1=1", values);
}

int Source::update(const char *table, const Keys &keys, const QString &set, const QString &condition,
                   Values values) const {
    // The keys come last in the text, so their values are appended after those of `set` and
    // `condition`. The brackets keep an OR inside `condition` from bypassing the keys.
    const QString where = matching(keys, values);
    return execute(QString("UPDATE %1 SET %2 WHERE (%3) AND %4").arg(name(table), set, condition, where),
                   values);
}

void Source::insert(const char *table, const Row &row) const {
    if (!m_onServer) return void(m_shop.store.insert(table, row));
    QStringList fields;
    Values values;
    for (int at = 0; at < row.size(); ++at) {
        fields << QString::fromStdString(row.name(at));
        values.push_back(row.at(at));
    }
    execute(insertInto(name(table), fields), values);
}

void Source::remove(const char *table, const Keys &keys) const {
    Values values;
    const QString where = matching(keys, values);
    execute("DELETE FROM " + name(table) + " WHERE " + where, values);
}

bool isWithin(QDate day, const Value &first, const Value &last) {
    const QDate from = serverDate(first), to = serverDate(last);
    return to.isValid() && day <= to && (!from.isValid() || from <= day);
}
}
