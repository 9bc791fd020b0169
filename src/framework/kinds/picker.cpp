/*
 * Shows rows in a modal list and answers the key field of the one chosen. The pick() functions and
 * the windows made by addPicker() all run through pickFrom(), which builds the dialog, fills its
 * list and only then calls choose(), because the height, the sorting and the first selected row
 * depend on the rows. With sortable columns, a box above the list sets the order and a search
 * field moves the current row within that order.
 */
#include "framework/kinds/picker.h"
#include "base/big5.h"
#include "base/text.h"
#include "framework/forms/name_check.h"
#include "framework/widgets/theme.h"
#include "store/rows.h"
#include <QComboBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTableView>

using namespace theme;

namespace {
/// The cells of a column by which the list can be sorted: light green while it is.
class SortCells : public QStyledItemDelegate {
public:
    // The view is the parent and so deletes the delegate; setting a delegate on a view doesn't
    // hand over ownership.
    explicit SortCells(QTableView *view) : QStyledItemDelegate(view), m_header(view->horizontalHeader()) {}

    void paint(QPainter *painter, const QStyleOptionViewItem &option,
               const QModelIndex &cell) const override {
        QStyleOptionViewItem look = option;
        look.textElideMode = Qt::ElideMiddle; // long codes differ at their end
        if (cell.column() == m_header->sortIndicatorSection()) {
            painter->fillRect(option.rect, QColor(0xD5, 0xEE, 0xDC));
            // Without this the style could lay the shade of alternate rows over the green.
            look.features &= ~QStyleOptionViewItem::Alternate;
        }
        QStyledItemDelegate::paint(painter, look, cell);
    }

private:
    const QHeaderView *m_header;
};

// An unknown field gives the number of columns, one past the last, which the at() in makeSearch()
// turns into an exception.
int placeOf(const PickerSpec &spec, const std::string &field) {
    return int(std::ranges::find(spec.columns, field, &ListColumn::field) - spec.columns.begin());
}
}

Picker::Picker(const Desk &opener, const PickerSpec &spec, const Value &start)
    : Dialog(opener, spec.name, spec.title, spec.script)
    , m_spec(spec)
    , m_start(start) {
    m_list = new RowList(desk.shop, spec.columns, this);
    m_view = makeListView(m_list);
    m_view->setObjectName("Grid1");
    m_view->installEventFilter(this);
    // With Double no condition holds, so a single click only moves the current row and the double
    // click below chooses.
    connect(m_view, &QTableView::clicked, this, [this](const QModelIndex &cell) {
        if (m_spec.touch == PickerSpec::AnyCell ||
            (m_spec.touch == PickerSpec::KeyCell && cell.column() == 0) ||
            (m_spec.touch == PickerSpec::KeyAndName && cell.column() <= 1))
            accept();
    });
    connect(m_view, &QTableView::doubleClicked, this, &Picker::accept);

    if (!spec.startCaption.isEmpty()) add(label(spec.startCaption + "  " + start.text(), "caption"));
    if (!spec.sorts.empty()) add(makeSearch());
    add(m_view, 1);
    addPagingButtons(*buttons, m_view);
    buttons->stretch();
    if (spec.canCancel) buttons->addLeave("取消", "Cancel");
    buttons->addMain("確定", "OK", [this] { accept(); });

    int width = px(60);
    for (const ListColumn &each : spec.columns) width += columnWidth(m_view, each.characters);
    // The height is left at 0 here, since the rows aren't there yet; choose() sets it.
    resize(std::clamp(width, px(520), px(wide() ? 1400 : 980)), 0);
}

QWidget *Picker::makeSearch() {
    m_order = new QComboBox;
    m_order->setObjectName("order");
    for (const std::string &field : m_spec.sorts) {
        const int column = placeOf(m_spec, field);
        // The item carries its column number as data, because its place in the box follows `sorts`
        // and not `columns`.
        m_order->addItem(m_spec.columns.at(column).caption, column);
        m_view->setItemDelegateForColumn(column, new SortCells(m_view));
    }
    m_view->horizontalHeader()->setSortIndicatorShown(true);
    // The order is changed through the box alone, so that the indicator, the green column and the
    // search agree.
    m_view->horizontalHeader()->setSectionsClickable(false);
    m_search = new QLineEdit;
    m_search->setObjectName("search");
    connect(m_order, &QComboBox::activated, this, &Picker::sort);
    connect(m_search, &QLineEdit::textEdited, this, &Picker::search);
    auto *search = new QWidget;
    auto *row = new QHBoxLayout(search);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(label(text("排序欄位", "Sort by"), "caption"));
    row->addWidget(m_order, 1);
    row->addSpacing(px(12));
    row->addWidget(label(text("速        查", "Search"), "caption"));
    row->addWidget(m_search, 1);
    return search;
}

