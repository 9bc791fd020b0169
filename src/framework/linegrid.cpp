#include "framework/linegrid.h"
#include "framework/text.h"
#include "framework/theme.h"
#include <QAbstractTableModel>
#include <QHeaderView>
#include <QKeyEvent>
#include <QStyledItemDelegate>
#include <QTableView>
#include <QToolButton>
#include <QVBoxLayout>

using namespace theme;

class LineModel : public QAbstractTableModel {
public:
    LineModel(const Desk &desk, const LinesSpec &spec, QObject *parent)
        : QAbstractTableModel(parent)
        , desk(desk)
        , spec(spec) {}

    int rowCount(const QModelIndex &parent = {}) const override {
        return parent.isValid() ? 0 : int(lines.size());
    }
    int columnCount(const QModelIndex &parent = {}) const override {
        return parent.isValid() ? 0 : int(spec.columns.size());
    }

    const FormField &field(int column) const { return spec.columns[column].field; }
    FieldEditor editor(int column) const { return {desk.shop, field(column), schema::table(spec.table)}; }
    bool isOpen(int column) const { return editing && !field(column).locked; }

    QVariant data(const QModelIndex &index, int role) const override {
        if (role == Qt::TextAlignmentRole)
            return int(Qt::AlignVCenter |
                       (field(index.column()).kind == FormField::Number ? Qt::AlignRight : Qt::AlignLeft));
        if (role != Qt::DisplayRole) return {};
        return editor(index.column()).text(lines[index.row()][field(index.column()).column]);
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
        if (orientation == Qt::Horizontal && role == Qt::DisplayRole) return field(section).caption;
        return {};
    }
    Qt::ItemFlags flags(const QModelIndex &index) const override {
        const Qt::ItemFlags flags = QAbstractTableModel::flags(index);
        return isOpen(index.column()) ? flags | Qt::ItemIsEditable : flags;
    }

    void fill(const QModelIndex &index, const Value &value) {
        Row &line = lines[index.row()];
        line.set(field(index.column()).column, value);
        if (spec.filled) spec.filled(desk, line, field(index.column()).column);
        emit dataChanged(this->index(index.row(), 0), this->index(index.row(), columnCount() - 1));
    }
    void insert(int at, const Row &line) {
        beginInsertRows({}, at, at);
        lines.insert(lines.begin() + at, line);
        endInsertRows();
    }
    void remove(int at) {
        beginRemoveRows({}, at, at);
        lines.erase(lines.begin() + at);
        endRemoveRows();
    }
    void replace(Rows all) {
        beginResetModel();
        lines = std::move(all);
        endResetModel();
    }
    void number() {
        if (spec.number.empty()) return;
        for (int i = 0; i < int(lines.size()); ++i) lines[i].set(spec.number, i + 1);
        if (!lines.empty()) emit dataChanged(index(0, 0), index(int(lines.size()) - 1, columnCount() - 1));
    }

    const Desk desk;
    const LinesSpec &spec;
    Rows lines;
    bool editing = false;
};

namespace {
/// Types into cells with the same editors, look-ups and tests as a form has.
class CellDelegate : public QStyledItemDelegate {
public:
    /// `next` goes to the following cell.
    CellDelegate(LineModel *model, std::function<void()> next)
        : QStyledItemDelegate(model)
        , m_model(model)
        , m_next(std::move(next)) {}

    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &,
                          const QModelIndex &index) const override {
        QWidget *editor = m_model->editor(index.column()).make();
        editor->setParent(parent);
        editor->setProperty("column", index.column());
        return editor;
    }
    void setEditorData(QWidget *editor, const QModelIndex &index) const override {
        m_model->editor(index.column())
            .put(editor, m_model->lines[index.row()][m_model->field(index.column()).column]);
    }
    void setModelData(QWidget *editor, QAbstractItemModel *, const QModelIndex &index) const override {
        const FieldEditor type = m_model->editor(index.column());
        if (const QString problem = type.problem(editor, false); !problem.isEmpty()) {
            // Said once the editor is gone: a message while it closes would close it twice.
            QMetaObject::invokeMethod(
                m_model, [this, problem] { m_model->desk.shop.messages.msgbox(problem); },
                Qt::QueuedConnection);
            return;
        }
        m_model->fill(index, type.value(editor));
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override {
        if (event->type() != QEvent::KeyPress) return QStyledItemDelegate::eventFilter(watched, event);
        const int key = static_cast<QKeyEvent *>(event)->key();
        if (key == Qt::Key_Return || key == Qt::Key_Enter) {
            emit commitData(static_cast<QWidget *>(watched));
            emit closeEditor(static_cast<QWidget *>(watched), NoHint);
            m_next();
            return true;
        }
        if (key == Qt::Key_F2) {
            const int column = watched->property("column").toInt();
            const FormField &field = m_model->field(column);
            auto *editor = static_cast<QWidget *>(watched);
            if (!field.picker.isEmpty())
                if (const auto chosen =
                        m_model->desk.open(field.picker, {m_model->editor(column).value(editor)}))
                    m_model->editor(column).put(editor, *chosen);
            return true;
        }
        return QStyledItemDelegate::eventFilter(watched, event);
    }

private:
    LineModel *m_model;
    std::function<void()> m_next;
};
}

