#pragma once
#include "store/row.h"
#include <QHash>

// Working with rows in memory, where one SQL statement can't do the job.

using Names = std::vector<std::string>;

/// A row with these fields, all blank. Copy it for each new row: the copies share their names.
Row blankRow(Names names);
/// A row with the fields of this one and nothing in them, not even zeros.
Row blankLike(Row row);
/// Both rows as one; where both have a name, the first one counts.
Row joined(const Row &first, const Row &second);
/// Gives every row these further fields, blank. The rows must have the same columns.
void addFields(Rows &rows, const Names &names);
/// Takes these fields from every row that has them.
void removeFields(Rows &rows, const Names &names);

/// Where rows that follow each other agree in `key`, only the first keeps these fields: a total counts once.
void blankRepeats(Rows &rows, std::string_view key, const Names &fields);

Decimal sumOf(const Rows &rows, std::string_view field);
/// Sorts by the first field, then by the next. Texts come in the order of the store's own lists, a field name
/// that begins with '-' sorts largest first, and equal rows keep their order.
void sortRows(Rows &rows, const Names &fields);

/// One row for each key. It is the first row that came with this key, with the `summed` fields added up.
///
///     Sums sold({"goodno"}, {"tradeqty", "gamount"});
///     readInSlices(..., [&](const Row &row) { sold.add(row); }, going);
///     return sold.rows();
class Sums {
public:
    Sums(Names keys, Names summed) : m_keys(std::move(keys)), m_summed(std::move(summed)) {}
    void add(const Row &row);
    const Rows &rows() const { return m_rows; } ///< in the order in which the keys first came

private:
    Names m_keys, m_summed;
    Rows m_rows;
    QHash<QString, size_t> m_places;
};
