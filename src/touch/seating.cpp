/*
 * Reads and writes the tables of a shop in two layouts behind one Table type, and lets one station
 * at a time work on a table. In the full layout a table has a tstable row of its own, while in the
 * compact one an area's row holds numbered slots. keysOf and column translate between them. lock
 * and claim both go through changeUnlessTaken, which throws a Refusal when another station holds
 * the table or it is gone.
 */
#include "touch/seating.h"
#include "core/host.h"
#include "touch/looks.h"
#include <QUuid>

namespace touch {
namespace {
// A name left in opuser counts as a lock only while opmark is 1. tablebind is cast straight to
// Table::Bind, so the stored numbers and the enum must agree.
Table ofRow(const Row &row) {
    return {.area = row["areano"].text().trimmed(),
            .key = int(row["pkno"].integer()),
            .number = row["tableno"].text().trimmed(),
            .state = row["nowcond"].text().trimmed(),
            .seatedAt = row["intime"].text().trimmed(),
            .guests = int(row["inpeople"].integer()),
            .amount = row["tamount"].number(),
            .minutes = int(row["usetime"].integer()),
            .bind = Table::Bind(row["tablebind"].integer()),
            .mainTable = row["btableno"].text().trimmed(),
            .colour = storedColour(row["tbcolor"]),
            .lockedBy = row["opmark"].integer() == 1 ? row["opuser"].text().trimmed() : QString(),
            .row = row};
}

// The slot's number is part of the field name: slot 3 reads ttime3. State and bind are derived,
// from a seating time and a main table being present, and the time limit is the area's.
Table ofSlot(const Row &area, int slot) {
    const auto field = [&](const char *name) { return area[name + std::to_string(slot)]; };
    const QString seatedAt = field("ttime").text().trimmed(), mainTable = field("btrem").text().trimmed();
    return {.area = area["areano"].text().trimmed(),
            .key = slot,
            .number = field("tabno").text().trimmed(),
            .state = seatedAt.isEmpty() ? QString() : state::dining,
            .seatedAt = seatedAt,
            .guests = int(field("tmqty").integer()),
            .amount = field("tamo").number(),
            .minutes = int(area["usetime"].integer()),
            .bind = mainTable.isEmpty() ? Table::Alone : Table::Merged,
            .mainTable = mainTable,
            .colour = storedColour(field("tabcolor")),
            .lockedBy = field("opuser").text().trimmed()};
}
}

std::vector<Table> Seating::inArea(const QString &area) const {
    std::vector<Table> tables;
    for (const Row &row :
         m_host.source().rows("tstable", {{"areano", area}}, isCompact() ? "" : "line_no,pkno")) {
        if (!isCompact()) tables.push_back(ofRow(row));
        // One area row yields several tables here, and a slot without a number is no table.
        for (int slot = 1; isCompact() && slot <= slotsInArea; ++slot)
            if (const Table table = ofSlot(row, slot); !table.number.isEmpty()) tables.push_back(table);
    }
    return tables;
}

std::optional<Table> Seating::find(const QString &area, int key) const {
    const Row row = m_host.source().find("tstable", keysOf({area, key}));
    if (!row) return {};
    return isCompact() ? ofSlot(row, key) : ofRow(row);
}

Keys Seating::keysOf(const Table &table) const {
    Keys keys{{"areano", table.area}};
    // In the compact layout these keys name the whole area row. Only the column name tells its
    // slots apart.
    if (!isCompact()) keys.emplace_back("pkno", table.key);
    return keys;
}

QString Seating::column(const Table &table, const QString &field) const {
    static const std::map<QString, QString> words{{"intime", "ttime"},
                                                  {"inpeople", "tmqty"},
                                                  {"tamount", "tamo"},
                                                  {"btableno", "btrem"},
                                                  {"opuser", "opuser"}};
    if (!isCompact()) return field;
    // A field without a counterpart gives an empty name, which update drops. So unlock clears just
    // opuser there, since opmark has no column.
    return words.contains(field) ? words.at(field) + QString::number(table.key) : QString();
}

void Seating::update(const Table &table, const Keys &changes) const {
    Keys kept;
    for (const auto &[field, value] : changes)
        if (const QString name = column(table, field); !name.isEmpty()) kept.emplace_back(name, value);
    if (!kept.empty()) m_host.source().update("tstable", keysOf(table), kept);
}

Row Seating::orderOf(const Table &table) const {
    return m_host.source().find("toutp", {{"deskno", table.number}});
}

QString Seating::station() const {
    // Made once per run, so a lock taken earlier in the run is still known as this station's own.
    static const QString thisRun = QUuid::createUuid().toString(QUuid::Id128).left(10);
    if (!m_host.options.station.isEmpty()) return m_host.options.station;
    // Sessions on one remote host share its name, so the user's name tells them apart.
    if (isCompact())
        return host::isRemoteSession() ? qEnvironmentVariable("USER", host::name()) : host::name();
    return m_host.is(Setting::sys_host_id_by_name_touch) ? host::name() : thisRun;
}

bool Seating::usesLocks() const { return !isCompact() || !m_host.is(Setting::pos_table_check_off_touch); }

/// Test and change are one statement, so that of two stations only one gets through.
void Seating::changeUnlessTaken(const Table &table, const QString &set, Values values) const {
    QString free = "1=1";
    if (usesLocks()) {
        // A station passes its own lock, so locking the same table again succeeds.
        free = QString("%1 IS NULL OR %1='' OR %1=?").arg(column(table, "opuser"));
        if (!isCompact()) free += " OR opmark IS NULL OR opmark<>1";
        // Goes last because the condition's placeholder follows those of the set clause.
        values.push_back(station());
    }
    // No changed row means that the table is taken or gone, and the second look decides which text
    // is shown.
    if (m_host.source().update("tstable", keysOf(table), set, free, values) > 0) return;
    const auto now = find(table.area, table.key);
    throw Refusal(now ? takenText(now->lockedBy) : "W本桌已撤桌,請重新選擇");
}

void Seating::lock(const Table &table) const {
    if (usesLocks())
        changeUnlessTaken(table, column(table, "opuser") + (isCompact() ? "=?" : "=?, opmark=1"),
                          {station()});
}

void Seating::unlock(const Table &table) const { update(table, {{"opmark", 0}, {"opuser", ""}}); }

Table Seating::claim(const Table &table) const {
    // Sets a column to itself, so just the test matters. The table is then read anew, because the
    // caller's copy may be old.
    changeUnlessTaken(table, "areano=areano", {});
    return find(table.area, table.key).value();
}

QString takenText(const QString &station) { return "S 目前此桌" + station + "已在點餐中"; }

Decimal usedShare(const Table &table, QTime now) {
    constexpr int day = 24 * 60, slack = 5; // minutes by which another station's clock may be ahead
    const QTime seated = QTime::fromString(table.seatedAt, "HH:mm");
    if (!seated.isValid() || table.minutes <= 0) return 0;
    const int passed = now.hour() * 60 + now.minute() - seated.hour() * 60 - seated.minute();
    // The day is added to carry past midnight: seated 23:50, at 00:20 this gives 35 - 5 = 30.
    // Seated 12:03 by a faster clock, at 12:00 it gives -3, which becomes 0 rather than almost a
    // day.
    const int stayed = std::max((passed + slack + day) % day - slack, 0);
    // Kept to four decimals by whole-number division: 30 of 120 minutes give 0.25. A stay beyond
    // the limit gives more than 1.
    return Decimal(stayed * 10000 / table.minutes) / 10000;
}
}
