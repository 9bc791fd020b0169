#pragma once
#include "touch/choices.h"
#include "touch/paged_row.h"

/// The rows of buttons of an ordering screen. The host puts them into its layout, which owns them from then
/// on.
namespace touch {
/// The full set: menus (mmenubtn), the kinds of a menu (kmenubtn) and the goods of a kind (gmenubtn).
class FullMenu {
public:
    FullMenu(Host &host, RowSize menuRow, RowSize kindRow, RowSize goodsRow);
    FullMenu(const FullMenu &) = delete;
    /// Shows the first page of menus.
    void start();

    PagedRow *const menus, *const kinds, *const goods;

private:
    void chooseMenu(const Row &menu);
    PagedRow::List goodsOf(const Row &kind);
    Tile::Style look(const QColor &usualGround, const Value &ink, const Value &ground,
                     const Value &font) const;

    Host &m_host;
};

/// The compact set: menus as kinds (tmenubtn), their items (tgmenubtn), and tastes for the current line
/// (tamenubtn).
class CompactMenu {
public:
    CompactMenu(Host &host, RowSize kindRow, RowSize goodsRow, RowSize tasteRow);
    CompactMenu(const CompactMenu &) = delete;
    /// Shows the first pages of kinds and tastes.
    void start();

    PagedRow *const kinds, *const goods, *const tastes;
    /// Whether a row of tsmenu, tsmenui or taste bears the picture mark. Items with it open the quantity pad.
    std::function<bool(const Row &)> isMarked = [](const Row &) { return false; };
    /// The file of a marked row's picture. Without one the mark is a star.
    std::function<QString(const Row &)> pictureOf = [](const Row &) { return QString(); };

private:
    void chooseMenu(const Row &menu);
    /// `prefix` is that of the row's three fields for its look.
    PagedRow::Face face(const Row &row, const char *name, const std::string &prefix,
                        const QColor &usualGround) const;
    bool sortsByIndex() const;

    Host &m_host;
    QObject m_listener; ///< to the sale, for as long as this lives
};

/// For an option window: a row of groups (gmenubtno, gmenubtnp) and one of their items (gmenubtns). Sizes
/// have no groups. Throws a Refusal when the server fails.
class OptionRows : public QWidget {
public:
    OptionRows(Host &host, const MenuGoods &goods, Choices::Form form, RowSize itemRow,
               bool flavoursOfKind = false);
    Chosen chosen() const { return m_list.chosen(); }
    std::function<void()> changed = [] {};

private:
    void showGroup(size_t at);
    PagedRow::Face faceOf(const Row &item) const;

    Host &m_host;
    OptionList m_list;
    PagedRow *m_groups = nullptr, *m_items;
    size_t m_shown = 0;
};

/// For a flavour window: 35 toggles (gflavbtn) for these rows of the shop's own table of tastes.
class TastePanel : public PagedRow {
public:
    TastePanel(Host &host, const Rows &tastes, const QString &chosenKeys = {});
    Chosen chosen() const;
    std::function<void()> changed = [] {};

private:
    Host &m_host;
    Choices m_choices;
};
}
