#pragma once
#include "base/going.h"
#include "core/shop.h"

// A return is a sale with negative quantities and amounts whose mtradeno names the sale that it takes back.
// Sales with an invoice are voided instead.

// The lines that can still be returned, the latest day first. Besides the fields of the sold line, a row has
// - tradeqty2, the quantity to return, at first all that is left;
// - bdiscount, the share of the sale's allowance for the whole line;
// - chomark, not ticked;
// - goodname, and recpno, schno, salesno, discount, tamount and taxmark of the sale.
// What was returned of some goods uses up their lines in the order of the sale.
Rows returnableOfGoods(const Shop &shop, const QString &code, const Going &going = {});
Rows returnableOfDays(const Shop &shop, QDate first, QDate last, const Going &going = {});

/// Who takes the goods back, and into which warehouse.
struct ReturnDesk {
    QString cashier, warehouse;
};

/// Stores one return, refunded in cash, for each of these returnable lines: all or none. Gives their numbers.
/// Throws Refusal.
QStringList returnLines(Shop &shop, const ReturnDesk &at, const Rows &lines);

/// The header of a sale that may be returned as a whole. Throws Refusal for any other.
Row wholeSaleToReturn(Store &store, const QString &number);
/// The part of a sale that is still charged to the customer's account.
Decimal stillCharged(const Row &sale);
/// Stores one return for all of a sale and gives its number. `refund` has the amounts that are paid out in
/// refundFields, and crdno and cardtype. Throws Refusal.
QString returnWholeSale(Shop &shop, const ReturnDesk &at, const QString &number, const Row &refund);

inline constexpr std::array refundFields{"cashpay", "billpay", "pcardpay", "crdpay",
                                         "othpay1", "othpay2", "othpay3",  "retcash"};
