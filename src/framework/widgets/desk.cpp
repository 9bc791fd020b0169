/*
 * Finds a window by name, runs it and turns a std::exception from it into a message and an empty
 * answer. A Desk carries what the opener hands over, and the WindowTable it refers to holds the
 * functions that show the windows. The table has to be filled before open() can find a name in it.
 */
#include "framework/widgets/desk.h"
#include "base/memory.h"
#include "core/attempt.h"

Row &Desk::record() const {
    if (!handedRecord) throw std::logic_error("the window was handed no record");
    return *handedRecord;
}

Sale &Desk::sale() const {
    if (!handedSale) throw std::logic_error("the window was handed no sale");
    return *handedSale;
}

std::optional<Value> Desk::open(const QString &name, const Values &arguments) const try {
    const BorrowedMemory ofWindow;
    if (const auto *show = windows.find(name)) return (*show)(*this, arguments);
    const auto *adjust = windows.find("scr_stdadj");
    // Only reached when no window has the whole name. "Scr_Stock" with the arguments A and B calls
    // scr_stdadj with "Stock", A and B.
    if (adjust && name.startsWith("Scr_", Qt::CaseInsensitive)) {
        Values served{name.mid(4)};
        served.insert(served.end(), arguments.begin(), arguments.end());
        return (*adjust)(*this, served);
    }
    throw std::logic_error("there is no window named " + name.toStdString());
} catch (const std::exception &problem) {
    tellProblem(shop.messages, &shop.log, problem);
    return std::nullopt;
}

void WindowTable::add(const QString &name, Show show, const Adjustment &adjustment) {
    if (!m_windows.emplace(name, std::move(show)).second)
        throw std::logic_error("two windows named " + name.toStdString());
    // Keyed in lower case, while m_windows keeps the case: find() must get the exact spelling.
    m_adjustments[name.toLower()] = adjustment;
}

Adjustment WindowTable::adjustmentOf(const QString &name) const {
    const auto found = m_adjustments.find(name.toLower());
    return found == m_adjustments.end() ? Adjustment() : found->second;
}

void WindowTable::mention(const QString &name) {
    if (!name.isEmpty()) m_mentioned.insert(name);
}

const WindowTable::Show *WindowTable::find(const QString &name) const {
    const auto found = m_windows.find(name);
    return found == m_windows.end() ? nullptr : &found->second;
}

QStringList WindowTable::names() const {
    QStringList all;
    for (const auto &[name, show] : m_windows) all << name;
    return all;
}
