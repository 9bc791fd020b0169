/*
 * Fills the rows of touch buttons and turns touches into orders or choices. In the full set a menu
 * leads to its kinds and a kind to its goods; in the compact set a menu leads straight to its
 * items, beside a row of tastes for the current line. Rows are given a listing, a function that
 * makes the face of a button, and a handler for its touch. The option rows and the taste panel
 * keep choices of their own, repaint their ticks and then announce the change.
 */
#include "touch/menus.h"
#include "core/attempt.h"
#include "framework/widgets/theme.h"
#include "touch/compact_order.h"
#include "touch/full_order.h"
#include "touch/looks.h"
#include <QVBoxLayout>

namespace touch {
using Face = PagedRow::Face;

FullMenu::FullMenu(Host &host, RowSize menuRow, RowSize kindRow, RowSize goodsRow)
    : menus(new PagedRow(host.shop, "mbtn", menuRow))
    , kinds(new PagedRow(host.shop, "kbtn", kindRow))
    , goods(new PagedRow(host.shop, "gbtn", goodsRow))
    , m_host(host) {}

Tile::Style FullMenu::look(const QColor &usualGround, const Value &ink, const Value &ground,
                           const Value &font) const {
    // Without storedLooks the three values are dropped here, so callers may pass a row's colours
    // and font unconditionally and the button still gets the usual ground.
    return lookOf(m_host.options, usualGround,
                  m_host.options.storedLooks ? StoredLook{ink, ground, font} : StoredLook());
}

void FullMenu::start() {
    const auto face = [this](const Row &menu) {
        return Face{
            .name = menu["tsmname"].text(),
            .look = look(m_host.options.menuGround, menu["tsmcolor"], menu["tsmbcolor"], menu["tsmfont"])};
    };
    attempt(m_host.shop, [&] {
        menus->showList({m_host.source().listing("tsmenu", {}, "tsmno"), face,
                         [this](const Row &menu) { chooseMenu(menu); }});
    });
}

// Shows the kinds of the touched menu and, without a second touch, the goods of its first kind. A
// menu without kinds gets an empty goods page, so no goods of the former menu stay on the buttons.
void FullMenu::chooseMenu(const Row &menu) {
    const Listing rows = m_host.source().listing("tsmmk", {{"tsmno", menu["tsmno"]}}, "line_no,pkno");
    const auto face = [this](const Row &kind) {
        return Face{
            .name = kind["mkdname"].text(),
            .look = look(m_host.options.kindGround, kind["tskcolor"], kind["tskbcolor"], kind["tskfont"])};
    };
    // Both pages are read before either is shown; if a read throws, the two rows still belong to
    // the same menu.
    const auto ofMenu =
        kinds->read({rows, face, [this](const Row &kind) { goods->showList(goodsOf(kind)); }});
    const auto ofKind =
        ofMenu.faces.empty() ? PagedRow::Page() : goods->read(goodsOf(ofMenu.faces.front().row));
    kinds->showPage(ofMenu);
    goods->showPage(ofKind);
}

PagedRow::List FullMenu::goodsOf(const Row &kind) {
    const Listing rows =
        m_host.source().listing("tsmmg", {{"tsmno", kind["tsmno"]}, {"kpkno", kind["pkno"]}}, "line_no,pkno");
    const auto face = [this, kind](Row listed) {
        // The price of the goods record wins over the one in the listing. If it is zero or the
        // record is not found, the listing's price stays: 90 in the record and 85 listed shows 90,
        // while 0 and 85 shows 85.
        const Value price = m_host.source().findOrBlank("goods", {{"goodno", listed["goodno"]}})["listprice"];
        if (!price.number().isZero()) listed.set("listprice", price);
        // Ink and font fall back on the kind's, but the ground does not: without tsgbcolor the
        // button takes goodsGround.
        const Value ink = listed["tsgcolor"].on() ? listed["tsgcolor"] : kind["tskcolor"];
        const Value font = listed["tsgfont"].isBlank() ? kind["tskfont"] : listed["tsgfont"];
        // The face carries the changed row, so that the order gets the price that the button
        // shows.
        return Face{.name = listed["goodname2"].text(),
                    .price = priceCaption(m_host.shop.settings, listed["listprice"].number()),
                    .look = look(m_host.options.goodsGround, ink, listed["tsgbcolor"], font),
                    .row = listed};
    };
    const auto order = [this](const Row &listed) {
        orderMenuGoods(m_host,
                       {listed["tsmno"].text(), int(listed["kpkno"].integer()), int(listed["pkno"].integer()),
                        listed["goodno"].text(), listed["goodname2"].text(), listed["listprice"].number()});
    };
    return {rows, face, order};
}

CompactMenu::CompactMenu(Host &host, RowSize kindRow, RowSize goodsRow, RowSize tasteRow)
    : kinds(new PagedRow(host.shop, "kbtn", kindRow))
    , goods(new PagedRow(host.shop, "gbtn", goodsRow))
    , tastes(new PagedRow(host.shop, "mbtn", tasteRow))
    , m_host(host) {
    // Ticks depend on the current line's omemo, so they are redrawn when the sale changes or
    // another line is selected. With m_listener as context the connections end when it is
    // destroyed, so a sale that lives longer does not call into a dead menu.
    QObject::connect(&host.sale, &Sale::changed, &m_listener, [this] { tastes->repaintFaces(); });
    QObject::connect(&host.sale, &Sale::selected, &m_listener, [this] { tastes->repaintFaces(); });
}

bool CompactMenu::sortsByIndex() const {
    // Local rows are put in index order regardless; server rows only when the option asks for it.
    return !m_host.options.onServer || m_host.options.serverSortsByIndex;
}

Face CompactMenu::face(const Row &row, const char *name, const std::string &prefix,
                       const QColor &usualGround) const {
    const Settings &settings = m_host.shop.settings;
    // A part of the stored look is used only if neither the general setting nor its own is '0'.
    // Ink and font share one setting, the ground has another.
    const auto takes = [&](Setting part) {
        return !settings.is(Setting::ui_touch_styles, '0') && !settings.is(part, '0');
    };
    StoredLook stored;
    if (takes(Setting::ui_touch_text_style))
        stored = {.ink = row[prefix + "color"], .font = row[prefix + "font"]};
    if (takes(Setting::ui_touch_back_color)) stored.ground = row[prefix + "bcolor"];
    const QString picture = isMarked(row) ? pictureOf(row) : QString();
    Face face{.name = row[name].text(),
              .note = isMarked(row) && picture.isEmpty() ? "★" : "",
              .picture = picture,
              .look = lookOf(m_host.options, usualGround, stored)};
    if (m_host.is(Setting::ui_english)) face.look.font = "Arial";
    return face;
}

void CompactMenu::start() {
    const Listing menus =
        m_host.source().listing("tsmenu", {{"showmk", 1}}, sortsByIndex() ? "tindex,tsmno" : "tsmno");
    const auto menuFace = [this](const Row &menu) {
        return face(menu, "tsmname", "tsm", m_host.options.kindGround);
    };
    const auto tasteFace = [this](const Row &taste) {
        const Sale &sale = m_host.sale;
        // A current() below 0 means that no line is selected; empty keys then stand in for its
        // omemo.
        const Choices choices(Choices::Taste,
                              sale.current() < 0 ? QString() : sale.line(sale.current())["omemo"].text());
        Face shown = face(taste, "taname", "tst", m_host.options.menuGround);
        shown.price = surchargeCaption(m_host.shop.settings, taste["taprice"].number());
        shown.ticked = choices.has(choices.keyOf(taste));
        return shown;
    };
    attempt(m_host.shop, [&] {
        kinds->showList({menus, menuFace, [this](const Row &menu) { chooseMenu(menu); }});
        tastes->showList({m_host.source().listing("taste", {}, "tasteno"), tasteFace,
                          [this](const Row &taste) { toggleTaste(m_host, taste); }});
    });
}

void CompactMenu::chooseMenu(const Row &menu) {
    const Listing items = m_host.source().listing("tsmenui", {{"tsmno", menu["tsmno"]}},
                                                  sortsByIndex() ? "tiindex,goodname,pkno" : "goodname,pkno");
    const auto itemFace = [this](const Row &item) {
        Face shown = face(item, "goodname", "tsg", m_host.options.goodsGround);
        shown.price = priceCaption(m_host.shop.settings, item["saleprice"].number());
        return shown;
    };
    const auto order = [this](const Row &item) {
        orderMenuItem(m_host, {item["tsmno"].text(), int(item["pkno"].integer()), item["goodname"].text(),
                               isMarked(item)});
    };
    goods->showList({items, itemFace, order});
}

OptionRows::OptionRows(Host &host, const MenuGoods &goods, Choices::Form form, RowSize itemRow,
                       bool flavoursOfKind)
    : m_host(host)
    , m_list(host, goods, form, flavoursOfKind) {
    const bool sizes = form == Choices::Size;
    const QString stem = sizes ? "gbtns" : form == Choices::Flavour ? "gbtno" : "gbtnp";
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(theme::px(10));
    m_items = new PagedRow(host.shop, sizes ? stem : stem + 'i', itemRow);
    column->addWidget(m_items, itemRow.lines);
    // Runs before m_groups exists, so showGroup must not touch that row; the handler of the group
    // buttons repaints it instead. Without groups no items are listed.
    if (!m_list.groups().empty()) showGroup(0);
    if (sizes) return;

    m_groups = new PagedRow(host.shop, stem, {itemRow.columns});
    column->insertWidget(0, m_groups, 1);
    Rows places;
    // PagedRow works on rows, so a group is stood for by a row with its index, by which the face
    // and the handler find it in m_list.
    for (size_t at = 0; at < m_list.groups().size(); ++at) places.push_back({{"at", int(at)}});
    const auto face = [this](const Row &place) {
        const size_t at = size_t(place["at"].integer());
        const QColor ground = at == m_shown ? theme::colour("jadelt") : m_host.options.kindGround;
        return Face{.name = m_list.groups()[at].name, .look = lookOf(m_host.options, ground)};
    };
    m_groups->showList({listingOf(places), face, [this](const Row &place) {
                            showGroup(size_t(place["at"].integer()));
                            m_groups->repaintFaces();
                        }});
}

void OptionRows::showGroup(size_t at) {
    m_shown = at;
    const OptionList::Group &group = m_list.groups()[at];
    // The handler holds a reference into m_list, so its groups must not be moved or replaced while
    // these buttons are in use.
    m_items->showList({listingOf(group.items), [this](const Row &item) { return faceOf(item); },
                       [this, &group](const Row &item) {
                           m_list.toggle(group, item);
                           m_items->repaintFaces();
                           changed();
                       }});
}

Face OptionRows::faceOf(const Row &item) const {
    const Settings &settings = m_host.shop.settings;
    const Choices &choices = m_list.choices();
    const QString key = choices.keyOf(item);
    const bool isSize = m_list.form() == Choices::Size;
    // Only set items are counted: with no quantity decimals, a key chosen twice gets the note X2.
    // Other forms keep 0 and so no note.
    const Decimal pieces = m_list.form() == Choices::SetItem ? choices.quantity(key) : 0;
    StoredLook stored;
    // Sizes do not take the colours of their row, whatever the setting.
    if (!isSize && m_host.is(Setting::ui_touch_own_colors))
        stored = {item["gfontcolor"], item["bbackcolor"], item["gfontname"]};
    return {.name = m_list.nameOf(item),
            .price = (isSize ? priceCaption : surchargeCaption)(settings, m_list.priceOf(item)),
            .note =
                pieces.isZero() ? QString() : 'X' + pieces.text(settings.number(Setting::sys_qty_decimals)),
            .look = lookOf(m_host.options, m_host.options.optionGround, stored),
            .ticked = choices.has(key)};
}

// Starts with the keys in chosenKeys ticked and toggles them in m_choices alone; the caller takes
// the result from chosen().
TastePanel::TastePanel(Host &host, const Rows &tastes, const QString &chosenKeys)
    : PagedRow(host.shop, "gflavbtn", {6, 6})
    , m_host(host)
    , m_choices(Choices::Taste, chosenKeys) {
    const auto face = [this](const Row &taste) {
        return Face{.name = taste["taname"].text(),
                    .price = surchargeCaption(m_host.shop.settings, taste["taprice"].number()),
                    .look = {.font = m_host.is(Setting::ui_english) ? "Arial" : ""},
                    .ticked = m_choices.has(m_choices.keyOf(taste))};
    };
    showList({listingOf(tastes), face, [this](const Row &taste) {
                  m_choices.toggle(m_choices.keyOf(taste));
                  repaintFaces();
                  changed();
              }});
}

Chosen TastePanel::chosen() const {
    // Looks the keys up in the local taste table, not in the rows that the panel was given.
    return tastesAmong(m_choices, m_host.local().rows("taste", {}, "tasteno"));
}
}
