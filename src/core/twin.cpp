/*
 * Reads rows from the server under record numbers that are handed out here, and collects changes
 * by those numbers until send() turns them into statements. Reading goes through ask(), which
 * leaves out records with a pending change; find() and listed() then add their new state, so
 * callers see their own unsent work. m_keys leads from a number to the server key, and m_numbers
 * from a key back to its number. send() leaves the changes in place, and forget() drops them.
 */
#include "core/twin.h"
#include "base/big5.h"
#include "core/server_calls.h"
#include "store/formats/append.h"
#include <algorithm>

// `table` must be set before `given` is moved from, and m_name needs both; the order in which the
// class declares its members ensures this.
Twin::Twin(Shop &shop, ServerTable given)
    : table(schema::tableNamed(given.table))
    , described(std::move(given))
    , m_shop(shop)
    , m_name(sqlName(described.twin.isEmpty() ? QString("st_") + table.name : described.twin)) {
    QStringList tests;
    for (const std::string &key : described.keys) tests << QString::fromStdString(key + "=?");
    m_byKey = tests.join(" AND ");
    // This gives one row of nulls with the table's columns, even when the table is empty.
    m_columns = sharedServer(shop)
                    .read("SELECT t.* FROM (SELECT 1 AS one) x LEFT JOIN " + m_name + " t ON 1=0")
                    .at(0);
    if (shop.settings.named("cpymk") == "1" && m_columns.has("titleno"))
        m_company = shop.settings.named("stitleno");
}

/// The WHERE of a statement that ends with this condition. Adds the value that it needs.
QString Twin::ofCompany(const QString &condition, Values &values) const {
    // The company's question mark comes last in the statement, so the values of all earlier ones
    // must already be in the list.
    if (!m_company) return " WHERE " + condition;
    values.push_back(*m_company);
    return " WHERE " + condition + " AND titleno=?";
}

// Starts from a blank row of our table, so that a field which the twin lacks still gets an empty
// value of the right kind.
Row Twin::ours(const Row &answer) const {
    Row row = m_shop.store.blank(table.name);
    for (const schema::Field &field : table.fields) {
        const Value value = answer.has(field.name) ? answer[field.name] : Value();
        row.set(field.name,
                valueFor(field, field.type == schema::Type::Date ? Value(serverDate(value)) : value));
    }
    return row;
}

// Gives the values in the order of the question marks in m_byKey.
Values Twin::keyOf(const Row &row) const {
    Values key;
    for (const std::string &name : described.keys) key.push_back(row[name]);
    return key;
}

std::vector<Twin::Found> Twin::ask(const QString &columns, const QString &condition, Values values) {
    // The brackets keep an OR within the extra condition from letting in rows of other keys or
    // companies.
    const QString only = described.only.isEmpty() ? QString() : " AND (" + described.only + ')';
    // Makes `a,b` out of `a=? AND b=?`.
    const QString order = QString(m_byKey).remove("=?").replace(" AND ", ",");
    const QString sql = "SELECT " + (columns.isEmpty() ? order : columns) + " FROM " + m_name +
                        ofCompany(condition, values) + only + " ORDER BY " + order;
    std::vector<Found> found;
    for (const Row &answer : sharedServer(m_shop).read(sql, values)) {
        QStringList key;
        for (const Value &part : keyOf(answer)) key << part.text();
        // A key seen before keeps its number, as emplace() doesn't replace an entry; a new one
        // gets the next, counted from 1.
        const auto [known, isNew] = m_numbers.emplace(key, m_keys.size() + 1);
        if (isNew) m_keys.push_back(keyOf(answer));
        // The server still has the old state of such a record. addChanged() supplies the new one,
        // or nothing if it was deleted.
        if (!m_changes.contains(known->second))
            found.push_back({known->second, columns.isEmpty() ? Row() : ours(answer)});
    }
    return found;
}

void Twin::addChanged(std::vector<Found> &found) const {
    for (const auto &[id, change] : m_changes)
        if (change.after) found.push_back({id, change.after});
}

std::vector<Twin::Found> Twin::find(const char *field, const Value &value) {
    // A blank may be null on the server, which equals nothing.
    const bool narrows = field && m_columns.has(field) && !value.isBlank();
    std::vector<Found> found = narrows ? ask("*", field + QString("=?"), {value}) : ask("*", "1=1", {});
    // Changed records are added without a look at the field, so the result can hold rows that
    // don't match, and the caller must compare the values itself.
    addChanged(found);
    return found;
}

