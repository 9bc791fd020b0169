#pragma once
#include "core/shop.h"
#include "trade/inventory/movements.h"

// A count is a header of sgoods and its lines of sgitem. It moves the stock by the differences that it found,
// so what is sold between counting and saving stays sold.

/// The stock that the records say is in the warehouses. While a stored count is edited, its own differences
/// are left out: they are in the stock already, and the save will replace them.
class BookStock {
public:
    /// `edited` is the header of that count, empty for a new one.
    BookStock(const Shop &shop, const Row &edited);

    Decimal quantity(const QString &warehouse, const QString &goods) const;
    /// A line for these goods whose counted quantity is the book quantity.
    Row line(const QString &warehouse, const QString &goods, Decimal cost) const;
    /// A line() for each of the goods that a warehouse has ever held, by goods code. A blank warehouse means
    /// all of them. Incomplete when `going` has stopped it.
    Rows lines(const QString &warehouse, const Going &going = {}) const;
    /// A line() for each of these rows, which have `goodno` and `cost`.
    Rows lines(const QString &warehouse, const Rows &goods, const Going &going) const;
    /// The goods of these lines that other counts have moved since `before`, so that the lines would move
    /// the same difference once more. Lines that were filled afterwards are right.
    QStringList countedSince(const Stocks &before, const Rows &lines) const;

private:
    Store &m_store;
    Stocks m_own;
};

/// Sets the line's difference: counted less book.
void compareCount(Row &line);
/// What goods are valued at in a typed line; 0 for unknown ones.
Decimal countCost(const Shop &shop, const QString &goods);

/// A field that lines have only while they are typed. It is on while the counted quantity is the one that was
/// proposed: then it follows the book quantity.
inline constexpr char proposedCount[] = "proposed";

/// The goods that were counted although their stock is kept with that of others, such as sealed boxes.
QStringList countedInOtherUnits(const Shop &shop, const Rows &lines);

/// Drops lines without goods, and leaves one line for the same goods of a warehouse, with the sum of what was
/// counted: each line has the whole book quantity, and the stock would move by it more than once. Lines that
/// were stored side by side stay. Gives the goods that were counted several times.
QStringList addUpCounts(Rows &lines);

/// Lines without a number get the next ones of the header.
void numberNewLines(Row &header, std::span<Row> lines);
/// Numbers all lines 1, 2, 3 ...
void renumberLines(Row &header, Rows &lines);

/// What all stored counts together have added to the stock.
Stocks movedByCounts(Store &store);

/// Completes header and lines for storing, and moves the stock for them. `stored` is the header that they
/// replace, empty for a new count. Call it inside the write() that stores them, before it does.
void bookCount(Shop &shop, const Row &stored, Row &header, Rows &lines);
/// Takes back what a stored count has moved. Call it inside the write() that deletes it, before it does.
void takeBackCount(Shop &shop, const Row &stored);

/// Names the goods whose stock moves when these lines take the place of those of a stored document, although
/// they were counted since. The count has put the stock right already, so they need another one. `stored` is
/// empty for a purchase that is entered late. Nothing when there are none.
std::optional<QString> recountNotice(const Shop &shop, Document document, const Row &stored,
                                     const Row &header, const Rows &lines);
