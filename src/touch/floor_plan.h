#pragma once
#include "touch/seating.h"

namespace touch {
/// The tables of one area, and what a touch on one of them does. It has no widget: FloorMap shows it.
class FloorPlan {
public:
    /// The compact set knows Order, Clear and Change. Clear, Reserve, Merge and PayTogether only choose
    /// tables, and the host carries them out.
    enum Command { Order, Clear, Reserve, Change, Split, Merge, PayTogether };
    enum class Mark { None, Edited, Chosen, Joining };

    explicit FloorPlan(Host &host) : host(host), seating(host) {}

    Host &host;
    const Seating seating;
    std::function<void()> changed = [] {};

    bool editsLayout = false;  ///< a touch selects a table for Host::showDesign
    bool movesOrSizes = false; ///< and does nothing meanwhile
    bool addMode = false;      ///< for the next TableOrder
    /// 鎖定處理: the next table that is opened is locked for payment, or unlocked.
    bool togglesPayLock = false;

    void showArea(const QString &area);
    /// For the host's timer. It does nothing during a touch, and leaves the map as it is when the server
    /// fails.
    void refresh();
    const QString &area() const { return m_area; }
    const std::vector<Table> &tables() const { return m_tables; }

    /// Forgets what was chosen.
    void arm(Command command);
    Command command() const { return m_command; }
    void touch(int key);
    const std::vector<Table> &chosen() const { return m_chosen; }
    const std::optional<Table> &mainTable() const { return m_main; } ///< of a merge
    Mark markOf(const Table &table) const;

    /// Frees the lock that a station has left behind.
    void freeLock(int key);

private:
    void read();
    void run(const Table &table, bool exists);
    [[noreturn]] void giveUp(const QString &text);
    bool isCompact() const { return host.options.set == ButtonSet::Compact; }

    void chooseToClear(const Table &table);
    void chooseToMerge(const Table &table, bool exists);

    void open(const Table &table);
    std::optional<Staff> whoServes();
    bool passesPayLock(const Table &table);
    std::vector<Table> toLock(const Table &table) const;
    void serve(const Table &table, const Staff &staff);
    void shareWithMerged(const Table &table);

    void chooseToChange(const Table &table);
    void changeTo(const Table &table);
    void moveOrder(const Table &source, const Table &target);

    void splitOrRestore(const Table &table, bool exists);
    void split(const Table &table, const Rows &parts);
    void restore(const Table &table);

    QString m_area;
    std::vector<Table> m_tables, m_chosen;
    std::optional<Table> m_main, m_source, m_edited;
    Command m_command = Order;
    bool m_touched = false;
};
}
