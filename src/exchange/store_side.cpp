#include "exchange/store_side.h"
#include "store/rows.h"
#include "store/slices.h"
#include "trade/ledger.h"
#include <algorithm>

/// Names each field, because an installation of a later version has fields that this one doesn't know.
QString StoreSide::select(const char *table) const {
    QStringList names;
    for (const schema::Field &field : schema::tableNamed(table).fields)
        if (!m_withheld.contains({table, field.name})) names << field.name;
    return "SELECT " + names.join(',') + " FROM " + table;
}

Rows StoreSide::keysOf(const DataKind &kind, const Days &days) {
    Slices slices{kind.table};
    QString sql = QString("SELECT id, %1 FROM %2 WHERE {slice}").arg(kind.key, kind.table);
    Values values;
    if (!kind.whole() && std::string_view(kind.date) == "tradedate") { // which has an index
        slices = {kind.table, {}, kind.date, days.first, days.last};
    } else if (!kind.whole()) {
        sql += QString(" AND %1 BETWEEN ? AND ?").arg(kind.date);
        values = {days.first, days.last.isValid() ? days.last : QDate(9999, 12, 31)};
    }
    Rows keys;
    readInSlices(m_store, slices, sql, values, [&](const Row &row) { keys.push_back(row); });
    sortRows(keys, {kind.whole() ? "id" : kind.key});
    return keys;
}

void StoreSide::read(const DataKind &kind, const Days &days, const Each &each) {
    const Rows keys = keysOf(kind, days);
    const QString head = select(kind.table) + " WHERE id=?";
    const QString lines = kind.lines ? select(kind.lines) + " WHERE tradeno=? ORDER BY id" : QString();
    for (size_t i = 0; i < keys.size(); ++i) {
        Record record{m_store.readOne(head, {keys[i]["id"]})};
        if (!record.head) continue; // deleted meanwhile
        if (kind.lines) record.lines = m_store.read(lines, {record.head[kind.key]});
        each(std::move(record), double(i) / double(keys.size()));
    }
}

namespace {
/// Whether this field tells the lines of a document apart.
bool tellsApart(const Rows &lines, const char *field) {
    std::set<QString> seen;
    return std::ranges::all_of(lines, [&](const Row &line) {
        return line.has(field) && !line[field].isBlank() && seen.insert(line[field].text()).second;
    });
}

/// What a line keeps about stock units and costs must still fit the goods and the quantity that came.
void followStockUnits(Row &line, const Row &old, const Row &came) {
    if (!line.has("wtradeqty")) return;
    if (line["goodno"] != old["goodno"]) {
        for (const char *field :
             {"goodno2", "wtradeqty", "wunit", "wsaleprice", "oldqty", "oldcost", "newcost"})
            if (line.has(field) && !came.has(field)) line.set(field, {});
    } else if (!came.has("wtradeqty") && line["tradeqty"] != old["tradeqty"]) {
        line.set("wtradeqty", Decimal::ratio(old["wtradeqty"].number(), line["tradeqty"].number(),
                                             old["tradeqty"].number()));
    }
}

class StoreTarget : public Target {
public:
    StoreTarget(Store &store, const DataKind &kind, bool replace, QDate today)
        : m_store(store)
        , m_kind(kind)
        , m_replace(replace)
        , m_today(today) {}

    void take(Record record) override {
        m_rows += 1 + record.lines.size();
        m_records.push_back(std::move(record));
        if (!m_kind.whole() && m_rows >= rowsAtOnce) store();
    }

    /// When no records came, the table stays as it is: a shop can't work without its shifts, warehouses and
    /// staff.
    void finish() override {
        if (!m_records.empty()) store();
    }

private:
    static constexpr size_t rowsAtOnce = 1000; ///< no till waits long for so many

    void store() {
        m_store.write([&] {
            if (m_kind.whole()) return replaceTable();
            for (const Record &record : m_records) write(record);
            for (const auto &[customer, day] : m_firstSales) reopenBalances(m_store, customer, day, m_today);
        });
        m_records.clear();
        m_firstSales.clear();
        m_rows = 0;
    }

    Row stored(const Record &record) {
        return m_store.find(m_kind.table, m_kind.key, record.head[m_kind.key]);
    }

