#pragma once
#include "framework/widgets/desk.h"
#include "framework/widgets/tile.h"
#include "touch/displays.h"
#include "touch/source.h"

namespace touch {
/// What a host decides once.
struct Options {
    ButtonSet set = ButtonSet::Full;
    bool onServer = false; ///< rows come from the twins on Devices::server
    bool mobile = false;   ///< a waiter's station: goods never open the line editor by themselves

    bool serverSortsByIndex = false; ///< compact set: the server's menus and items in the local order
    bool memberPrices = true;        ///< compact set, on the server
    bool assembles = false;          ///< the full sale tile adds the components of assembled goods

    bool showsPictures = false, showsPrices = true; ///< on tiles
    bool neverWeighs = false;                       ///< the standard tile
    int foreignPriceDecimals = 2, foreignAmountDecimals = 2;

    bool storedLooks = false; ///< full set: menus, kinds and goods take the colours and fonts of their rows
    /// The colours of buttons that have none of their own; left empty, the program's look.
    QColor menuGround = {}, kindGround = {}, goodsGround = {}, optionGround = {};
    QString font = {}; ///< "name,size,"
    QColor mergedGround = QColor(255, 160, 64);

    QString station = {}; ///< its name in a table's lock; empty: as the settings say
};

/// A goods on a button of the full set.
struct MenuGoods {
    QString menu;
    int kind = 0, number = 0;
    QString code = {}, name = {};
    Decimal price = 0; ///< 0: that of the goods record
};

/// What was chosen from one list: the keys as a line stores them, the names joined by commas, and the price.
struct Chosen {
    QString keys = {}, names = {};
    Decimal price = 0;
};
struct SizeAndFlavours {
    Chosen size = {}, flavours = {};
};

/// What a quantity promotion offers. The host may change the goods.
struct AddOn {
    QString boughtName;
    Decimal bought, threshold, offered; ///< `offered` for each `threshold`
    Decimal most;
    Decimal promotionPrice, percent;
    QString code = {}, name = {};
    Decimal listPrice = 0, cost = 0;
    int kind = 0;
    Decimal quantity = 1; ///< the answer
};

/// The steps of process goods: rows of prbitem with mkname. The host sets chomk 1 on those that are chosen.
struct Process {
    Rows steps;
    Decimal quantity = 0, price = 0;
    QString pklist2 = {}, pklist3 = {};
};

/// The figures that a host shows beside the sale's own totals and current line.
struct Tally {
    QString name;     ///< of the goods touched
    Decimal quantity; ///< of these goods
    Decimal count;    ///< pieces, points or time units of the sale, as the button counts
    Decimal discounts;
    Decimal foreignAmount = 0;
    QString note = {}; ///< hours, "(1.50)", or the amount in the sale's currency, "USD$ 12,345.50"
};

/// A table that is opened for ordering.
struct TableOrder {
    QString table, time, area, staff;
    bool addMode = false;
};

struct Staff {
    QString code, shift;
};

/// The window that places the buttons. It has the open sale, which it saves or holds itself, and answers
/// their calls. It overrides the calls of the buttons that it places; the others cancel.
class Host {
public:
    Host(const Desk &desk, Options options);
    virtual ~Host() = default;

    Desk desk;
    Shop &shop;
    Options options;
    Sale sale;
    Displays displays;

    /// The next sale. Tiles have rules of their own: see saleRules().
    void beginSale(const SaleRules &rules);
    bool is(Setting setting) const { return shop.settings.on(setting); }
    Source source() const { return {shop, options.set, options.onServer}; }
    Source local() const { return {shop, options.set, false}; }

    // After a touch
    virtual void showTally(const Tally &) {}
    virtual void changeCurrentLine() {}
    /// Called for goods that are marked for it (pgmark), with their line as the current one.
    virtual void actOnCurrentLine() {}

    // Sizes, flavours and set items. OptionRows has the buttons for the first two calls.
    virtual std::optional<SizeAndFlavours> chooseSizeAndFlavours(const MenuGoods &, bool /*flavoursOfKind*/) {
        return {};
    }
    virtual std::optional<Chosen> chooseSetItems(const MenuGoods &) { return {}; }
    virtual int askSetItemQuantity(int /*present*/) { return 1; }
    /// Asks for the flavours of a row of tsmenui. A TastePanel can do it.
    virtual std::optional<Chosen> chooseFlavours(const Row & /*item*/) { return {}; }

    // Promotions
    virtual bool chooseAddOn(AddOn &) { return false; }
    /// Rows of promotion5: sets chkmark 1 on those that are taken, and may change selqty.
    virtual void chooseCompanions(const QString & /*boughtName*/, Rows &) {}
    /// Rows of promo; gives the promono of one of them, or none.
    virtual QString choosePairing(const Rows &) { return {}; }

    // Tiles
    /// The code of the unit to sell; empty when cancelled. The program's own window unless overridden.
    virtual QString chooseUnit(const QString &goods);
    /// Adds the lines of combination goods. The program's own window unless overridden.
    virtual void enterCombination(const SaleLine &line);
    virtual bool chooseProcess(Process &, bool /*secondForm*/) { return false; }
    virtual int askPeople() { return 0; }
    /// Is given the path of the picture's file.
    virtual void showGoodsPicture(const QString &) {}
    /// 應稅, or another word for a sale in a foreign currency that bears no tax.
    virtual QString taxWord() const { return {}; }
    /// A goods record with its `weight`; an empty row when the code is unknown.
    virtual void showWeighed(const Row &) {}
    /// True when the loan is recorded in the goods record: ctmno, btradeno, bedate.
    virtual bool lend(const QString & /*goods*/, const QString & /*customer*/) { return false; }
    virtual bool takeBack(const QString & /*goods*/, const QString & /*customer*/,
                          const QString & /*document*/) {
        return false;
    }

    // Floor map
    virtual std::optional<Staff> checkStaff(bool /*secondForm*/) { return {}; }
    /// Takes the table's order and returns when that is over. It keeps the order as a held sale with the
    /// table's number in deskno, and writes state, time, guests and amount into tstable.
    virtual void serveTable(const TableOrder &) {}
    /// The tables that this row of tstable becomes, itself among them: rows of tableno, tbtop, tbleft,
    /// tbwidth, tbheight and tbpamt.
    virtual std::optional<Rows> splitTable(const Row &) { return {}; }
    /// The row of a table that was touched while the layout is edited.
    virtual void showDesign(const Row &) {}
};
}
