#include "touch/source.h"
#include "base/text.h"
#include "core/server_calls.h"
#include <algorithm>

namespace touch {
namespace {
/// "a=? AND b=?"; the values are appended.
QString listed(const Keys &keys, const char *between, Values &values) {
    QStringList terms;
    for (const auto &[field, value] : keys) {
        terms << field + "=?";
        values.push_back(value);
    }
    return terms.join(between);
}

QString matching(const Keys &keys, Values &values) {
    return keys.empty() ? "1=1" : listed(keys, " AND ", values);
}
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
    if (table == "tsarea" || (table == "tstable" && m_set == ButtonSet::Full)) return "st_" + table;
    return (table.startsWith("ts") || table == "taste" ? "ts_" : "st_") + table;
}

Rows Source::select(const char *table, const QString &rest, const Values &values) const {
    // The promotions have two twins: the menus' buttons name theirs with ts_ in front.
    const bool named = QLatin1StringView(table).startsWith(QLatin1StringView("ts_"));
    const char *local = named ? table + 3 : table;
    const QString sql = "SELECT * FROM " + (named && m_onServer ? table : name(local)) + " WHERE " + rest;
    if (!m_onServer) return m_shop.store.read(sql, values);
    Rows rows;
    try {
        rows = sharedServer(m_shop).read(sql, values);
    } catch (const DeviceError &) {
        throw Refusal(m_failure);
    }
    const auto all = tables(m_set);
    const auto &fields = std::ranges::find(all, std::string_view(local), &schema::Table::name)->fields;
    for (Row &row : rows) {
        Row shaped = m_shop.store.blank(local);
        shaped.take(row);
        for (const schema::Field &field : fields) // a blank number must go back to the server as 0
            if (shaped[field.name].isBlank()) shaped.set(field.name, Store::fitted(field, {}));
        row = shaped;
    }
    return rows;
}

Rows Source::rows(const char *table, const Keys &keys, const QString &order) const {
    Values values;
    const QString where = matching(keys, values);
    QStringList orders = order.split(',', Qt::SkipEmptyParts);
    if (!m_onServer) orders << "id";
    return select(table, where + (orders.isEmpty() ? "" : " ORDER BY " + orders.join(',')), values);
}

Row Source::find(const char *table, const Keys &keys) const {
    const Rows found = rows(table, keys);
    return found.empty() ? Row() : found.front();
}

Row Source::findOrBlank(const char *table, const Keys &keys) const {
    const Row row = find(table, keys);
    return row ? row : m_shop.store.blank(table);
}

Row Source::latest(const char *table, const Keys &keys, const QString &date) const {
    Values values;
    const QString outer = matching(keys, values), inner = matching(keys, values);
    const Rows found = select(
        table, QString("%1 AND %2=(SELECT max(%2) FROM %3 WHERE %4)").arg(outer, date, name(table), inner),
        values);
    return found.empty() ? Row() : found.back();
}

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
    const QString places = QString("?,").repeated(row.size()).chopped(1);
    execute(QString("INSERT INTO %1 (%2) VALUES (%3)").arg(name(table), fields.join(','), places), values);
}

void Source::remove(const char *table, const Keys &keys) const {
    Values values;
    const QString where = matching(keys, values);
    execute("DELETE FROM " + name(table) + " WHERE " + where, values);
}

QDate dayOf(const Value &value) { return serverDate(value); }

bool isWithin(QDate day, const Value &first, const Value &last) {
    const QDate from = dayOf(first), to = dayOf(last);
    return to.isValid() && day <= to && (!from.isValid() || from <= day);
}
}
