#pragma once
#include "core/shop.h"
#include "framework/widgets/adjustment.h"
#include <functional>
#include <map>
#include <set>

class QWidget;
class Sale;
class WindowTable;

/// What every window is given: the shop, the other windows by name, and the window that opens it.
struct Desk {
    Shop &shop;
    const WindowTable &windows;
    QWidget *parent = nullptr;
    Row *handedRecord = nullptr;
    Sale *handedSale = nullptr;

    Desk under(QWidget *window) const { return {shop, windows, window}; }
    /// Hands a record to a window that changes it or answers several values: `desk.with(row).open(name)`.
    Desk with(Row &record) const { return {shop, windows, parent, &record, handedSale}; }
    /// Hands the open sale to a window that works on it.
    Desk with(Sale &sale) const { return {shop, windows, parent, handedRecord, &sale}; }
    /// The record and the sale that the opener handed over with with(). A cancelled window leaves them as
    /// they were. under() doesn't pass them on. Both throw std::logic_error when nothing was handed over.
    Row &record() const;
    Sale &sale() const;

    /// Opens a window by its name and waits until it closes. Gives what it chose; nothing when it was
    /// cancelled or threw, which is told, as is a name that no window has. "Scr_" and the name of a window
    /// opens its adjustment window.
    std::optional<Value> open(const QString &name, const Values &arguments = {}) const;
};

/// All windows of the program by name. Each folder of windows adds its own; nobody includes another folder.
class WindowTable {
public:
    /// Shows the window until it closes and gives its result.
    using Show = std::function<std::optional<Value>(const Desk &, const Values &arguments)>;

    void add(const QString &name, Show show, const Adjustment &adjustment = {});
    const Show *find(const QString &name) const;
    QStringList names() const;
    Adjustment adjustmentOf(const QString &name) const; ///< in any letter case

    /// Descriptions, menus and keys tell which windows they open, so that a test finds a misspelt name.
    void mention(const QString &name);
    const std::set<QString> &mentioned() const { return m_mentioned; }

private:
    std::map<QString, Show> m_windows;
    std::map<QString, Adjustment> m_adjustments;
    std::set<QString> m_mentioned;
};
