// The commands of a floor plan that change several rows. Each tests the tables once more inside its
// transaction, because another station may have worked on them while the user was asked.
#include "base/text.h"
#include "store/rows.h"
#include "touch/floor_plan.h"
#include <algorithm>

namespace touch {
namespace {
// The words are shared by the check on the first touch and the one inside moveOrder's transaction,
// so the user reads the same refusal at either point.
QString noOrderText() {
    return text("W本桌無點餐資料,不須執行換桌作業!",
                "WThis table without order item,not required to perform change table!");
}

/// Why the table can't give its order away; empty when it can.
QString cannotGive(const Table &table, bool compact) {
    // An empty state passes, because an order may exist without one. The callers look for the
    // order afterwards and refuse when there is none.
    if (!table.state.isEmpty() && table.state != state::dining)
        return "W本桌" + table.state + ",無法執行換桌作業!";
    // The compact set skips this test, so there a merged table is judged by its state and its
    // order alone.
    if (!compact && table.bind == Table::Merged) return "W本桌已併桌,無法執行換桌作業!";
    return {};
}

/// A table without a state may have an order all the same, and a second one would hide it.
QString cannotTake(const Seating &seating, const Table &table, bool compact) {
    if (!table.state.isEmpty() || seating.orderOf(table))
        return text("W本桌不是空桌,無法執行換桌作業,請重新點選",
                    "WThis table not empty table,can not perform,please choice another");
    if (!compact && table.bind == Table::Merged) return "W本桌已併桌,無法執行換桌作業,請重新點選";
    return {};
}

// Serves both directions, the split and its undoing. A dining table passes here: it may be split,
// and the refusal for the way back stands in splitOrRestore and restore.
QString cannotSplit(const Table &table) {
    if (table.bind == Table::Merged) return "W本桌已併桌,無法再執行拆桌作業,請重新選擇";
    if (table.state == state::reserved) return "W本桌保留中,無法執行拆桌作業,請重新選擇";
    return {};
}

void refuseFor(const QString &reason) {
    if (!reason.isEmpty()) throw Refusal(reason);
}

// asMember writes this mark to the split table and to its parts, and restore sets it back to 0 on
// the table that stays.
bool isOfFamily(const Table &table) { return table.row["nvmark"].integer() == 1; }

Keys vacant() { return {{"nowcond", ""}, {"intime", ""}, {"inpeople", 0}, {"tamount", 0}, {"prncond", 0}}; }

// Appends without looking for a field that is already there, so the two lists must name different
// fields.
Keys operator+(Keys first, const Keys &second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

/// The fields that every part of a split table gets, the table that was split included.
Row asMember(const Table &mother, const Row &part) {
    // The split table gets its own key as mpkno. That is how splitOrRestore tells it from its
    // parts: with a mother of key 5, the parts 6 and 7 hold 5 as well, but only the mother's mpkno
    // equals its own key. The place goes into the act fields and leaves the mother's tb fields
    // untouched, so restore can return to them.
    return {{"mpkno", mother.key},
            {"mtableno", mother.number},
            {"nvmark", 1},
            {"tablebind", int(Table::Split)},
            {"acttop", part["tbtop"]},
            {"actleft", part["tbleft"]},
            {"actwidth", part["tbwidth"]},
            {"actheight", part["tbheight"]}};
}

Row asChild(const Table &mother, const Row &part, int key, Decimal place) {
    Row child{{"areano", mother.area},
              {"pkno", key},
              {"line_no", place},
              {"tableno", part["tableno"].text().trimmed()},
              {"sonmark", 1}};
    // These come from the part, as the split dialog gave them.
    for (const char *field : {"tbpamt", "tbtop", "tbleft", "tbwidth", "tbheight"})
        child = joined(child, {{field, part[field]}});
    // These are taken over from the table that was split.
    for (const char *field : {"tbtype", "tbcolor", "tbfont", "usetime"})
        child = joined(child, {{field, mother.row[field]}});
    return joined(child, asMember(mother, part));
}
}

// First touch of a move. Nothing is written yet; giveUp ends the command, so m_source is set only
// for a table that has an order to give.
void FloorPlan::chooseToChange(const Table &table) {
    if (const QString reason = cannotGive(table, isCompact()); !reason.isEmpty()) giveUp(reason);
    if (!seating.orderOf(table)) giveUp(noOrderText());
    m_source = table;
}

void FloorPlan::changeTo(const Table &table) {
    // Copied first, because arm resets m_source.
    const Table source = *m_source;
    // Armed before the tests and the question, so a refusal or a "no" ends the move as well, and
    // the next touch opens an order again.
    arm(Order);
    refuseFor(cannotTake(seating, table, isCompact()));
    if (!host.shop.messages.ask(text("Y確定換桌至", "YChange table to ") + table.number + '?')) return;
    host.source().write([&] {
        // The move works on what claim returns, not on the rows that were read before the
        // question.
        const Table from = seating.claim(source), to = seating.claim(table);
        moveOrder(from, to);
    });
    host.shop.messages.msgbox(text("S換桌完成!", "SIn other tables to complete!"));
}

// Repeats the tests of both touches on the claimed tables, then moves the order and what the table
// rows say of it. It must run inside a transaction, for the three updates belong together.
void FloorPlan::moveOrder(const Table &source, const Table &target) {
    refuseFor(cannotGive(source, isCompact()));
    refuseFor(cannotTake(seating, target, isCompact()));
    const Row order = seating.orderOf(source);
    if (!order) throw Refusal(noOrderText());
    // The order keeps its tradeno and changes only the table number. Moved from A1 to B2, it has
    // deskno B2 and needs no area.
    host.source().update("toutp", {{"tradeno", order["tradeno"]}}, {{"deskno", target.number}});
    Keys left = vacant(),
         taken{{"intime", source.seatedAt}, {"inpeople", source.guests}, {"tamount", source.amount}};
    // Only the full set carries the state, the main table and the print mark over to the target.
    if (!isCompact()) {
        left = left + Keys{{"btableno", ""}, {"savemark", 0}};
        taken = taken + Keys{{"nowcond", source.state},
                             {"btableno", source.mainTable},
                             {"prncond", source.row["prncond"].integer()},
                             {"savemark", 0}};
    }
    // The lock belongs to the order. Only a server that has this column can hold a 1 in it.
    if (!isCompact() && source.row["paylock"].integer() == 1) {
        left.emplace_back("paylock", 0);
        taken.emplace_back("paylock", 1);
    }
    seating.update(source, left);
    seating.update(target, taken);
}

// The nvmark of the table picks the direction: without it the table is split, with it the family
// is put together again.
void FloorPlan::splitOrRestore(const Table &table, bool exists) {
    Messages &messages = host.shop.messages;
    if (!exists) giveUp("W本桌已撤桌無法執行拆桌作業,請重新選擇");
    if (const QString reason = cannotSplit(table); !reason.isEmpty()) giveUp(reason);
    if (!isOfFamily(table)) {
        const auto parts = host.splitTable(table.row);
        // Disarmed before the answer is looked at, so a cancelled dialog ends the command too.
        arm(Order);
        if (!parts) throw Refusal("W放棄拆桌作業");
        host.source().write([&] { split(seating.claim(table), *parts); });
        messages.msgbox('W' + table.number + "拆桌作業完成!");
        return;
    }
    if (table.state == state::dining) giveUp("W本桌用餐中,無法取消拆桌作業,請重新選擇");
    // A plain Refusal keeps Split armed, so the user can touch the main table next.
    if (table.row["mpkno"].integer() != table.key) throw Refusal("W還原拆桌請點選主桌,請重新選擇");
    arm(Order);
    if (!messages.ask("Y確定執行還原拆桌處理?")) return;
    host.source().write([&] { restore(seating.claim(table)); });
    // Split is armed again after a success, so the next touch goes on with this command.
    arm(Split);
    messages.msgbox("S桌位併桌已取消完成!");
}

// Tests the claimed table again, adds a row for each new part, then marks the mother and moves the
// area's counter on.
void FloorPlan::split(const Table &mother, const Rows &parts) {
    const Source source = host.source();
    refuseFor(cannotSplit(mother));
    if (isOfFamily(mother)) throw Refusal("W本桌已拆桌,請重新選擇");
    // A server lets only one transaction at a time change these rows: so keys and numbers are given out in
    // turn.
    source.update("tsarea", {}, "imaxno=imaxno", "1=1", {});
    const Keys area{{"areano", mother.area}};
    const Row counter = source.find("tsarea", area);
    // New keys start above both the counter and the greatest key in the area. With a counter of 12
    // and a table of key 15, the first new part gets 16; without a counter row the tables alone
    // decide.
    int key = counter ? int(counter["imaxno"].integer()) : 0;
    Decimal place;
    for (const Table &other : seating.inArea(mother.area)) {
        key = std::max(key, other.key);
        place = std::max(place, other.row["line_no"].number());
    }

    // Stays as it is when no part bears the mother's number: she then keeps her present place.
    Row own = asMember(mother, mother.row);
    bool grew = false;
    for (const Row &part : parts) {
        // Trimmed before the tests, as asChild trims what it stores, so the number tested is the
        // number inserted.
        const QString number = part["tableno"].text().trimmed();
        if (number == mother.number) {
            own = asMember(mother, part);
            continue;
        }
        // An order knows only the number of its table, so no two areas may share one.
        if (number.isEmpty() || source.find("tstable", {{"tableno", number}}))
            throw Refusal("W桌號" + number + "空白或已存在,無法執行拆桌作業");
        source.insert("tstable", asChild(mother, part, ++key, place += 1));
        grew = true;
    }
    // Sets the mother apart from her parts, which asChild gives a 1.
    Keys changes{{"sonmark", 0}};
    for (int at = 0; at < own.size(); ++at)
        changes.emplace_back(QString::fromStdString(own.name(at)), own.at(at));
    seating.update(mother, changes);
    // No updated row means that the area has no counter yet, so one is inserted.
    if (grew && source.update("tsarea", area, {{"imaxno", key}}) == 0)
        source.insert("tsarea", {{"areano", mother.area}, {"imaxno", key}});
}

// Removes the parts and empties the mother. The tests and removals alternate, so a member found in
// use late in the loop must undo earlier removals; hence the transaction around it.
void FloorPlan::restore(const Table &mother) {
    refuseFor(cannotSplit(mother));
    std::vector<Table> family = seating.inArea(mother.area);
    // The mother stays in the list, since her mpkno is her own key. She is tested like the others
    // but not removed.
    std::erase_if(family, [&](const Table &table) { return table.row["mpkno"].integer() != mother.key; });
    std::ranges::sort(family, std::greater(), &Table::number);
    for (const Table &listed : family) {
        const Table member = seating.claim(listed);
        // A paid member may go without a look at its order. One with no state is checked for an
        // order, which would otherwise lose its table.
        if (member.state == state::dining || member.state == state::toPay ||
            (member.state != state::paid && seating.orderOf(member)))
            throw Refusal("W桌位" + member.number + "用餐中無法取消拆桌!");
        if (member.key != mother.key)
            host.source().remove("tstable", {{"areano", member.area}, {"pkno", member.key}});
    }
    // An actwidth of 0 sends the map back to the tb fields for her place, and nvmark 0 lets her be
    // split anew.
    seating.update(mother, vacant() + Keys{{"nvmark", 0},
                                           {"tablebind", 0},
                                           {"acttop", 0},
                                           {"actleft", 0},
                                           {"actwidth", 0},
                                           {"actheight", 0}});
}
}
