/*
 * Ties two lists together: marking a row in the upper one fills the lower one through the function
 * given to the constructor.
 */
#include "framework/widgets/list_with_details.h"
#include "framework/widgets/theme.h"
#include <QTableView>
#include <QVBoxLayout>

ListWithDetails::ListWithDetails(Shop &shop, std::vector<ListColumn> columns,
                                 std::vector<ListColumn> detailColumns, DetailsOf detailsOf)
    : m_list(new RowList(shop, std::move(columns), this))
    , m_details(new RowList(shop, std::move(detailColumns), this))
    , m_view(makeListView(m_list))
    , m_detailsOf(std::move(detailsOf)) {
    m_view->setObjectName("Grid1");
    QTableView *detailView = makeListView(m_details);
    detailView->setObjectName("Grid2");
    detailView->setFocusPolicy(Qt::NoFocus);
    setFocusProxy(m_view);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(theme::px(12));
    column->addWidget(m_view, 1);
    column->addWidget(detailView, 1);
    // The connection hangs on this selection model, which a view replaces when it is given another
    // model.
    connect(m_view->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this] { showDetails(); });
}

void ListWithDetails::setRows(Rows rows) {
    // An empty list makes no row current, so showDetails() wouldn't run and the old details would
    // stay.
    m_details->setRows({});
    m_list->setRows(std::move(rows));
    m_view->selectRow(0);
}

Row ListWithDetails::marked() const {
    const int at = m_view->currentIndex().row();
    return at >= 0 && at < m_list->size() ? m_list->row(at) : Row();
}

void ListWithDetails::showDetails() {
    const Row row = marked();
    // The function is never asked about an empty row.
    m_details->setRows(row ? m_detailsOf(row) : Rows());
}
