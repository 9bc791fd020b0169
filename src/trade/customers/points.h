#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"

// The points that a sale earns and uses.

/// So many points pay so many dollars. Neither is ever 0.
struct PointRate {
    Decimal points, dollars;

    static PointRate from(const Settings &settings);
    /// The dollars that these points pay. Only whole multiples of the rate's points count.
    Decimal worth(Decimal redeemed) const;
    /// The whole points that pay as much of an amount as they can without exceeding it.
    Decimal pointsWithin(Decimal amount) const;
    /// The whole points that a discount of this amount costs.
    Decimal pointsFor(Decimal amount, int quantityDecimals) const;
};

/// The customer's balance. The walk-in customer's record gathers the points of all strangers, and none of
/// them owns these.
Decimal ownPoints(const Shop &shop, const QString &customer);
/// The whole points that a customer can spend; none when the balance is below 0, and none for a walk-in.
Decimal usablePoints(const Shop &shop, const QString &customer);

/// What the customer's points could take off a sale, in place of an earlier such discount.
struct PointOffer {
    Decimal balance;
    Decimal byGoods; ///< minus what the goods of the sale cost in points
    Decimal amount;
};
/// Refuses an empty sale and a customer without points.
PointOffer offerPoints(Shop &shop, const Sale &sale);

/// Sets the points that a paid sale earns and uses in the header that is about to be stored.
void countPoints(Shop &shop, const Sale &sale, Row &header);

/// Gives a stored sale, of which the payment is corrected, the points that it then earns and uses. Points
/// that were typed stay. The balance follows at the next recompute.
void followTenders(const Settings &settings, const Row &loaded, Row &changed);

/// Tests the points that this header uses against the customer's balance. When there are too few, the
/// settings choose whether it throws a Refusal, gives a warning to show, or gives an empty text.
QString testPoints(Shop &shop, const Row &header);

/// Numbers, books and stores a row of adpoint. Only inside write().
void adjustPoints(Shop &shop, QDate day, Row adjustment);

/// The installation's own formula. It is given the numbered sale and its lines, sets `addpoint` and gives the
/// adjustments that come with it, rows of adpoint. Throws std::runtime_error.
using PointsScript = std::function<Rows(Row &header, const Rows &lines)>;

/// Where the settings ask for it: runs the script, then stores and books its adjustments. When it is missing
/// or fails, the sale earns nothing and a warning is given. Only inside write().
QString earnByScript(Shop &shop, Row &header, const Rows &lines, const PointsScript &script);
