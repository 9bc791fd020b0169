#pragma once
#include "touch/order.h"

namespace touch {
/// The tiles that sell.
enum class TileClass {
    Standard, ///< thobjps
    Coloured, ///< thobjpst: units, stock warning, pairings
    Menu,     ///< mnobjps: local goods at prices that know no customer
    Full,     ///< thobj: stop list, six price modes, tiers, components, promotions
    Server,   ///< thobjs: the full tile on the server's tables
    Process,  ///< thobjpr: goods made of steps
    Rental,   ///< thobjr
    Currency, ///< thobjtax: a second price in the sale's currency
    Points,   ///< thobjmp
    Time      ///< thobjmt: services sold by time
};

/// Everything in which the classes of tile differ, by the settings of this moment.
struct TileRules {
    // How the goods are found
    bool onServer = false;
    bool findsGoods = true, byBarcode = true, cutsBarcode = false, choosesUnit = false;
    enum Stop { NeverStopped, ByList, ByMark } stop = NeverStopped;
    bool speaksEnglish = false;

    // Price and cost
    enum Price { List, Dealer, GoodsRate, CustomerRate, Agreed, Last } price = List;
    int highestLevel = 5; ///< of dealer prices; higher ones pay the list price
    bool knowsCustomer = true, keepsPriceZero = false, hasDiscountGoods = false;
    enum Tiers { NoTiers, OfGoods, OfTierTable } tiers = NoTiers;
    const char *cost = nullptr; ///< the field of the goods

    // The line
    bool weighs = false, joins = false;
    bool levy = true, commission = false, grouped = false;
    enum Amount { NoAmount, Exact, Rounded } amount = NoAmount; ///< in gamount
    /// Fills the fields that only this class knows.
    std::function<void(SaleLine &, const Row &goods)> complete = {};

    // What comes with it
    bool warnsOfStock = false, warnsOfRepeat = false, asksPeople = false, showsPicture = false,
         lineAction = false;
    bool combinations = false, processes = false;
    enum Components { NoComponents, Following, Fixed } components = NoComponents; ///< as the line is raised

    // Promotions
    bool timed = false, addOns = false, pairings = false;
    bool keepsPreset = false; ///< a price of the customer's or the goods' own gives way only to a lower one
    bool hasMinimum = false;  ///< and never falls below limitprice
    bool bySaleDate = false;

    bool taxByWord = false;
    bool selectsNoneOnFailure = false;
    Closing closing = {};
};

TileRules rulesOf(TileClass tile, const Host &host);
/// The rules for the sales of a host with these tiles: most classes have their own switch for the tax by
/// goods.
SaleRules saleRules(TileClass tile, const Settings &settings);
}
