#pragma once
#include "framework/widgets/tile.h"
#include "touch/source.h"

namespace touch {
/// The places of a row of buttons, the pager's among them.
struct RowSize {
    int columns, lines = 1;
};

/// Buttons for the rows of a list, a page at a time. The last place belongs to the pager, which shows only
/// with more than one page. Buttons are named by a stem and their place from 1, the pager's backbtn and
/// nextbtn.
class PagedRow : public QWidget {
public:
    /// What a button shows.
    struct Face {
        QString name, price = {}, note = {};
        QString picture = {}; ///< the path of a file
        Tile::Style look = {};
        bool ticked = false;
        Row row = {}; ///< what its touch is given; the list's own row unless set
    };
    struct List {
        Listing rows;
        std::function<Face(const Row &)> face;
        std::function<void(const Row &)> touch;
    };
    /// A page that has been read but isn't shown yet. So several rows change together, or not at all.
    struct Page {
        List list = {};
        int number = 1, count = 0;
        std::vector<Face> faces = {};
    };

    PagedRow(const Shop &shop, const QString &stem, RowSize size);

    /// Throws what the list throws. A number beyond the pages gives the nearest one.
    Page read(const List &list, int number = 1) const;
    void showPage(Page page);
    void showList(const List &list) { showPage(read(list)); }
    /// Turns so many pages on or back. When that fails it is told, and the page stays.
    void turn(int pages);
    /// Asks the list for the faces of the rows that are shown: for ticks that have changed.
    void repaintFaces();
    const Page &page() const { return m_page; }

private:
    const Shop &m_shop;
    std::vector<Tile *> m_buttons;
    QWidget *m_pager;
    Page m_page;
};
}
