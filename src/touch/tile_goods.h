#pragma once
#include "touch/tile_rules.h"

/// Which goods a tile's code means, and what they cost.
namespace touch {
struct TileGoods {
    Row goods;                         ///< empty when there are none
    std::optional<Decimal> price = {}; ///< cut from the barcode
    QString remark = {};
};

/// The goods with this goods code, or else with this barcode.
Row goodsByCode(const Source &source, const QString &code);
/// Throws a Refusal for goods whose sale is stopped. Nothing when the choice of a unit was cancelled.
std::optional<TileGoods> findGoods(Host &host, const Source &source, const TileRules &rules,
                                   const QString &code);

struct TilePrice {
    Decimal price;
    bool preset = false; ///< it comes from terms of the customer or of the goods
};
TilePrice priceGoods(const Host &host, const Source &source, const TileRules &rules, const TileGoods &found);

/// The price of the first tier that holds the quantity, or of the last tier; nothing without any.
std::optional<Decimal> tierPrice(const Row &tiers, Decimal quantity);
}
