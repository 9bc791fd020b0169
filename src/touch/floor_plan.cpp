/*
 * Decides what a touch on a table does under the armed command. A touch reads the table again,
 * runs the command inside an attempt and then refreshes the map. Commands that need several
 * touches keep their choice in m_chosen, m_main and m_source, which arm forgets. Opening an order
 * checks the staff, the payment lock and the station lock in turn, holds the lock while the host
 * takes the order, and then passes the result on to merged tables.
 */
#include "touch/floor_plan.h"
#include "base/text.h"
#include "core/attempt.h"
#include <algorithm>

namespace touch {
namespace {
// Compares area and key only, so a table still counts as the same after a new read has changed its
// other fields.
bool isSame(const std::optional<Table> &one, const Table &other) {
    return one && one->area == other.area && one->key == other.key;
}

bool holds(const std::vector<Table> &tables, const Table &table) {
    return std::ranges::any_of(tables, [&](const Table &other) { return isSame(other, table); });
}

const QString clearFirst = QStringLiteral("S  請先清桌後,再行點餐!");

// Asked before the staff check and again under the lock, as the state may change in between.
void refuseUnlessOpenToOrders(const Table &table) {
    if (table.state == state::paid) throw Refusal(clearFirst);
    if (table.state == state::reserved) throw Refusal("W本桌保留中,無法執行點餐作業!");
}
}

void FloorPlan::showArea(const QString &area) {
    attempt(host.shop, [&] {
        // Read first: if this throws, the old area stays on show with its own tables and choice.
        m_tables = seating.inArea(area);
        m_area = area;
        m_chosen.clear(); // the choice is forgotten, except an order that is being moved
        m_main.reset();
        changed();
    });
}

void FloorPlan::read() {
    m_tables = seating.inArea(m_area);
    changed();
}

void FloorPlan::refresh() {
    try {
        if (!m_touched) read();
    } catch (const Refusal &) {
        // The next touch tells of it. A timer must not fill the screen with boxes.
    }
}

// Everything chosen is dropped, so a command that still needs m_source must copy it before this
// call.
void FloorPlan::arm(Command command) {
    m_command = command;
    m_chosen.clear();
    m_main.reset();
    m_source.reset();
    changed();
}

// Refuses and ends the command. A plain Refusal leaves the command armed, so the user can touch
// another table.
void FloorPlan::giveUp(const QString &text) {
    arm(Order);
    throw Refusal(text);
}

FloorPlan::Mark FloorPlan::markOf(const Table &table) const {
    if (editsLayout) return isSame(m_edited, table) ? Mark::Edited : Mark::None;
    // Once a merge has its main table, that one is Chosen and those added to it are Joining;
    // without a main table the chosen ones are simply Chosen.
    if (holds(m_chosen, table)) return m_main ? Mark::Joining : Mark::Chosen;
    return isSame(m_main, table) || isSame(m_source, table) ? Mark::Chosen : Mark::None;
}

// The flag shuts out a second touch, and the timer's refresh, while dialogs of the first one are
// open.
void FloorPlan::touch(int key) {
    const auto shown = std::ranges::find(m_tables, key, &Table::key);
    if (shown == m_tables.end() || m_touched) return;
    m_touched = true;
    // The table is copied, because m_tables may be replaced before the touch is done.
    attempt(host.shop, [&, table = *shown] {
        // When the row is gone, the command gets the table as it was shown, with exists false, and
        // can say that it was removed.
        const auto now = seating.find(m_area, key);
        run(now.value_or(table), now.has_value());
    });
    // Cleared before refresh, which does nothing while it is set.
    m_touched = false;
    refresh();
}

void FloorPlan::run(const Table &table, bool exists) {
    // A paid table takes no command but Clear. The test comes before the layout editor, so it
    // holds there too.
    if (table.state == state::paid && m_command != Clear) throw Refusal(clearFirst);
    if (editsLayout) {
        if (movesOrSizes) return;
        m_edited = table;
        if (exists && !isCompact()) host.showDesign(table.row);
        return;
    }
    if (isCompact() && m_command != Order && m_command != Clear && m_command != Change) return;
    switch (m_command) {
    case Order: return open(table);
    case Clear: return chooseToClear(table);
    case Reserve: return m_chosen.push_back(table);
    // The first touch sets m_source, the second finds it set and names the target.
    case Change: return m_source ? changeTo(table) : chooseToChange(table);
    case Split: return splitOrRestore(table, exists);
    case Merge:
    case PayTogether: return chooseToMerge(table, exists);
    }
}

// A merged main table brings those merged with it: with A2 and A3 under A1, a touch on A1 chooses
// all three, a touch on A2 only A2.
void FloorPlan::chooseToClear(const Table &table) {
    if (holds(m_chosen, table))
        throw Refusal(text("W本桌已選入,不必重覆選取",
                           "WThis table has been selected,do not have to repeat the selected"));
    m_chosen.push_back(table);
    if (isCompact() || table.bind != Table::Merged) return;
    for (const Table &other : seating.inArea(m_area))
        if (other.bind == Table::Merged && other.mainTable == table.number && !holds(m_chosen, other))
            m_chosen.push_back(other);
}

void FloorPlan::chooseToMerge(const Table &table, bool exists) {
    // A dining table may be the main one of a merge but not join one. For PayTogether it may be
    // either.
    if (table.state == state::reserved || (m_main && m_command == Merge && table.state == state::dining))
        throw Refusal("W本桌" + table.state + "無法執行併桌作業,請重新選擇");
    if (!exists) throw Refusal("W本桌已撤桌無法執行併桌作業,請重新選擇");
    if (table.bind == Table::Merged) throw Refusal("W本桌已併桌,無法再執行併桌作業,請重新選擇");
    if (m_main)
        m_chosen.push_back(table);
    else
        m_main = table;
}

// An empty result stops the opening of the table. The compact set takes the user who is logged in
// and does not ask.
std::optional<Staff> FloorPlan::whoServes() {
    const Shop &shop = host.shop;
    if (isCompact()) return Staff{shop.session.user, {}};
    Staff staff;
    // At '0' the staff member is asked for; otherwise the code comes from the row of the logged-in
    // user. A dialog that gives no staff ends in the message below, like a blank code.
    if (shop.settings.is(Setting::staff_table_skip_check, '0'))
        staff = host.checkStaff(!shop.settings.is(Setting::staff_table_check_form, '0')).value_or(Staff());
    else
        staff.code =
            host.source().findOrBlank("psusermark", {{"logno", shop.session.user}})["salesno"].text();
    if (!staff.code.trimmed().isEmpty()) return staff;
    shop.messages.msgbox("S 請輸入正確的資訊");
    return {};
}

// Tells whether an order may be opened. The payment lock is used only by the full set working on a
// server.
bool FloorPlan::passesPayLock(const Table &table) {
    if (isCompact() || !host.options.onServer) return true;
    const bool locked = table.row["paylock"].integer() == 1;
    const auto tell = [&](const char *what) { host.shop.messages.msgbox("S " + table.number + what); };
    // The switch holds for one table: it is cleared as it is read.
    if (!std::exchange(togglesPayLock, false)) {
        if (locked) tell("目前此桌用餐結帳鎖定,無法加點餐!");
        return !locked;
    }
    host.source().write([&] { seating.update(table, {{"paylock", !locked}}); });
    tell(locked ? "用餐結帳鎖定已解鎖,目前可再加點餐!" : "用餐結帳鎖定,目前無法再加點餐!");
    // The old value is the answer: a table that was just unlocked goes on to its order, one that
    // was just locked does not.
    return locked;
}

/// The table itself comes first. A merged one of the compact set opens the order of its main table, so it
/// needs that lock, too.
std::vector<Table> FloorPlan::toLock(const Table &table) const {
    std::vector<Table> tables{table};
    if (!isCompact() || table.bind != Table::Merged) return tables;
    // The area is the first letter of the number, so a main table B3 is sought in area B. The loop
    // also swaps the touched table for its present slot.
    for (const Table &slot : seating.inArea(table.mainTable.left(1)))
        if (slot.number == table.number)
            tables.front() = slot;
        else if (slot.number == table.mainTable)
            tables.push_back(slot);
    return tables;
}

void FloorPlan::open(const Table &touched) {
    m_source.reset();
    refuseUnlessOpenToOrders(touched);
    const auto staff = whoServes();
    // The table is read again: it may have changed during the staff check.
    const Table table = seating.find(touched.area, touched.key).value_or(touched);

    // A lock of this very station does not stop it, so it can go back to a table it left locked.
    const bool taken =
        seating.usesLocks() && !table.lockedBy.isEmpty() && table.lockedBy != seating.station();
    if (taken) host.shop.messages.msgbox(takenText(table.lockedBy));
    // passesPayLock is called before taken is looked at, so the payment lock can be switched even
    // while another station has the table. Without staff it is not called, and the switch stays
    // set for the next table.
    if (!staff || !passesPayLock(table) || taken) return;
    serve(table, *staff);
    if (isCompact()) return;
    if (host.shop.settings.is(Setting::disp_mode_touch, '2')) host.displays.startScreen();
    shareWithMerged(seating.find(table.area, table.key).value_or(table));
}

void FloorPlan::serve(const Table &table, const Staff &staff) {
    Shop &shop = host.shop;
    const std::vector<Table> locked = toLock(table);
    // Lock and test share one transaction, so a table that was paid or reserved meanwhile is
    // refused before the host sees it.
    host.source().write([&] {
        for (const Table &each : locked) seating.lock(each);
        refuseUnlessOpenToOrders(seating.find(table.area, table.key).value_or(table));
    });
    if (!staff.shift.trimmed().isEmpty()) shop.session.shift = staff.shift;
    const bool ofMain = isCompact() && table.bind == Table::Merged;
    // The inner attempt catches a failed order here, so that the locks below are still given back.
    attempt(shop, [&] {
        // A merged table of the compact set orders under its main table's number and area. addMode
        // is cleared as it is handed over, so it holds for one order.
        host.serveTable({.table = ofMain ? table.mainTable : table.number,
                         .time = shop.clock.now().toString("HH:mm"),
                         .area = ofMain ? table.mainTable.left(1) : table.area,
                         .staff = staff.code,
                         .addMode = std::exchange(addMode, false)});
    });
    // Meanwhile the lock may have been freed, and taken by another station.
    host.source().write([&] {
        for (const Table &each : locked) {
            const auto now = seating.find(each.area, each.key);
            if (now && now->lockedBy == seating.station()) seating.unlock(each);
        }
    });
}

/// The merged tables follow their main one, except those whose guests have an order of their own.
void FloorPlan::shareWithMerged(const Table &table) {
    if (table.seatedAt.isEmpty() || table.bind != Table::Merged) return;
    Keys shared;
    // Copied from the row read after the order was closed, so the others get the new amount and
    // state.
    for (const char *field : {"nowcond", "tamount", "prncond", "intime", "inpeople"})
        shared.emplace_back(field, table.row[field]);
    host.source().write([&] {
        for (const Table &other : seating.inArea(table.area))
            if (other.mainTable == table.number && (other.key == table.key || !seating.orderOf(other)))
                seating.update(other, shared);
    });
}

void FloorPlan::freeLock(int key) {
    attempt(host.shop, [&] {
        // Area and key are enough to name the table, and the holder is not compared: this is meant
        // for locks of other stations.
        host.source().write([&] { seating.unlock({m_area, key}); });
        read();
    });
}
}