void Picker::sort() {
    const int column = m_order->currentData().toInt();
    const std::string &field = m_spec.columns[column].field;
    Rows rows = m_list->rows();
    sortRows(rows, {field});
    m_list->setRows(std::move(rows));
    m_view->horizontalHeader()->setSortIndicator(column, Qt::AscendingOrder);
    m_search->clear();
    // Called by hand, because textEdited reports only what the user types and not clear(). With no
    // text it goes back to the top.
    search();
}

/// Goes to the first row that is not before the text.
void Picker::search() {
    // The scan relies on the ascending order that sort() left. Among A1, B2 and C3, "B" stops at
    // B2, while "Z" passes them all and stays on the last row, C3.
    const QString typed = m_search->text().trimmed();
    const int column = m_order->currentData().toInt();
    int at = 0;
    const auto shown = [&] { return m_list->index(at, column).data().toString(); };
    while (at < m_list->size() - 1 && big5::compare(shown(), typed) < 0) ++at;
    m_view->setCurrentIndex(m_list->index(at, column));
}

/// Enter alone must not turn a piece that was typed into the box whose code comes before it.
int Picker::firstChoice() const {
    // Without the caption the user doesn't see the starting value, so the list simply begins at
    // its top.
    if (m_spec.startCaption.isEmpty()) return 0;
    int at = 0;
    while (at < m_list->size() && m_list->row(at)[m_spec.key] != m_start) ++at;
    return at < m_list->size() ? at : 0;
}

std::optional<Row> Picker::choose() {
    // Room for 4 to 11 rows: two rows give px(352), fifty give px(618) and a scroll bar.
    resize(width(), px(200 + 38 * std::clamp(m_list->size(), 4, 11)));
    // Sorting moves the rows and the current index, so it has to come before firstChoice() looks
    // for its row.
    if (m_order) sort();
    m_view->selectRow(firstChoice());
    m_view->setFocus();
    if (!ask()) return std::nullopt;
    const Row row = m_list->row(m_view->currentIndex().row());
    // An empty row, as when nothing is current, counts as no choice.
    return row ? std::optional(row) : std::nullopt;
}

bool Picker::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter) {
            // Taken here and not passed on, so that neither the table nor the dialog handles the
            // same key again.
            accept();
            return true;
        }
    }
    return QDialog::eventFilter(watched, event);
}

static std::optional<Value> pickFrom(const Desk &desk, const PickerSpec &spec, const Value &start,
                                     const std::function<void(RowList &)> &fill) {
    Picker picker(desk, spec, start);
    fill(picker.list());
    // A message in place of an empty list answers nothing, even where cancelling would answer an
    // empty value. Without a message the empty list opens.
    if (picker.list().size() == 0 && !spec.nothing.isEmpty()) {
        desk.shop.messages.msgbox(spec.nothing);
        return std::nullopt;
    }
    if (const auto row = picker.choose()) return (*row)[spec.key];
    return spec.cancel == PickerSpec::AnswersEmpty ? std::optional(Value(QString())) : std::nullopt;
}

std::optional<Value> pick(const Desk &desk, const PickerSpec &spec, Rows rows) {
    return pickFrom(desk, spec, {}, [&](RowList &list) { list.setRows(std::move(rows)); });
}

std::optional<Value> pick(const Desk &desk, const PickerSpec &spec, std::string_view table,
                          const QString &condition, const Values &values) {
    return pickFrom(desk, spec, {}, [&](RowList &list) {
        list.select(table, condition, values, QString::fromStdString(spec.key));
    });
}

void addPicker(WindowTable &windows, const PickerSpec &spec) {
    // Checked when the window is registered, so a wrong view name throws at once and not when a
    // user opens the window. Rows from a function have no view to check against.
    if (!spec.rows) {
        const schema::View *view = schema::view(spec.view);
        if (!view) throw std::logic_error("window " + spec.name.toStdString() + ": no view " + spec.view);
        const NameCheck names(spec.name, view->table);
        names.field(spec.key);
        names.columns(spec.columns);
    }
    windows.add(spec.name, [spec](const Desk &desk, const Values &arguments) {
        const Value start = arguments.empty() ? Value("") : arguments.front();
        return pickFrom(desk, spec, start, [&](RowList &list) {
            if (spec.rows) return list.setRows(spec.rows(desk, arguments));
            const schema::View *view = schema::view(spec.view);
            QString condition = view->where;
            // Each :key becomes one placeholder and needs its own value: a condition that names it
            // twice binds `start` twice. The count must be taken before replace() removes the
            // names.
            const Values keys(size_t(condition.count(":key")), start);
            list.select(view->table, condition.replace(":key", "?"), keys, view->order);
        });
    });
}
