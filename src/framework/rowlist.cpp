/*
 * Feeds a table view either from a database selection or from rows handed over ready-made; an
 * empty m_table marks the second case. For a selection it holds just the ids: reload() reads a
 * first page at once and complete() fetches the rest when the event loop is next free. row() then
 * reads a record when it is asked for and keeps it in m_seen, which data() relies on for every
 * cell. makeListView() sets up a matching view.
 */
#include "framework/rowlist.h"
#include "core/format.h"
#include "framework/theme.h"
#include <QHeaderView>
#include <QScroller>
#include <QTableView>
#include <QTimer>

namespace {
constexpr int firstPage = 200; ///< more than any screen shows
}

RowList::RowList(Shop &shop, std::vector<ListColumn> columns, QObject *parent)
    : QAbstractTableModel(parent)
    , m_shop(shop)
    , m_columns(std::move(columns)) {}

void RowList::select(std::string_view table, const QString &condition, const Values &values,
                     const QString &order) {
    m_table = table;
    // This tail is used for each page of ids, so the order must be stable between reads; without a
    // given order it is by id. The values must match the condition's question marks in number and
    // order, since readIds() appends two more.
    m_selection = QString::fromStdString(m_table) + (condition.isEmpty() ? "" : " WHERE " + condition) +
                  (order.isEmpty() ? " ORDER BY id" : " ORDER BY " + order);
    m_values = values;
    reload();
}

void RowList::reload() {
    beginResetModel();
    m_seen.clear();
    if (!m_table.empty()) {
        m_ids = readIds(0, firstPage);
        // A full page of 200 leaves open whether more follow, so complete() has to look; 199 or
        // fewer are the whole list.
        m_complete = int(m_ids.size()) < firstPage;
    }
    endResetModel();
    // Waiting for the event loop lets the first page be shown before the longer read starts.
    if (!m_complete) QTimer::singleShot(0, this, &RowList::complete);
}

void RowList::setRows(Rows rows) {
    beginResetModel();
    m_table.clear();
    // Also makes a complete() still waiting from an earlier selection return without adding ids.
    m_complete = true;
    m_rows = std::move(rows);
    endResetModel();
}

std::vector<qint64> RowList::readIds(int from, int count) {
    std::vector<qint64> ids;
    Values values = m_values;
    values.insert(values.end(), {count, from});
    m_shop.store.readEach("SELECT id FROM " + m_selection + " LIMIT ? OFFSET ?", values, [&](const Row &row) {
        ids.push_back(row.at(0).integer());
        return true;
    });
    return ids;
}

void RowList::complete() {
    if (m_complete) return;
    // Set before reading, so that the waiting timer and a call from find() don't both append the
    // rest.
    m_complete = true;
    // A count of -1 stands for no limit.
    const std::vector<qint64> rest = readIds(int(m_ids.size()), -1);
    if (rest.empty()) return;
    // The view must be told before the ids change, with the last row included: 50 more after 200
    // are rows 200 to 249.
    beginInsertRows({}, size(), size() + int(rest.size()) - 1);
    m_ids.insert(m_ids.end(), rest.begin(), rest.end());
    endInsertRows();
}

// Looks through the loaded ids first and reads the rest at once if the id isn't among them. Gives
// -1 if it is in neither.
int RowList::find(qint64 id) {
    auto found = std::ranges::find(m_ids, id);
    if (found == m_ids.end() && !m_complete) {
        complete();
        found = std::ranges::find(m_ids, id);
    }
    return found == m_ids.end() ? -1 : int(found - m_ids.begin());
}

Row RowList::row(int at) const {
    if (at < 0 || at >= size()) return {};
    if (m_table.empty()) return m_rows[at];
    const qint64 id = m_ids[at];
    if (const auto seen = m_seen.find(id); seen != m_seen.end()) return seen->second;
    // The cache is emptied as a whole once it holds more than 1000 records. Until then, or until
    // reload(), a record is shown as it was first read.
    if (m_seen.size() > 1000) m_seen.clear();
    return m_seen[id] = m_shop.store.find(m_table, "id", id);
}

QVariant RowList::data(const QModelIndex &index, int role) const {
    const ListColumn &column = m_columns[index.column()];
    // Answered before row() is called, so asking for the alignment reads no record.
    if (role == Qt::TextAlignmentRole) {
        const bool number = column.show != ListColumn::Plain && column.show != ListColumn::Check;
        return int(Qt::AlignVCenter | (number                             ? Qt::AlignRight
                                       : column.show == ListColumn::Check ? Qt::AlignHCenter
                                                                          : Qt::AlignLeft));
    }
    if (role != Qt::DisplayRole) return {};
    const Row record = row(index.row());
    if (!record) return {};
    // A column's own function takes precedence over the formats below.
    if (column.text) return column.text(record);
    const Value &value = record[column.field];
    const Settings &settings = m_shop.settings;
    switch (column.show) {
    case ListColumn::Quantity: return quantityText(settings, value.number());
    case ListColumn::Price: return priceText(settings, value.number());
    case ListColumn::Amount: return amountText(settings, value.number());
    case ListColumn::Check: return value.on() ? QString("✓") : QString();
    default:
        // A text of several lines shows its first line, as each row has one fixed height.
        return value.kind() == Value::Kind::Date ? dateText(settings, value.date())
                                                 : value.text().section(u'\n', 0, 0);
    }
}

QVariant RowList::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation == Qt::Horizontal && role == Qt::DisplayRole) return m_columns[section].caption;
    return {};
}

QTableView *makeListView(RowList *list) {
    auto *view = new QTableView;
    view->setModel(list);
    view->setSelectionBehavior(QAbstractItemView::SelectRows);
    view->setSelectionMode(QAbstractItemView::SingleSelection);
    view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    view->setAlternatingRowColors(true);
    view->setShowGrid(false);
    view->setWordWrap(false);
    view->setTabKeyNavigation(false);
    view->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    view->verticalHeader()->hide();
    view->verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    view->verticalHeader()->setDefaultSectionSize(theme::px(38));
    view->horizontalHeader()->setHighlightSections(false);
    view->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    // Widths are given in characters and measured by the digit 0: 10 characters at 8 pixels make
    // 80, plus the margin.
    const int letter = view->fontMetrics().horizontalAdvance(u'0');
    for (int i = 0; i < int(list->columns().size()); ++i)
        view->setColumnWidth(i, list->columns()[i].characters * letter + theme::px(14));
    view->horizontalHeader()->setStretchLastSection(true);
    QScroller::grabGesture(view->viewport(), QScroller::TouchGesture);
    return view;
}
