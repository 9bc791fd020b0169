#pragma once
#include "base/going.h"
#include "core/shop.h"

// A return is a sale with negative quantities and amounts whose mtradeno names the sale that it takes back.
// Sales with an invoice are voided instead.

// The lines that can still be returned, the latest day first. Besides the fields of the sold line, a row has
// - tradeqty2, the quantity to return, at first all that is left;
// - bdiscount, what discounts and allowance took off the whole line;
// - chomark, not ticked;
// - goodname, and recpno, schno, salesno, discount, tamount and taxmark of the sale.
Rows returnableOfGoods(const Shop &shop, const QString &code, const Going &going = {});
Rows returnableOfDays(const Shop &shop, QDate first, QDate last, const Going &going = {});

/// Who takes the goods back, and into which warehouse.
struct ReturnDesk {
    QString cashier, warehouse;
};

/// Stores one return for each of these returnable lines: all or none. Gives their headers. The customer gets
/// back what the returned part was sold for, plus or minus what was changed in saleprice and bdiscount.
/// Throws Refusal, also for more than the price at which the line was sold.
Rows returnLines(Shop &shop, const ReturnDesk &at, const Rows &lines);

/// The refund of a sale that may be returned as a whole, see refundOf(). Throws Refusal for any other.
Row wholeSaleToReturn(const Shop &shop, const QString &number);
/// Stores one return for all of a sale and gives its header. `refund` comes from wholeSaleToReturn(); the
/// amounts in refundFields(), crdno and cardtype may have been changed. Throws Refusal, also when money was
/// collected for the sale meanwhile.
Row returnWholeSale(Shop &shop, const ReturnDesk &at, const Row &refund);