LineGrid::LineGrid(const Desk &desk, const LinesSpec &spec, QWidget *parent) : QWidget(parent), m_spec(spec) {
    setObjectName("xbrowse1");
    m_model = new LineModel(desk.under(this), m_spec, this);
    m_view = new QTableView;
    m_view->setObjectName("grid1");
    m_view->setModel(m_model);
    m_view->setItemDelegate(new CellDelegate(m_model, [this] { goOn(); }));
    m_view->setAlternatingRowColors(true);
    m_view->setShowGrid(false);
    m_view->setEditTriggers(QAbstractItemView::AllEditTriggers);
    m_view->setTabKeyNavigation(true);
    m_view->verticalHeader()->hide();
    m_view->verticalHeader()->setDefaultSectionSize(px(38));
    m_view->horizontalHeader()->setHighlightSections(false);
    m_view->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    m_view->horizontalHeader()->setStretchLastSection(true);
    const int letter = fontMetrics().horizontalAdvance(u'0');
    for (int i = 0; i < int(m_spec.columns.size()); ++i)
        m_view->setColumnWidth(i, m_spec.columns[i].characters * letter + px(14));
    m_view->installEventFilter(this);
    connect(m_model, &LineModel::dataChanged, this, &LineGrid::edited);

    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(m_view, 1);
    auto *side = new QVBoxLayout;
    row->addLayout(side);
    const struct {
        const char *name, *chinese, *english, *icon;
        void (LineGrid::*press)();
    } buttons[] = {{"Scmdbtn1", "插入一行", "Insert a row", "add", &LineGrid::insertLine},
                   {"Scmdbtn2", "刪除一行", "Delete a row", "delete", &LineGrid::removeLine},
                   {"Scmdbtn3", "覆製一行", "Copy a row", "list", &LineGrid::copyLine}};
    for (const auto &each : buttons) {
        auto *button = new QToolButton;
        button->setObjectName(each.name);
        button->setText(text(each.chinese, each.english));
        button->setIcon(icon(each.icon));
        button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        button->setProperty("kind", "bar");
        button->setFixedSize(px(78), px(56));
        button->setFocusPolicy(Qt::NoFocus);
        connect(button, &QToolButton::clicked, this, each.press);
        side->addWidget(button);
        m_buttons.push_back(button);
    }
    side->addStretch();
}

const Rows &LineGrid::lines() const { return m_model->lines; }

void LineGrid::setLines(Rows lines) { m_model->replace(std::move(lines)); }

void LineGrid::setState(Editing state) {
    m_model->editing = state != Editing::Browsing;
    for (QWidget *button : m_buttons) button->setVisible(m_model->editing);
}

void LineGrid::startTyping() {
    if (m_model->lines.empty()) m_model->insert(0, m_model->desk.shop.store.blank(m_spec.table));
    m_model->number();
    m_view->setFocus();
    m_view->setCurrentIndex(m_model->index(0, 0));
}

void LineGrid::insertLine() {
    const int at = std::min(m_view->currentIndex().row() + 1, m_model->rowCount());
    m_model->insert(at, m_model->desk.shop.store.blank(m_spec.table));
    m_model->number();
    m_view->setFocus();
    m_view->setCurrentIndex(m_model->index(at, 0));
}

void LineGrid::removeLine() {
    const int at = m_view->currentIndex().row();
    if (at < 0) return;
    m_model->remove(at);
    if (m_model->desk.shop.settings.is(Setting::ui_grid_keep_line_no, '0')) m_model->number();
    m_view->setCurrentIndex(m_model->index(std::max(0, at - 1), 0));
    emit edited();
}

void LineGrid::copyLine() {
    const int at = m_view->currentIndex().row();
    if (at < 0) return;
    Row copy = m_model->desk.shop.store.blank(m_spec.table);
    copy.take(m_model->lines[at]);
    for (const schema::Field &field : schema::table(m_spec.table)->fields)
        if (field.type == schema::Type::Memo) copy.set(field.name, Value(QString()));
    m_model->insert(m_model->rowCount(), copy);
    m_model->number();
    m_view->setCurrentIndex(m_model->index(m_model->rowCount() - 1, 0));
    emit edited();
}

/// To the next cell that can be typed into.
void LineGrid::goOn() {
    int row = m_view->currentIndex().row(), column = m_view->currentIndex().column();
    do {
        if (++column < m_model->columnCount()) continue;
        column = 0;
        if (++row == m_model->rowCount()) {
            m_model->insert(row, m_model->desk.shop.store.blank(m_spec.table));
            m_model->number();
        }
    } while (!m_model->isOpen(column));
    m_view->setCurrentIndex(m_model->index(row, column));
}

bool LineGrid::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::KeyPress && m_model->editing) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        const bool last = m_view->currentIndex().row() == m_model->rowCount() - 1;
        if (key == Qt::Key_Return || key == Qt::Key_Enter) return goOn(), true;
        if (key == Qt::Key_Down && last) return insertLine(), true;
    }
    return QWidget::eventFilter(watched, event);
}

Rows readLines(Store &store, const LinesSpec &spec, const Value &key) {
    return store.read(QString("SELECT * FROM %1 WHERE %2=? ORDER BY %3")
                          .arg(QString::fromStdString(spec.table), QString::fromStdString(spec.link),
                               QString::fromStdString(spec.order)),
                      {key});
}

void storeLines(Store &store, const LinesSpec &spec, const Value &key, Rows &lines) {
    std::map<qint64, Row> stored;
    for (const Row &line : readLines(store, spec, key)) stored[line["id"].integer()] = line;
    for (Row &line : lines) {
        line.set(spec.link, key);
        const auto found = line.has("id") ? stored.find(line["id"].integer()) : stored.end();
        if (found == stored.end()) {
            store.insert(spec.table, line);
        } else {
            store.update(spec.table, found->second, line);
            stored.erase(found);
        }
    }
    for (const auto &[id, line] : stored) store.remove(spec.table, line);
}
