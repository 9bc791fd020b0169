#pragma once
#include "touch/example/plain_host.h"
#include "touch/floor_plan.h"
#include "touch/menus.h"
#include "touch/tiles.h"
#include <QEventLoop>

class QLabel;
class QTabWidget;
class QTableView;
class RowList;

/// Places every class of the library: floor map, menus and tiles on the left, the open sale on the right.
class ExampleWindow : public QWidget, public PlainHost {
public:
    ExampleWindow(const Desk &opener, const touch::Options &options);

    void showTally(const touch::Tally &tally) override;
    void showWeighed(const Row &goods) override;
    void showDesign(const Row &table) override;
    void serveTable(const touch::TableOrder &order) override;

    touch::FloorPlan plan;

protected:
    void closeEvent(QCloseEvent *) override { m_serving.exit(Kept); }

private:
    enum Ending { Kept, Paid };
    struct Order {
        Row header;
        std::vector<SaleLine> lines;
    };

    QWidget *floorPage();
    QWidget *menuPage();
    QWidget *tilePage();
    QWidget *otherPage();
    QWidget *salePanel();
    touch::TileFace faceOf(const QString &code) const;
    void showSale();
    void nextSale();
    void carryOut();
    void takeUpOrders(const QString &table);
    void pay();
    void leaveTable(const touch::TableOrder &order, bool paid);

    std::optional<touch::FullMenu> m_full;
    std::optional<touch::CompactMenu> m_compact;
    touch::Basket m_basket;
    /// The open orders, by the tradeno of their rows in toutp. holdSale would lose set items without a goods
    /// code, and other stations could take the order up without its table.
    std::map<QString, Order> m_orders;
    QEventLoop m_serving; ///< runs while a table is open
    QTabWidget *m_pages;
    RowList *m_lines = nullptr;
    QTableView *m_grid = nullptr;
    QLabel *m_news = nullptr, *m_total = nullptr;
};
