#include "pos/catalogue.h"
#include "base/big5.h"
#include "base/text.h"
#include "core/format.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/key.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/tile.h"
#include "trade/sale/price.h"
#include <QButtonGroup>
#include <QGridLayout>

using namespace theme;

namespace {
constexpr int columns = 6, mostTiles = 24;

/// Compares two categories in the order of the store's own lists.
bool comesBefore(const Row &a, const Row &b) {
    const auto compare = [&](const char *field) { return big5::compare(a[field].text(), b[field].text()); };
    return compare("tindex") ? compare("tindex") < 0 : compare("thno") < 0;
}
}

QString CataloguePages::turn(Turn turn) {
    const Rows all = m_shop.store.read("SELECT * FROM posgset ORDER BY tindex, thno");
    const int count = int(all.size()), last = std::max(0, (count - 1) / perPage * perPage);
    // Where the page that is shown begins now: categories may have come or gone meanwhile.
    int now = 0;
    if (!m_page.empty()) {
        while (now < count && comesBefore(all[now], m_page.front())) ++now;
        now = now / perPage * perPage;
    }
    int start = turn == Last ? last : 0;
    QString problem;
    if (turn == Next) {
        start = m_page.empty() ? 0 : now + perPage;
        if (start >= count) return text("S 已為最後一頁", "SThis is the last page");
    } else if (turn == Previous) {
        start = now - perPage;
        if (start < 0) problem = text("S 已為最前頁", "SThis is the first page");
    }
    start = std::max(0, start);
    m_page.assign(all.begin() + std::min(start, count), all.begin() + std::min(start + perPage, count));
    return problem;
}

CataloguePanel::CataloguePanel(Shop &shop, int tiles, bool hasTabs, QWidget *parent)
    : QWidget(parent)
    , m_shop(shop)
    , m_pages(shop)
    , m_tabs(new QButtonGroup(this))
    , m_grid(new QGridLayout) {
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(8));
    auto *tabs = new QHBoxLayout;
    tabs->setSpacing(px(4));
    for (int i = 0; i < CataloguePages::perPage; ++i) {
        auto *tab = new Key({}, {}, Key::Tab);
        tab->setObjectName(QString("M%1").arg(i + 1));
        tab->setCheckable(true);
        tab->setFixedHeight(px(46));
        if (!hasTabs) tab->hide();
        m_tabs->addButton(tab, i);
        tabs->addWidget(tab, 3);
    }
    connect(m_tabs, &QButtonGroup::idClicked, this, &CataloguePanel::showCategory);
    const struct {
        const char *name, *sign, *key;
        CataloguePages::Turn turn;
    } turns[] = {{"Shape2", "«", "Alt+D", CataloguePages::First},
                 {"Shape3", "‹", "Alt+G", CataloguePages::Previous},
                 {"Shape4", "›", "Alt+J", CataloguePages::Next},
                 {"Shape5", "»", "Alt+M", CataloguePages::Last}};
    for (const auto &each : turns) {
        auto *key = new Key(each.sign, {}, Key::Tab);
        key->setObjectName(each.name);
        key->setToolTip(each.key);
        key->setFixedHeight(px(46));
        setHotKey(key, QKeySequence(each.key));
        connect(key, &Key::clicked, this, [this, turn = each.turn] { this->turn(turn); });
        tabs->addWidget(key, 1);
    }
    column->addLayout(tabs);
    m_grid->setSpacing(px(6));
    column->addLayout(m_grid, 1);
    for (int i = 0; i < mostTiles; ++i) {
        auto *tile = new Tile;
        tile->setObjectName(QString("Thobj%1").arg(i + 1));
        connect(tile, &Key::clicked, this, [this, tile] { emit chosen(tile->code()); });
        m_grid->addWidget(tile, i / columns, i % columns);
        m_tiles.push_back(tile);
    }
    setTiles(tiles);
    turn(CataloguePages::First);
}

void CataloguePanel::setTiles(int count) {
    m_shown = count;
    for (int i = 0; i < mostTiles; ++i) m_tiles[i]->setVisible(i < count);
}

void CataloguePanel::turn(CataloguePages::Turn turn) {
    if (const QString problem = m_pages.turn(turn); !problem.isEmpty()) {
        m_shop.messages.msgbox(problem);
        if (turn == CataloguePages::Next) return; // the chosen category stays
    }
    for (int i = 0; i < CataloguePages::perPage; ++i) {
        const bool filled = i < int(m_pages.page().size());
        m_tabs->button(i)->setText(filled ? m_pages.page()[i]["thname"].text() : QString());
        m_tabs->button(i)->setEnabled(filled);
    }
    if (!m_pages.page().empty()) m_tabs->button(0)->setChecked(true);
    showCategory(0);
}

void CataloguePanel::readAgain() {
    m_shop.store.readTogether([this] { showCategory(m_tabs->checkedId()); });
}

void CataloguePanel::showCategory(int tab) {
    if (tab < 0 || tab >= int(m_pages.page().size())) return;
    const Row category = m_shop.store.find("posgset", "thno", m_pages.page()[tab]["thno"]);
    if (!category) return; // deleted meanwhile
    const bool prices = m_shop.settings.on(Setting::pos_tile_show_price);
    const QString walkIn = m_shop.settings.raw(Setting::ctm_walkin_code).trimmed();
    const PriceTerms terms(m_shop.store.find("ctm", "ctmno", walkIn));
    for (int i = 0; i < mostTiles; ++i) {
        const QString code = category["goodno" + std::to_string(i + 1)].text();
        const Row goods = code.isEmpty() ? Row() : m_shop.store.find("goods", "goodno", code);
        m_tiles[i]->setGoods(
            {code, goods ? goods["goodname"].text() : QString(),
             goods && prices ? priceText(m_shop.settings, priceOf(m_shop, goods, terms)) : QString()});
    }
}
