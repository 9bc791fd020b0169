/*
 * Shows the records of a table in a list beside buttons for stepping through them, and reports the
 * chosen one with chosen(). Clicks and arrow keys choose from the list, whereas move() asks the
 * database, so stepping works while a long list is still being read. The owner passes the record
 * on display to setCurrent(), and showPlace() brings the list, the buttons and the position text
 * in line with it without reporting a choice again.
 */
#include "framework/kinds/record_browser.h"
#include "base/text.h"
#include "framework/widgets/command_bar.h"
#include "framework/widgets/theme.h"
#include <QHeaderView>
#include <QLabel>
#include <QTableView>
#include <QToolButton>
#include <QVBoxLayout>

using namespace theme;

// The id settles the order among records with equal values, so that each has one definite place;
// neighbour() depends on it.
static QStringList keysOf(const QString &order) {
    return order == "id" ? QStringList{"id"} : QStringList{order, "id"};
}

RecordBrowser::RecordBrowser(Shop &shop, std::string table, const std::string &order,
                             std::vector<ListColumn> columns, const QString &only)
    : m_shop(shop)
    , m_table(std::move(table))
    , m_only(only.isEmpty() ? "1" : '(' + only + ')')
    , m_keys(keysOf(QString::fromStdString(order))) {
    m_navigator = new Navigator(shop);
    m_list = new RowList(shop, std::move(columns), this);
    m_view = makeListView(m_list);
    m_view->setObjectName("xbrowse1");
    const int last = int(m_list->columns().size()) - 1;
    m_view->horizontalHeader()->setVisible(last > 0);
    m_view->horizontalHeader()->setSectionResizeMode(last, QHeaderView::Stretch);
    int width = 2 * m_view->frameWidth();
    for (const ListColumn &each : m_list->columns()) width += columnWidth(m_view, each.characters);
    m_view->setFixedWidth(std::max(width, wide() ? px(320) : m_navigator->sizeHint().width()));
    m_view->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_place = label({}, "caption");
    m_place->setObjectName("place");
    m_place->setAlignment(Qt::AlignCenter);

    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(8));
    column->addWidget(m_navigator);
    column->addWidget(m_view, 1);
    column->addWidget(makePages());
    column->addWidget(m_place);
    setFocusProxy(m_view); // the arrow keys go through the records

    connect(m_navigator, &Navigator::pressed, this, &RecordBrowser::pressed);
    connect(m_view->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
            [this](const QModelIndex &index) {
                if (index.isValid()) emit chosen(m_list->row(index.row()));
            });
    // Connected before the first select(), so that no report of new rows is missed.
    connect(m_list, &RowList::renewed, this, &RecordBrowser::showPlace);
    m_list->select(m_table, only, {}, m_keys.front());
}

QWidget *RecordBrowser::makePages() {
    auto *pages = new QWidget;
    auto *row = new QHBoxLayout(pages);
    row->setContentsMargins(0, 0, 0, 0);
    const auto add = [&](const char *name, const QString &caption, int direction) {
        QToolButton *button = wordButton(name, caption);
        button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); // as wide as the list
        connect(button, &QToolButton::clicked, this, [this, direction] { scroll(direction); });
        row->addWidget(button);
    };
    add("pageup", text("上頁&B", "Page up&B"), -1);
    add("pagedown", text("下頁&N", "Page down&N"), 1);
    return pages;
}

void RecordBrowser::scroll(int pages) {
    // The click was on a button; with the focus back in the list, the arrow keys work on from
    // there.
    m_view->setFocus();
    scrollPages(m_view, pages);
}

void RecordBrowser::reload() { m_list->reload(); }

void RecordBrowser::setCurrent(const Row &record) {
    m_current = record;
    // A complete list that lacks the record is out of date, as after an insertion. In an
    // incomplete one the record may simply not have been read yet, so nothing is reloaded.
    if (record && m_list->isComplete() && m_list->find(record["id"].integer()) < 0) m_list->reload();
    showPlace();
}

/// A long list is still being read when the window opens.
void RecordBrowser::showPlace() {
    const int at = m_current ? m_list->find(m_current["id"].integer()) : -1;
    {
        // Setting the current row would otherwise emit chosen() for a record that is already on
        // display.
        const QSignalBlocker quiet(m_view->selectionModel());
        m_view->setCurrentIndex(m_list->index(at, 0));
        m_view->scrollTo(m_view->currentIndex());
        // The view hears of a new current row through the signals blocked above, so it has to be
        // told to repaint.
        m_view->viewport()->update();
    }
    const bool known = at >= 0 && m_list->isComplete();
    // Row 0 is known to be the first even during reading, but the last can be told only once the
    // list is complete. With no record both ends count as reached.
    m_navigator->setPlace(!m_current || at == 0, !m_current || (known && at == m_list->size() - 1));
    m_place->setText(!m_current ? text("尚無資料", "No data")
                     : known    ? text("第 %1 筆，共 %2 筆", "%1 of %2").arg(at + 1).arg(m_list->size())
                                : QString());
}

void RecordBrowser::move(const QString &button) {
    if (button == "browbtn") return m_view->setFocus();
    // "topbtn" counts as forward because outermost(true) sorts upwards and gives the first record;
    // "endbtn" gets the last one from the descending order.
    const bool forward = button == "nextbtn" || button == "topbtn";
    const bool end = button == "topbtn" || button == "endbtn";
    // Without a current record there is no neighbour, so a step goes to an end of the table
    // instead.
    if (const Row next = end || !m_current ? outermost(forward) : neighbour(m_current, forward)) {
        emit chosen(next);
        return;
    }
    m_shop.messages.msgbox(!m_current ? text("S檔內無任何資料", "SFile without any data")
                           : forward  ? text("S已最後一筆", "SHas been for the last data")
                                      : text("S已最上一筆", "SThe first data"));
}

// Compares all keys together as one row value. With (A,1), (B,2) and (B,5), the step forward from
// (B,2) finds (B,5), which a comparison of the first key alone would skip; the step back finds
// (A,1).
Row RecordBrowser::neighbour(const Row &record, bool forward) const {
    Values values;
    for (const QString &key : m_keys) values.push_back(record[key.toStdString()]);
    // DESC must follow each key, as in "name DESC,id DESC". After the last one only, the first key
    // would still ascend and LIMIT 1 would take a record far from the current one.
    const char *direction = forward ? "" : " DESC";
    return m_shop.store.readOne(QString("SELECT * FROM %1 WHERE (%2) %3 (%4) AND %6 ORDER BY %5 LIMIT 1")
                                    .arg(QString::fromStdString(m_table), m_keys.join(','),
                                         forward ? ">" : "<", QStringList(m_keys.size(), "?").join(','),
                                         m_keys.join(direction + QString(",")) + direction, m_only),
                                values);
}

Row RecordBrowser::outermost(bool first) const {
    const char *direction = first ? "" : " DESC";
    return m_shop.store.readOne(
        QString("SELECT * FROM %1 WHERE %2 ORDER BY %3 LIMIT 1")
            .arg(QString::fromStdString(m_table), m_only, m_keys.join(direction + QString(",")) + direction));
}

// Asks the database and not the list, so the answer holds during reading too. A record that was
// changed so that it no longer meets the condition gives false.
bool RecordBrowser::lists(const Row &record) const {
    const QString sql =
        QString("SELECT id FROM %1 WHERE id = ? AND %2").arg(QString::fromStdString(m_table), m_only);
    return bool(m_shop.store.readOne(sql, {record["id"]}));
}