    void replaceTable() {
        Rows rows;
        for (const Record &record : m_records) {
            Row &row = rows.emplace_back(m_store.blank(m_kind.table));
            if (const Row old = stored(record)) row.take(old);
            row.take(record.head);
        }
        m_store.execute(QString("DELETE FROM %1").arg(m_kind.table));
        for (const Row &row : rows) m_store.insert(m_kind.table, row);
    }

    void write(const Record &record) {
        const Row old = stored(record);
        if (old && !m_replace) return;
        // Its void has taken back stock, payment and balances; a copy from before would bring it to life.
        if (m_kind.number == kinds::Sales && old && old["outmark"].on()) return;
        if (old)
            m_store.update(m_kind.table, old, withWhatCameLater(old, record.head));
        else
            m_store.insert(m_kind.table, record.head);
        if (m_kind.lines) writeLines(record);
        if (m_kind.number == kinds::Customers) openBalances(record.head);
        if (m_kind.number == kinds::Sales) noteSale(record.head);
    }

    /// A document may come back as it was sent, before its invoice was reported or printed, or more was paid.
    static Row withWhatCameLater(const Row &old, Row came) {
        for (const char *mark : {"transmk", "btransmk", "prtmark"})
            if (old.has(mark) && old[mark].on() && came.has(mark)) came.set(mark, 1);
        const auto paid = [](const Row &row) { return row["moneypay"].number().abs(); };
        if (old.has("moneypay") && came.has("moneypay") && old["tamount"] == came["tamount"] &&
            paid(old) > paid(came))
            for (const char *field : {"moneypay", "paydate"})
                if (came.has(field)) came.set(field, old[field]);
        return came;
    }

    void openBalances(const Row &customer) {
        for (const auto &[field, balance] :
             {std::pair("pointqty", Balance::Points), {"prepay", Balance::Prepaid}})
            if (customer.has(field)) openImportedBalance(m_store, balance, customer["ctmno"].text(), m_today);
    }

    void noteSale(const Row &sale) {
        if (!sale.has("ctmno") || sale["ctmno"].isBlank()) return;
        const QDate day = sale["tradedate"].date();
        QDate &first = m_firstSales.try_emplace(sale["ctmno"].text(), day).first->second;
        first = std::min(first, day);
    }

    void writeLines(const Record &record) {
        const Value &number = record.head[m_kind.key];
        Rows old =
            m_store.read(QString("SELECT * FROM %1 WHERE tradeno=? ORDER BY id").arg(m_kind.lines), {number});
        if (!old.empty())
            m_store.execute(QString("DELETE FROM %1 WHERE tradeno=?").arg(m_kind.lines), {number});
        const bool keyed = tellsApart(record.lines, "pkno");
        Rows lines = record.lines;
        if (!old.empty())
            for (Row &line : lines) line = completed(line, old, keyed ? "pkno" : "line_no");
        if (m_kind.number == kinds::Sales && !tellsApart(lines, "pkno")) numberAnew(lines);
        for (const Row &line : lines) m_store.insert(m_kind.lines, line);
    }

    /// The line that came, completed with the other fields of the old line that matches it in `pairing`. That
    /// line is taken out of `old`.
    Row completed(const Row &came, Rows &old, const char *pairing) {
        Row line = m_store.blank(m_kind.lines);
        const auto partner = std::ranges::find_if(
            old, [&](const Row &each) { return came.has(pairing) && each[pairing] == came[pairing]; });
        if (partner != old.end()) line.take(*partner);
        line.take(came);
        if (partner == old.end()) return line;
        followStockUnits(line, *partner, came);
        old.erase(partner);
        return line;
    }

    /// The lines of a sale can't be stored without keys of their own.
    void numberAnew(Rows &lines) {
        int number = 0;
        for (Row &line : lines) line = joined({{"pkno", ++number}}, line);
    }

    Store &m_store;
    const DataKind &m_kind;
    const bool m_replace;
    const QDate m_today;
    std::map<QString, QDate> m_firstSales; ///< of those that were written, by customer
    std::vector<Record> m_records;         ///< for the next store()
    size_t m_rows = 0;                     ///< theirs, with the lines
};
}

std::unique_ptr<Target> StoreSide::target(const DataKind &kind, bool replace) {
    return std::make_unique<StoreTarget>(m_store, kind, replace, m_today);
}
