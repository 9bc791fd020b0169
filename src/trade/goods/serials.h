#pragma once
#include "core/shop.h"

// Serial numbers, which tell the single units of some goods apart.

/// How the serial numbers of a batch follow from its first one.
struct SerialCount {
    qint64 count = 0;
    int position = 0; ///< of the running number's first digit; the last character is 1
    int digits = 0;   ///< of the running number; 0: all from there on
    bool down = false;
};

/// So many serial numbers from `first` on; fewer when counting down reaches 0. Like serialsBetween() it
/// refuses a run that outgrows its digits or 100,000 numbers.
QStringList countSerials(const QString &first, const SerialCount &run);
/// The serial numbers from `first` to `last`, both included. The running number begins where the two differ.
QStringList serialsBetween(const QString &first, const QString &last);

/// How units come in or go out: the tables of the document, and the fields of a serial record that tell of
/// it.
struct SerialLink {
    const char *documents, *lines;
    const char *party, *number, *date;
};
inline constexpr SerialLink byPurchase{"inp", "ipitem", "supno", "itradeno", "indate"};
inline constexpr SerialLink bySale{"outp", "opitem", "ctmno", "otradeno", "outdate"};

/// The SQL condition for units `s` of pdsn that are back although they still name the sale that took them
/// out: it was voided, or the unit or all units of these goods were returned.
extern const QString unitIsBack;
/// Why this unit can't be sold, as msgbox takes it: somebody else has it.
std::optional<QString> soldAlready(Store &store, const Row &unit);
/// On which of these lines of sales the unit can come back: its own, since any other one would put another
/// unit back on sale. When its record was made or corrected after the sale, the lines of that sale without a
/// unit, which are given its number for the return.
Rows linesOfUnit(Store &store, Rows lines, const Row &unit);
/// Puts the units of a sale that is deleted back into stock. Only inside write().
void freeSerials(Store &store, const Value &sale);
/// Puts the units that are back into stock whose sales up to this day are about to be deleted, since nothing
/// else will tell that they are. Only inside write().
void freeReturnedSerials(Store &store, QDate lastDay);

/// A new record for each unit, which has `sno`, `goodno` and the link's party. Stores all or none: a serial
/// number that is on file or stands twice is refused.
void storeSerials(Shop &shop, const SerialLink &link, const QString &document, QDate warrantyEnd,
                  const Rows &units);
