#pragma once
#include "core/devices.h"
#include "store/row.h"
#include <QStringList>
#include <optional>

class Settings;
struct Shop;

/// Everything that the papers of a sale need, read once. Records that don't exist are blank rows.
struct SalePaper {
    Row sale;          ///< of outp
    Rows lines;        ///< of opitem in the order of entry, each with its goods name in `goodname`
    Row customer;      ///< of ctm
    Row cashier;       ///< of sales
    Row book;          ///< of recpseq: the invoice book that the sale's number is from
    Row seller;        ///< of company: the title of that book
    QString phone;     ///< of the shop
    bool paid = false; ///< stored; an open sale can print its lines too
    /// A receipt printed again has its equal lines merged and only today's balances. It is never the slip of
    /// `prt_slip_format`.
    bool reprint = false;

    /// Nothing when no such sale is stored.
    static std::optional<SalePaper> read(Shop &shop, const QString &tradeno);
    /// The paper of rows in memory, such as the sale on the screen.
    static SalePaper of(Shop &shop, const Row &sale, const Rows &lines);

    bool hasOwnBook() const;      ///< false when the sale's own book is gone, and the book in use stands in
    QString cardDigits() const;   ///< the last four; empty when no card paid
    Decimal otherTenders() const; ///< all but cash
};

/// The name of a line's goods, or what the line says itself where there is no goods record.
QString nameOnInvoice(const Row &line);
/// Enough decimals both for the shop's prices and for the net prices that are worked back from them.
int invoicePriceDecimals(const Settings &settings);
/// The name of the goods that stand for a whole sale on its invoice.
QString summaryName(const Shop &shop);

/// Asked with the problem when a paper fails: true to print it once more.
using TryAgain = std::function<bool(const QString &problem)>;
/// Prints one paper until it works or nobody wants to try again. A problem that `again` has shown to the user
/// isn't repeated in the result.
DeviceResult printPaper(const QString &name, const std::function<void()> &paper, const TryAgain &again);
