#pragma once
#include "touch/host.h"
#include "trade/goods/weight.h"

/// What all buttons that sell have in common: how a touch changes the sale, how its lines are added, and how
/// it ends.
namespace touch {
/// Kinds of line beyond those of the sales screen.
inline const QString promoted = QStringLiteral("促"), cancelled = QStringLiteral("刪");
/// In gnote15: a quantity promotion has counted this line.
inline const QString used = QStringLiteral("Y");

bool isDiscount(const SaleLine &line);
bool isUsed(const SaleLine &line);
/// Rounded to the sale's price decimals.
Decimal percentOf(const Sale &sale, Decimal price, Decimal percent);

/// A line at this price, which is also its base price. `goods` is its record, or an empty row.
SaleLine makeLine(const Sale &sale, const QString &code, const Row &goods, Decimal quantity, Decimal price);
/// For an item of a set meal, which may be half a portion or a box. The rest of its record stays out, since
/// the meal bears its own tax: a levy would lower it.
void takeFromStock(SaleLine &line, const Row &goods);
/// For lines that bear a name of their own.
void nameLine(SaleLine &line, const QString &name);
/// Base price, and the price charged: with the surcharges of flavours and set items.
void setBasePrice(SaleLine &line, Decimal price);
/// Uses up the number for a main line and those that belong to it.
int takeGroup(Sale &sale);
/// Appends the line and gives its key. It is numbered one above the highest, which may be 6.1.
int addLine(Sale &sale, SaleLine line);
void editLine(Sale &sale, int key, const std::function<void(SaleLine &)> &change);
const SaleLine &lineOf(const Sale &sale, int key);

/// Thrown inside a touch when the goods can't be sold after all.
struct Withdrawal {
    QString text;
};
/// Runs the steps as one change of the sale. After a Withdrawal its text is shown and the lines are as
/// before, while the keys and groups that it took stay used: false. Any other failure undoes all and is
/// thrown on.
bool changeSale(Host &host, const std::function<void()> &steps);

bool usesScale(const Host &host);
inline const QString noWeight = QStringLiteral("S 讀取重量為0,請重試!");
/// Quantity 0 when the scale gave nothing above the tare; nothing when the cashier gave up.
std::optional<Weight> weighGoods(const Host &host, Decimal tare, Setting port = Setting::scale_port,
                                 Setting tries = Setting::scale_retries);

/// How a button ends its touch.
struct Closing {
    enum Count {
        Quantities,
        WithoutAttached,
        Dishes,      ///< without set items, discounts and the service charge
        WholeDishes, ///< each rounded to a whole number; a set item is what begins with "-"
        Points,
        TimeUnits
    } count = Quantities;
    bool foreign = false; ///< also adds up in the sale's currency
    PoleLayout pole = {};
    ScreenFeed screen = {};
    bool opensChange = false;
};
/// The tally for the current line.
Tally tallyOf(const Host &host, const Closing &closing);
/// Tells the host and the customer, and opens the line editor where that is wanted.
void closeTouch(Host &host, const Closing &closing, const Tally &tally);
}
