#include "trade/ledger.h"

namespace {
/// Where a balance and its movements are kept, in SQL.
struct Book {
    const char *balance;    ///< field of ctm
    const char *documents;  ///< their table
    const char *byDocument; ///< what one of them adds
    const char *bySale;
};

const Book &bookOf(Balance balance) {
    static const Book points{"pointqty", "adpoint", "addpoint-usepoint", "addpoint-usepoint"},
        prepaid{"prepay", "preout", "preamt", "iif(prepaymk=2, 0, -othpay2)"};
    return balance == Balance::Points ? points : prepaid;
}

/// A sale counts unless it is voided.
const QString counted = "outmark=0";

Decimal sumOfMovements(Store &store, const Book &book, const QString &customer) {
    const QString sum = "SELECT sum(%1) FROM %2 WHERE ctmno=?";
    return store.readValue(sum.arg(book.byDocument, book.documents), {customer}).number() +
           store.readValue(sum.arg(book.bySale, "outp") + " AND " + counted, {customer}).number();
}

void addOpeningEntry(Store &store, Balance balance, const QString &customer, QDate day, Decimal amount) {
    if (amount.isZero()) return;
    if (balance == Balance::Points)
        store.insert("adpoint", {{"tradeno", openingNumber},
                                 {"tradedate", day},
                                 {"ctmno", customer},
                                 {"addpoint", amount},
                                 {"pointchg", amount}});
    else
        store.insert(
            "preout",
            {{"cashino", openingNumber}, {"datadate", day}, {"ctmno", customer}, {"preamt", amount}});
}
}

Decimal balanceOf(Store &store, Balance balance, const QString &customer) {
    return store
        .readValue(QString("SELECT %1 FROM ctm WHERE ctmno=?").arg(bookOf(balance).balance), {customer})
        .number();
}

void addToBalance(Store &store, Balance balance, const QString &customer, Decimal change) {
    if (change.isZero() || customer.isEmpty()) return;
    store.execute(QString("UPDATE ctm SET %1=%1+? WHERE ctmno=?").arg(bookOf(balance).balance),
                  {change, customer});
}

void openImportedBalance(Store &store, Balance balance, const QString &customer, QDate today) {
    addOpeningEntry(store, balance, customer, today,
                    balanceOf(store, balance, customer) - sumOfMovements(store, bookOf(balance), customer));
}

void openPurgedSales(Store &store, QDate lastDay) {
    const QString sums = "SELECT ctmno, sum(%1) AS [net:amount] FROM outp "
                         "WHERE tradedate<=? AND ctmno<>'' AND %2 GROUP BY ctmno";
    for (Balance balance : {Balance::Points, Balance::Prepaid})
        for (const Row &row : store.read(sums.arg(bookOf(balance).bySale, counted), {lastDay}))
            addOpeningEntry(store, balance, row.at(0).text(), lastDay, row.at(1).number());
}
