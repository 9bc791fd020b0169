/*
 * Lays out a fixed grid of tiles with the pager in its last place and fills it from a list, page
 * by page. read collects rows and faces into a Page without touching a widget, and showPage puts
 * that Page on the buttons. Clicks, turn and repaintFaces work from m_page, the page last shown.
 */
#include "touch/paged_row.h"
#include "base/text.h"
#include "core/attempt.h"
#include "framework/widgets/theme.h"
#include <QGridLayout>

namespace touch {
namespace {
PagedRow::Face faceOf(const PagedRow::List &list, const Row &row) {
    PagedRow::Face face = list.face(row);
    if (!face.row) face.row = row;
    return face;
}
}

PagedRow::PagedRow(const Shop &shop, const QString &stem, RowSize size) : m_shop(shop), m_pager(new QWidget) {
    const int places = size.columns * size.lines;
    // With a single place there would be no button, and read would divide by zero.
    if (places < 2) throw std::invalid_argument("a row needs a place for a button and one for its pager");
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setSpacing(theme::px(4));
    const auto put = [&](QWidget *widget, int place) {
        QSizePolicy policy(QSizePolicy::Expanding, QSizePolicy::Expanding);
        // Hidden buttons keep their space, so a short last page doesn't stretch or shift the
        // others.
        policy.setRetainSizeWhenHidden(true);
        widget->setSizePolicy(policy);
        widget->setMinimumSize(theme::px(92), theme::px(52));
        grid->addWidget(widget, place / size.columns, place % size.columns);
        grid->setColumnStretch(place % size.columns, 1);
        grid->setRowStretch(place / size.columns, 1);
        widget->hide();
    };
    for (int place = 0; place < places - 1; ++place) {
        Tile *button = m_buttons.emplace_back(new Tile);
        button->setObjectName(stem + QString::number(place + 1));
        connect(button, &Tile::clicked, this, [this, place] {
            const Page shown = m_page; // the touch may fill this row anew
            // Both the touch function and its row live in the copy, since showPage may replace
            // m_page while they are still in use.
            attempt(m_shop, [&] { shown.list.touch(shown.faces.at(place).row); });
        });
        put(button, place);
    }

    m_pager->setObjectName("point1");
    auto *pair = new QHBoxLayout(m_pager);
    pair->setContentsMargins(0, 0, 0, 0);
    pair->setSpacing(theme::px(4));
    for (const int step : {-1, 1}) {
        auto *key = new Key(step < 0 ? text("上頁", "PgUp") : text("下頁", "PgDn"));
        key->setObjectName(step < 0 ? "backbtn" : "nextbtn");
        connect(key, &Key::clicked, this, [this, step] { turn(step); });
        pair->addWidget(key);
    }
    put(m_pager, places - 1);
}

PagedRow::Page PagedRow::read(const List &list, int number) const {
    const int size = int(m_buttons.size()), all = list.rows.count();
    // Rounds up: 15 rows on 7 buttons make 3 pages, and page 3 reads from offset 14. An empty list
    // has count 0 but number 1, which keeps the offset at 0.
    Page page{.list = list, .count = (all + size - 1) / size};
    page.number = std::clamp(number, 1, std::max(page.count, 1));
    for (const Row &row : list.rows.read((page.number - 1) * size, size))
        page.faces.push_back(faceOf(list, row));
    return page;
}

void PagedRow::showPage(Page page) {
    m_page = std::move(page);
    for (size_t place = 0; place < m_buttons.size(); ++place) {
        Tile *button = m_buttons[place];
        button->setVisible(place < m_page.faces.size());
        if (place >= m_page.faces.size()) {
            button->setGoods({});
            continue;
        }
        const Face &face = m_page.faces[place];
        // The code is a blank, because a tile without one can't be pressed.
        button->setGoods({.code = " ",
                          .name = face.name,
                          .price = face.price,
                          .picture = face.picture,
                          .note = face.note});
        button->setShowsPicture(!face.picture.isEmpty());
        button->setLook(face.look);
        button->setTicked(face.ticked);
    }
    m_pager->setVisible(m_page.count > 1);
}

void PagedRow::turn(int pages) {
    // Before a first list is shown there is nothing to read, so this does nothing.
    if (m_page.list.rows.read) attempt(m_shop, [&] { showPage(read(m_page.list, m_page.number + pages)); });
}

void PagedRow::repaintFaces() {
    Page page = m_page;
    // Works on a copy, so a failing face leaves the shown page alone. The list gets face.row back,
    // so its face function must accept a row it has put there itself.
    for (Face &face : page.faces) face = faceOf(page.list, face.row);
    showPage(std::move(page));
}
}
