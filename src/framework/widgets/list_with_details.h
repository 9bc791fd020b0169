#pragma once
#include "framework/widgets/row_list.h"
#include <QWidget>

/// A list of documents, and below it the lines of the one that is marked. See src/pos/held_list.cpp.
/// The grids are called Grid1 and Grid2.
class ListWithDetails : public QWidget {
public:
    using DetailsOf = std::function<Rows(const Row &marked)>;

    ListWithDetails(Shop &shop, std::vector<ListColumn> columns, std::vector<ListColumn> detailColumns,
                    DetailsOf detailsOf);

    /// Lists these rows and marks the first.
    void setRows(Rows rows);
    Row marked() const; ///< an empty row when the list is empty

    QTableView *view() const { return m_view; } ///< of the documents

private:
    void showDetails();

    RowList *const m_list, *const m_details;
    QTableView *const m_view;
    const DetailsOf m_detailsOf;
};
