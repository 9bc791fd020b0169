#pragma once
#include "core/devices.h"
#include "store/row.h"
#include <optional>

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

    /// Nothing when no such sale is stored.
    static std::optional<SalePaper> read(Shop &shop, const QString &tradeno);
    /// Of rows in memory: the sale on the screen.
    static SalePaper of(Shop &shop, const Row &sale, const Rows &lines);
};

/// Asked with the problem when a paper fails: true to print it once more.
using TryAgain = std::function<bool(const QString &problem)>;
/// Prints one paper until it works or nobody wants to try again. What `again` was asked about has been told
/// and isn't in the result.
DeviceResult printPaper(const QString &name, const std::function<void()> &paper, const TryAgain &again);

/// The same rows with more fields at their end, blank.
Rows withFields(const Rows &rows, const std::vector<std::string> &more);
