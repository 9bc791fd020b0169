#pragma once
#include "touch/order.h"

/// When a row of the promotion tables holds, what it does to a price, and what it offers.
namespace touch {
/// Within its dates and its hours, all ends included.
bool isRunning(const Row &promotion, QDate day, QTime time);
Rows running(Rows promotions, QDate day, QTime time);

/// Which of the day fields beyond Monday to Sunday a kind of promotion looks at.
struct DayFields {
    bool notOnHolidays = false; ///< day8
    bool onHolidays = false;    ///< day9
    bool restricts = false;     ///< day10
};
enum class Today { Holds, Rests, NotSold };
/// A row without any of these fields holds on every day.
Today dayRule(const Row &promotion, QDate day, DayFields fields, const std::function<bool()> &isHoliday = {});
inline const QString notSoldToday = QStringLiteral("S 此商品為限時促銷");

/// The row's price, or else its percentage of the base price; nothing when it has neither.
std::optional<Decimal> promotedPrice(const Sale &sale, const Row &promotion, Decimal base);
void promote(Sale &sale, int key, Decimal price);

/// Whether a line is one of the goods that were touched.
using SameGoods = std::function<bool(const SaleLine &)>;
/// The quantity of these goods that no promotion has used yet.
Decimal unusedQuantity(const Sale &sale, const SameGoods &same);
void markUsed(Sale &sale, const SameGoods &same);
/// Nothing while less than the row's threshold is bought.
std::optional<AddOn> addOnFor(const Row &promotion, Decimal bought);
/// The line of goods that a promotion brings in.
SaleLine addOnLine(const Sale &sale, const QString &code, const Row &goods, Decimal quantity, Decimal price);
/// Offers the add-on. When it is taken, the goods' lines are used up, and this gives its line to be added.
std::optional<SaleLine> offerAddOn(Host &host, const Source &source, AddOn &addOn, const SameGoods &same);

/// Lets the user choose among the pairings of the sale's moment that have one of these sets of keys. An empty
/// row when there is none, or none was taken.
Row choosePairing(Host &host, const std::vector<Keys> &keys);
/// Adds the partner at the pairing's price, or at its own with the discount as a line after it, which `name`
/// completes.
void addPairing(Host &host, const Row &pairing, SaleLine partner,
                const std::function<void(SaleLine &)> &name);
/// 搭配促銷單品折讓, with or without its amount.
QString pairingText(const Sale &sale, const Row &pairing, bool withAmount);
}