std::vector<Twin::Found> Twin::listed() {
    std::vector<Found> found = ask({}, "1=1", {});
    addChanged(found);
    std::vector<std::pair<std::string, Found>> keyed;
    for (const Found &each : found) keyed.emplace_back(firstKey(each.id).text().toStdString(), each);
    std::ranges::sort(keyed, [](const auto &a, const auto &b) {
        const int order = big5::compareUtf8(a.first, b.first);
        // Equal first keys are ordered by record number, which keeps the list the same from one
        // call to the next.
        return order != 0 ? order < 0 : a.second.id < b.second.id;
    });
    std::ranges::transform(keyed, found.begin(), [](const auto &each) { return each.second; });
    return found;
}

Row Twin::row(qint64 id) {
    // A pending change answers first, without asking the server; for a deleted record it gives the
    // empty row.
    if (const auto changed = m_changes.find(id); changed != m_changes.end()) return changed->second.after;
    if (id < 1 || id > qint64(m_keys.size())) return {};
    const std::vector<Found> found = ask("*", m_byKey, m_keys[id - 1]);
    return found.empty() ? Row() : found[0].row;
}

// An empty `before` marks the record as new to the server. If it is deleted again before sending,
// both sides are empty and send() does nothing for it.
qint64 Twin::insert(const Row &row) {
    m_keys.push_back(keyOf(row));
    m_changes[qint64(m_keys.size())] = {{}, row};
    return qint64(m_keys.size());
}

void Twin::change(qint64 id, const Row &after) {
    if (!m_changes.contains(id)) {
        // Read before an entry is made in m_changes, since row() would otherwise answer from that
        // entry. Later changes replace only `after`, so `before` stays what the server had at the
        // first one. m_keys keeps the old key too, by which row() finds the record again after
        // forget().
        const Row before = row(id);
        if (!before) throw StaleRecord();
        m_changes[id].before = before;
    }
    m_changes[id].after = after;
}

bool Twin::marks() const { return described.marksDeleted && m_shop.settings.on(Setting::sql_soft_delete); }

bool Twin::marksOne() const {
    return marks() && std::ranges::any_of(m_changes, [](const auto &each) { return !each.second.after; });
}

/// A row whose key changes is deleted and inserted, and all deletions come first: lines that are numbered
/// anew take each other's keys.
void Twin::send(Server &server, bool keepDeleted) {
    const auto stays = [&](const Change &change) {
        return change.before && change.after && keyOf(change.before) == keyOf(change.after);
    };
    for (const auto &[id, change] : m_changes) {
        if (!change.before || stays(change)) continue;
        Values values = keyOf(change.before);
        const QString where = ofCompany(m_byKey, values);
        if (!change.after && marks()) {
            // The date goes to the front because its question mark, in SET, precedes those of the
            // WHERE.
            values.insert(values.begin(), m_shop.clock.today());
            // The row stays on the server here and is only marked. A row that gets a new key is
            // really deleted instead, even with `keepDeleted`, as it is inserted again below.
            server.execute("UPDATE " + m_name + " SET delmark=1, deldate=?" + where, values);
        } else if (change.after || !keepDeleted) {
            server.execute("DELETE FROM " + m_name + where, values);
        }
    }
    for (const auto &[id, change] : m_changes)
        if (change.after) stays(change) ? sendUpdate(server, change) : sendInsert(server, change.after);
}

void Twin::sendInsert(Server &server, const Row &row) {
    QStringList names;
    Values values;
    for (const schema::Field &field : table.fields) {
        // `titleno` is added once after the loop when a company is set; taken from the row as
        // well, the column would be named twice.
        if (!m_columns.has(field.name) || (m_company && field.name == std::string_view("titleno"))) continue;
        names << field.name;
        values.push_back(row[field.name]);
    }
    if (m_company) {
        names << "titleno";
        values.push_back(*m_company);
    }
    server.execute(insertInto(m_name, names), values);
}

void Twin::sendUpdate(Server &server, const Change &change) {
    QStringList names;
    Values values;
    for (const schema::Field &field : table.fields) {
        // Sends only what differs, so what another station wrote to other fields of the row in the
        // meantime is kept.
        if (!m_columns.has(field.name) || change.after[field.name] == change.before[field.name]) continue;
        names << field.name + QString("=?");
        values.push_back(change.after[field.name]);
    }
    if (names.isEmpty()) return;
    // The values must follow the statement: first those of SET, then the key, then the company
    // that ofCompany() adds.
    for (const Value &part : keyOf(change.before)) values.push_back(part);
    const QString where = ofCompany(m_byKey, values);
    // No row hit means that the record has gone from the server or has another key since it was
    // read.
    if (server.execute("UPDATE " + m_name + " SET " + names.join(',') + where, values) == 0)
        throw StaleRecord();
}
