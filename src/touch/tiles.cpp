/*
 * Gives the tiles and buttons of the touch screen their faces and ties each click to its work.
 * Filling a tile stores or shows the goods it stands for, and a later click works with what was
 * filled last. Depending on the tile, that click sells, weighs, puts goods into a basket, or lends
 * them and takes them back; script buttons run a script found by their name. Work that may fail is
 * mostly wrapped in attempt.
 */
#include "touch/tiles.h"
#include "base/paths.h"
#include "core/attempt.h"
#include "core/format.h"
#include "framework/scripts/script.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_script.h"
#include "store/rows.h"
#include "touch/tile_goods.h"
#include "touch/tile_sale.h"
#include <algorithm>

namespace touch {
namespace {
// An empty name stays empty; resolving it would yield a path for a tile that has no picture.
QString pictureOf(const Host &host, const TileFace &face) {
    return face.picture.isEmpty() ? QString() : realPath(host.shop.folder, face.picture);
}

Tile::Goods pictured(const Host &host, const TileFace &face) {
    return {face.code.trimmed(), face.name,
            host.options.showsPrices ? priceText(host.shop.settings, face.price) : QString(),
            pictureOf(host, face)};
}
}

SaleTile::SaleTile(Host &host, TileClass tile) : m_host(host), m_class(tile) {
    if (tile == TileClass::Coloured) setLook({.ground = QColor(184, 225, 245)});
    // The code is read at the click, so a tile that has been filled again sells its new goods.
    connect(this, &Tile::clicked, this, [this] { sellTile(m_host, m_class, code()); });
}

void SaleTile::fill(const TileFace &face) {
    const Settings &settings = m_host.shop.settings;
    if (m_class != TileClass::Points && m_class != TileClass::Time) {
        setShowsPicture(m_host.options.showsPictures && m_class != TileClass::Coloured &&
                        m_class != TileClass::Menu);
        return setGoods(pictured(m_host, face));
    }
    // Counts on tiles for services are shown as whole numbers; only points follow the setting for
    // decimals.
    const int decimals = m_class == TileClass::Points ? settings.number(Setting::sys_qty_decimals) : 0;
    const int points = settings.number(Setting::ui_font_size_point_tile);
    // A size of zero or below counts as not set and gives 12.
    setLook({.points = points > 0 ? points : 12});
    setGoods({.code = face.code.trimmed(),
              .name = face.name,
              .price = face.price.isZero() ? QString() : priceText(settings, face.price),
              .note = face.count.isZero() ? QString() : face.count.text(decimals)});
}

WeighingTile::WeighingTile(Host &host) : m_host(host) {
    connect(this, &Tile::clicked, this, [this] { attempt(m_host.shop, [this] { weigh(); }); });
}

void WeighingTile::fill(const TileFace &face) {
    setShowsPicture(m_host.options.showsPictures);
    setGoods(pictured(m_host, face));
}

// Shows goods with their weight without touching the sale. Unknown goods send an empty row to the
// display, while giving up at the scale leaves it as it was.
void WeighingTile::weigh() {
    const Row goods = goodsByCode(m_host.local(), code());
    if (!goods) return m_host.showWeighed({});
    // Stands when the scale is switched off for these tiles: the goods are then shown with a
    // weight of 1.
    std::optional<Weight> weight = Weight{1};
    if (m_host.is(Setting::scale_on_weigh_tile))
        weight = weighGoods(m_host, 0, Setting::scale_port_weigh_tile, Setting::scale_retries_weigh_tile);
    if (!weight) return;
    if (weight->quantity.isZero()) m_host.shop.messages.msgbox(noWeight);
    m_host.showWeighed(joined({{"weight", weight->quantity}}, goods));
}

BasketTile::BasketTile(Host &host, Basket &basket, std::function<void()> added) : m_host(host) {
    setShowsPicture(true);
    // The basket is held by reference and must outlive the tile, whereas the callback is copied.
    connect(this, &Tile::clicked, this, [this, &basket, added] {
        // Moves the taken places to the front in their old order: A, blank, B becomes A, B, blank,
        // and the new goods go third. The number of places never changes, so a basket without a
        // blank one is full.
        const auto free = std::stable_partition(
            basket.begin(), basket.end(), [](const BasketPlace &place) { return !place.code.isEmpty(); });
        if (free == basket.end()) return void(m_host.shop.messages.msgbox("S 選購暫存已滿"));
        // Clears whatever the places without a code still held, such as a picture or a quantity.
        std::fill(free, basket.end(), BasketPlace());
        *free = {m_face.code, m_face.name, m_face.picture, 1};
        added();
    });
}

void BasketTile::fill(const TileFace &face) {
    m_face = face;
    const QString price = face.price.text(m_host.shop.settings.number(Setting::sys_price_decimals));
    setGoods({face.code, face.name, face.price.isZero() ? QString() : '$' + price, pictureOf(m_host, face),
              face.code});
}

// With rights_check at '0' the goods window opens for everyone; otherwise the session needs the
// right to the goods.
void BasketTile::contextMenuEvent(QContextMenuEvent *) {
    const Shop &shop = m_host.shop;
    if (shop.settings.is(Setting::rights_check, '0') || shop.session.may(Guarded::Goods))
        m_host.desk.open("goods");
    else
        shop.messages.msgbox("S 使用權限不足,不可使用此功能");
}

LendingTile::LendingTile(Host &host, Class kind) : m_host(host), m_class(kind) {
    connect(this, &Tile::clicked, this, [this] {
        const Source source(m_host.shop, m_host.options.set, m_class == MemberOnServer);
        attempt(m_host.shop, [&] { m_loan.free ? lend(source) : takeBack(source); });
        // Runs after success and failure alike, so the face shows whatever state m_loan was left
        // in.
        fill(m_loan);
    });
}

void LendingTile::fill(const Loan &loan) {
    m_loan = loan;
    QStringList rows{"貨號:" + loan.goods, "貨名:" + loan.name};
    if (!loan.free && !loan.brief)
        rows << "會員:" + loan.customer.trimmed() + '/' + loan.customerName.trimmed()
             << (m_class == Customer ? "預計歸還:" : "有效止日:") + dateText(m_host.shop.settings, loan.due);
    // Only free goods that are not brief show their own ground; all others take the colour of the
    // desk.
    setLook({.ground = loan.free && !loan.brief ? loan.ground : theme::colour("desk")});
    setGoods({loan.goods.trimmed(), rows.join('\n')});
}

void LendingTile::lend(const Source &source) {
    if (!m_host.lend(m_loan.goods, m_loan.customer)) return;
    m_loan.free = false; // it is out, whatever the server says next
    // The details are gathered in a copy and stored at the end. If a lookup throws, the tile keeps
    // its old details but is already marked as out.
    Loan lent = m_loan;
    // Emptied first, so that no earlier date remains when the goods are not found.
    lent.due = {};
    if (const Row goods = source.find("goods", {{"goodno", lent.goods}})) {
        lent.name = goods["goodname"].text();
        lent.customer = goods["ctmno"].text();
        lent.document = goods["btradeno"].text();
        lent.due = serverDate(goods["bedate"]);
    }
    const Row customer = source.findOrBlank(source.onServer() ? "meb" : "ctm", {{"ctmno", lent.customer}});
    lent.customerName = customer["ctmname"].text();
    m_loan = lent;
}

void LendingTile::takeBack(const Source &source) {
    if (!m_host.takeBack(m_loan.goods, m_loan.customer, m_loan.document)) return;
    // Builds the loan afresh from the fields that belong to the goods; customer, document and due
    // date are dropped with the old one.
    m_loan = {.goods = m_loan.goods, .name = m_loan.name, .ground = m_loan.ground, .brief = m_loan.brief};
    if (m_class != Customer)
        m_loan.name = source.findOrBlank("goods", {{"goodno", m_loan.goods}})["goodname"].text();
}

ScriptButton::ScriptButton(Shop &shop, const QString &name, const QString &caption) : Key(caption) {
    setObjectName(name);
    connect(this, &Key::clicked, this, [this, &shop] {
        // The object name decides the script: a button named "help" runs "help_click". The same
        // failure text serves a script that is not found and one that fails while running.
        const QString script = objectName().trimmed() + "_click";
        const QString failure = "W程式檔" + script + "未建立,請先建立!";
        const QString file = findScript(shop, script);
        if (file.isEmpty()) return void(shop.messages.msgbox(failure));
        attempt(
            shop, [&] { runScriptOn(shop, *window(), file); }, failure);
    });
}
}
