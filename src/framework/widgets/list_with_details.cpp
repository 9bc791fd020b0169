#include "framework/widgets/list_with_details.h"
#include "framework/widgets/theme.h"
#include <QTableView>
#include <QVBoxLayout>

static Row currentRow(const RowList &list, const QTableView &view) {
    const int at = view.currentIndex().row();
    return at >= 0 && at < list.size() ? list.row(at) : Row();
}

ListWithDetails::ListWithDetails(Shop &shop, std::vector<ListColumn> columns,
                                 std::vector<ListColumn> detailColumns, DetailsOf detailsOf)
    : list(new RowList(shop, std::move(columns), this))
    , details(new RowList(shop, std::move(detailColumns), this))
    , view(makeListView(list))
    , detailView(makeListView(details))
    , m_detailsOf(std::move(detailsOf)) {
    view->setObjectName("Grid1");
    detailView->setObjectName("Grid2");
    detailView->setFocusPolicy(Qt::NoFocus);
    setFocusProxy(view);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(theme::px(12));
    column->addWidget(view, 1);
    column->addWidget(detailView, 1);
    connect(view->selectionModel(), &QItemSelectionModel::currentRowChanged, this, [this] { showDetails(); });
}

void ListWithDetails::setRows(Rows rows) {
    details->setRows({});
    list->setRows(std::move(rows));
    view->selectRow(0);
}

Row ListWithDetails::marked() const { return currentRow(*list, *view); }

Row ListWithDetails::markedDetail() const { return currentRow(*details, *detailView); }

void ListWithDetails::showDetails() {
    const Row row = marked();
    details->setRows(row ? m_detailsOf(row) : Rows());
}
