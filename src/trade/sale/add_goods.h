#pragma once
#include "core/shop.h"
#include "trade/goods/weight.h"
#include "trade/sale/sale.h"

/// An entry is a code that is typed, scanned or touched in order to sell goods. Where it comes from decides
/// how it is treated.
struct EntryRules {
    bool allCodes = true;          ///< also parts of a barcode, serial numbers and the maker's code
    bool joinsWithSerials = false; ///< joins lines also in shops that sell by serial numbers
    bool isTile = false;           ///< weighs, keeps the cost and opens the line editor as set for tiles
    std::optional<Decimal> price;  ///< typed by the cashier; such a line stands alone

    /// Typed or scanned into the input line.
    static EntryRules typed() { return {}; }
    static EntryRules tile() {
        return {.allCodes = false, .joinsWithSerials = true, .isTile = true, .price = {}};
    }
    /// One unit of the goods set for quick input.
    static EntryRules quick(Decimal price) { return {.allCodes = false, .price = price}; }
};

/// What adding goods may have to ask the cashier or the scale. Without an answer the goods are not added.
struct EntryQuestions {
    /// Which of the unitsOf() these goods to sell.
    std::function<QString(const QString &goods)> chooseUnit;
    std::function<std::optional<Weight>()> weigh;
};

struct EntryResult {
    enum Outcome {
        Nothing,    ///< an empty entry, or a question was cancelled
        Added,      ///< a new line
        Joined,     ///< the quantity of an existing line was raised
        Combination ///< the window for combination goods has to add the lines
    } outcome = Nothing;
    int line = -1;            ///< the line added or joined
    QStringList problems;     ///< to be shown one after the other
    bool opensChange = false; ///< the line editor opens next

    // For combination goods: what would have become a line.
    SaleLine combination;
};

/// Sells a code: finds the goods, its unit, price and quantity, and adds it to the open sale.
EntryResult addGoods(Shop &shop, Sale &sale, const QString &code, const EntryRules &rules,
                     const EntryQuestions &questions = {});
