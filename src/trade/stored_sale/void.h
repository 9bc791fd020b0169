#pragma once
#include "core/shop.h"

/// The time that is noted for a void of this one: never before the sale, which a shop that is open at
/// midnight may count to the next day.
QDateTime timeOfVoid(const QDateTime &time, const Row &sale);
/// Throws a Refusal for a void that is dated before its sale.
void checkDayOfVoid(const Row &sale, QDate day);
/// What to ask before an invoice of an earlier period is voided; nothing for any other.
std::optional<QString> lateVoidQuestion(const Shop &shop, const Row &sale);

/// When and why a sale is voided. The cancel message of its e-invoice tells all three.
struct VoidNote {
    QDateTime time = {}; ///< none: now
    QString reason = {};
};

/// Marks a stored sale as voided and gives back the stock, the points and the prepaid money that it moved,
/// all in one transaction. Its lines, its serial records and its invoice numbers stay. Gives the sale. Throws
/// a Refusal for one that is gone, voided already or returned in part.
Row voidSale(Shop &shop, const QString &number, const VoidNote &note = {});

/// Refuses a sale of which something was returned: what came back can't be taken back once more.
void requireNoReturns(Store &store, const Row &sale);
/// Refuses a valid return whose sale isn't valid or another customer's, or of which all has come back
/// otherwise. Call it after the return is written, inside its write().
void requireReturnable(Store &store, const Row &refund);
