#pragma once
#include "touch/tile_rules.h"
#include <array>

namespace touch {
/// What a host puts on a tile. Without a code the tile is an empty place.
struct TileFace {
    QString code = {}, name = {};
    Decimal price = 0;
    QString picture = {}; ///< as a goods record names it
    Decimal count = 0;    ///< points or time units
};

/// A tile that adds its goods to the host's sale. The coloured one is light blue until setLook() says
/// otherwise.
class SaleTile : public Tile {
public:
    SaleTile(Host &host, TileClass tile);
    void fill(const TileFace &face);

private:
    Host &m_host;
    const TileClass m_class;
};

/// thobje: weighs its goods for Host::showWeighed, and sells nothing.
class WeighingTile : public Tile {
public:
    explicit WeighingTile(Host &host);
    void fill(const TileFace &face);

private:
    void weigh();
    Host &m_host;
};

/// Ten places for goods that were picked out. One without a code is free.
struct BasketPlace {
    QString code = {}, name = {}, picture = {};
    Decimal quantity = 0;
};
using Basket = std::array<BasketPlace, 10>;

/// gsobj: puts its goods into the host's basket. A right click opens the goods master.
class BasketTile : public Tile {
public:
    BasketTile(Host &host, Basket &basket, std::function<void()> added);
    void fill(const TileFace &face);

protected:
    void contextMenuEvent(QContextMenuEvent *) override;

private:
    Host &m_host;
    TileFace m_face;
};

/// One piece that can be lent.
struct Loan {
    QString goods = {}, name = {};
    bool free = true;
    QString customer = {}, customerName = {}, document = {};
    QDate due = {};
    QColor ground = Qt::white; ///< while it is free
    bool brief = false;        ///< shows only code and name
};

/// Asks the host to lend its piece or to take it back, and shows who has it.
class LendingTile : public Tile {
public:
    enum Class {
        Customer,      ///< mgobj
        Member,        ///< gobj
        MemberOnServer ///< gobjs
    };
    LendingTile(Host &host, Class kind);
    void fill(const Loan &loan);
    const Loan &loan() const { return m_loan; }

private:
    void lend(const Source &source);
    void takeBack(const Source &source);

    Host &m_host;
    const Class m_class;
    Loan m_loan;
};

/// udfbtn: runs the installation's script prg/NAME_click.js, where NAME is the button's object name. The
/// script knows the window's controls as ooKey.
class ScriptButton : public Key {
public:
    ScriptButton(Shop &shop, const QString &name, const QString &caption = "Command1");
};
}
