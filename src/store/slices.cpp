#include "store/slices.h"
#include <QElapsedTimer>
#include <algorithm>
#include <optional>

namespace {
constexpr double sliceTime = 25e6; ///< nanoseconds

struct Slice {
    QString condition;
    Values values;
    qint64 records; ///< often fewer than were asked for, since a slice ends with its day
};

/// Cuts the records into slices: whole days where some fit into one, else parts of a day.
class Cutter {
public:
    Cutter(Store &store, const Slices &slices)
        : m_store(store)
        , m_slices(slices)
        , m_prefix((slices.as.isEmpty() ? slices.table : slices.as) + '.')
        , m_highest(store.readValue("SELECT max(id) FROM " + slices.table).integer())
        , m_day(Value(slices.first).text()) {
        if (slices.date.isEmpty()) return;
        const QString last = slices.last.isValid() ? Value(slices.last).text() : "9999";
        m_lastDay = ask("SELECT max(%2) FROM %1 WHERE %2 <= ?", {last}).text();
        // The statement has only one lower bound. Given two, the database may seek by the weaker one and walk
        // through all earlier days.
        m_firstDay = ask("SELECT min(%2) FROM %1 WHERE %2 >= ?", {m_day.isEmpty() ? "0" : m_day}).date();
    }

    /// The next slice, of about `size` records; nothing after the last one.
    std::optional<Slice> next(qint64 size) {
        if (m_ended) return {};
        if (m_slices.date.isEmpty()) return ofTable(size);
        return m_after > 0 ? ofDay(size) : ofDays(size);
    }

    double done() const {
        if (m_ended) return 1;
        if (m_slices.date.isEmpty()) return double(m_after) / double(m_highest);
        const double days = double(m_firstDay.daysTo(Value(m_lastDay).date()) + 1);
        return std::clamp(double(m_firstDay.daysTo(Value(m_day).date())) / days, 0.0, 1.0);
    }

private:
    Value ask(const QString &sql, const Values &values) {
        return m_store.readValue(sql.arg(m_slices.table, m_slices.date), values);
    }

    Slice ofTable(qint64 size) {
        const qint64 after = std::exchange(m_after, std::min(m_after + size, m_highest));
        m_ended = m_after == m_highest;
        return {QString("%1id > ? AND %1id <= ?").arg(m_prefix), {after, m_after}, m_after - after};
    }

    /// The + keeps the database from going by record numbers instead of the index of the date.
    Slice ofDays(qint64 size) {
        const Value beyond = ask("SELECT %2 FROM %1 WHERE %2 BETWEEN ? AND ? ORDER BY %2 LIMIT 1 OFFSET ?",
                                 {m_day, m_lastDay, size});
        m_ended = beyond.kind() == Value::Kind::Blank;
        if (!m_ended && beyond.text() == m_day) return ofDay(size);
        const QString first = std::exchange(m_day, m_ended ? behind(m_lastDay) : beyond.text());
        return {QString("%1%2 >= ? AND %1%2 < ? AND +%1id <= ?").arg(m_prefix, m_slices.date),
                {first, m_day, m_highest},
                ask("SELECT count(*) FROM %1 WHERE %2 >= ? AND %2 < ?", {first, m_day}).integer()};
    }

    Slice ofDay(qint64 size) {
        const qint64 last =
            ask("SELECT id FROM %1 WHERE %2 = ? AND id > ? AND id <= ? ORDER BY id LIMIT 1 OFFSET ?",
                {m_day, m_after, m_highest, size - 1})
                .integer();
        const Values bounds{m_day, m_after, last > 0 ? last : m_highest};
        const char *const rest = "SELECT count(*) FROM %1 WHERE %2 = ? AND id > ? AND id <= ?";
        const Slice slice{QString("%1%2 = ? AND %1id > ? AND %1id <= ?").arg(m_prefix, m_slices.date), bounds,
                          last > 0 ? size : ask(rest, bounds).integer()};
        m_after = last;
        if (last == 0) {
            const Value next = ask("SELECT min(%2) FROM %1 WHERE %2 > ? AND %2 <= ?", {m_day, m_lastDay});
            m_ended = next.isBlank();
            m_day = next.text();
        }
        return slice;
    }

    /// A text that sorts after this day and before the next one.
    static QString behind(const QString &day) { return day + '!'; }

    Store &m_store;
    const Slices &m_slices;
    const QString m_prefix;
    const qint64 m_highest;
    QDate m_firstDay;
    QString m_day, m_lastDay; ///< in their stored form; empty for records without a date
    qint64 m_after = 0;       ///< the last record of m_day, or of the table, that was read
    bool m_ended = false;
};
}

bool readInSlices(Store &store, const Slices &slices, const QString &sql, const Values &values,
                  const std::function<void(const Row &)> &each, const Going &going) {
    const QString mark = "{slice}";
    if (sql.count(mark) != 1) throw std::logic_error("one {slice} is needed: " + sql.toStdString());
    const qsizetype valuesBefore = sql.left(sql.indexOf(mark)).count(u'?');
    if (valuesBefore > qsizetype(values.size()))
        throw std::invalid_argument("wrong number of values: " + sql.toStdString());

    Cutter cutter(store, slices);
    qint64 size = 200;
    while (const auto slice = cutter.next(size)) {
        Values all = values;
        all.insert(all.begin() + valuesBefore, slice->values.begin(), slice->values.end());
        QElapsedTimer timer;
        timer.start();
        const Rows rows = store.read(QString(sql).replace(mark, '(' + slice->condition + ')'), all);
        const double part = double(timer.nsecsElapsed() + 1) / sliceTime;
        const auto fitting = qint64(double(slice->records) / part);
        // A slice grows only slowly, and stays small where no record was wanted: costly ones may follow those
        // that cost nothing. A few records that end a day don't make it smaller.
        size = std::clamp(fitting, part > 1 ? size / 4 : size, size * 2);
        size = std::clamp(size, qint64(20), qint64(rows.empty() ? 2000 : 20000));
        for (const Row &row : rows) each(row);
        if (going && !going(cutter.done())) return false;
    }
    return true;
}
