#pragma once
#include "core/shop.h"
#include <QWidget>

class QButtonGroup;
class Tile;

/// The catalogue of the sales screen: categories in the order of their index, three on a page.
class CataloguePages {
public:
    static constexpr int perPage = 3;
    enum Turn { First, Previous, Next, Last };

    explicit CataloguePages(Shop &shop) : m_shop(shop) {}
    /// Reads the catalogue afresh and turns to a page. Gives what the user is told at either end.
    QString turn(Turn turn);
    const Rows &page() const { return m_page; }

private:
    Shop &m_shop;
    Rows m_page;
};

/// Tabs, page keys and tiles of goods.
class CataloguePanel : public QWidget {
    Q_OBJECT
public:
    /// Without tabs the page keys still turn the tiles.
    CataloguePanel(Shop &shop, int tiles, bool tabs, QWidget *parent = nullptr);
    int tiles() const { return m_shown; }
    void setTiles(int count);
    void turn(CataloguePages::Turn turn);
    void readAgain(); ///< the tiles that are shown: names and prices may have changed

signals:
    void chosen(const QString &goodsCode);

private:
    void showCategory(int tab);

    Shop &m_shop;
    CataloguePages m_pages;
    QButtonGroup *m_tabs;
    class QGridLayout *m_grid;
    std::vector<Tile *> m_tiles;
    int m_shown = 0;
};
