#include "framework/report_window.h"
#include "base/text.h"
#include "core/changelog.h"
#include "framework/report_panel.h"
#include "framework/theme.h"
#include <QCheckBox>
#include <QComboBox>
#include <QEvent>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

using namespace theme;

namespace {
bool isBegin(const FormField &field) { return field.column.starts_with("xbegin"); }
bool isEnd(const FormField &field) { return field.column.starts_with("xend"); }

QString shownIn(const QWidget *editor) {
    if (auto *line = qobject_cast<const QLineEdit *>(editor)) return line->text().trimmed();
    if (auto *list = qobject_cast<const QComboBox *>(editor)) return list->currentText();
    return {};
}
}

ReportWindow::ReportWindow(const Desk &desk, const ReportSpec &spec)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_spec(spec) {
    setObjectName(spec.name);
    setWindowTitle(spec.title);
    m_form = new Form(m_desk, spec.fields);
    m_form->setState(Editing::Changing);
    auto *panel = new ReportPanel(m_desk, spec.name);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(12), px(12), px(12));
    column->setSpacing(px(12));
    column->addWidget(label(spec.title, "title"));
    column->addWidget(m_form, 1);
    column->addWidget(panel);
    connect(panel, &ReportPanel::ordered, this, &ReportWindow::put);
    connect(panel, &ReportPanel::adjusting, this, &ReportWindow::adjust);
    connect(panel, &ReportPanel::left, this, [this] {
        m_desk.shop.log.insert(windowTitle(), text("離開列印", "Quit print"), "exitbtn", {});
        accept();
    });

    for (const FormField &field : m_spec.fields)
        if (QWidget *editor = isEnd(field) ? m_form->editor(field.column) : nullptr)
            editor->installEventFilter(this);
    fillRanges();
    if (m_spec.opened) m_spec.opened(*m_form, m_desk);
    m_desk.shop.log.insert(windowTitle(), text("進入處理", "Enter ther form"), "Form1", {});
    m_form->focusFirst();
}

void ReportWindow::fillRanges() {
    for (const FormField &field : m_spec.fields) {
        if (field.table.empty() || !(isBegin(field) || isEnd(field))) continue;
        const QString sql = QString("SELECT %1(%2) FROM %3")
                                .arg(isBegin(field) ? "min" : "max", QString::fromStdString(field.tableKey),
                                     QString::fromStdString(field.table));
        m_form->setValue(field.column, m_desk.shop.store.readValue(sql));
    }
}

/// A right click on the end of a range takes over its beginning.
bool ReportWindow::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::ContextMenu) return QDialog::eventFilter(watched, event);
    const std::string end = watched->objectName().toStdString();
    const auto field = std::ranges::find(m_spec.fields, end, &FormField::column);
    if (field == m_spec.fields.begin() || field == m_spec.fields.end()) return false;
    m_form->setValue(end, m_form->value(std::prev(field)->column));
    return true;
}

Row ReportWindow::chosen() const {
    std::vector<std::string> names;
    Values values;
    for (const FormField &field : m_spec.fields) {
        if (field.column.empty()) continue;
        names.push_back(field.column);
        values.push_back(m_form->value(field.column));
    }
    return {std::make_shared<const Columns>(std::move(names)), std::move(values)};
}

/// What was chosen, as a line for the head of the report.
QString ReportWindow::criteria() const {
    QStringList told;
    for (const FormField &field : m_spec.fields) {
        const QWidget *editor = m_form->editor(field.column);
        const auto *box = qobject_cast<const QCheckBox *>(editor);
        if (box && box->isChecked()) told << field.caption;
        if (const QString shown = shownIn(editor); !shown.isEmpty()) told << field.caption + ' ' + shown;
    }
    return told.join("  ").replace("  至 ", " 至 ");
}

void ReportWindow::put(const ReportOrder &order) {
    if (!m_form->check()) return;
    ReportData data{m_spec.layout, m_spec.columns, m_spec.groups, {}, {}, m_spec.title, criteria()};
    try {
        const Row choice = chosen();
        if (m_spec.rows) data.rows = m_spec.rows(m_desk, choice);
        if (m_spec.complete) m_spec.complete(m_desk, choice, data);
    } catch (const Refusal &refusal) {
        m_desk.shop.messages.msgbox(refusal.text());
        return;
    } catch (const std::exception &error) {
        m_desk.shop.messages.msgbox(text("W輸出不成功!", "WOutput failed! ") +
                                    QString::fromUtf8(error.what()));
        return;
    }
    xReport2(m_desk, std::move(data), order.output, order.range, order.exportScript, order.mayPrint);
}

/// The adjustment window also hears how the report looks as long as there is no layout file: a text to start
/// from.
void ReportWindow::adjust() {
    const QString adjuster = m_spec.adjuster.isEmpty() ? "Scr_" + m_spec.name : m_spec.adjuster;
    const QByteArray list = ReportLayout::listSource(m_spec.columns, m_spec.groups);
    m_desk.open(adjuster, {m_spec.name, m_spec.layout, QString::fromUtf8(list)});
}

void addReportWindow(WindowTable &windows, const ReportSpec &spec) {
    windows.add(spec.name, [spec](const Desk &desk, const Values &) -> std::optional<Value> {
        ReportWindow(desk, spec).exec();
        return std::nullopt;
    });
}

FormField field::from(const char *caption, const char *picker, const char *table, const char *column,
                      const char *name) {
    return lookup(caption, name, picker, table, column).keeping();
}
FormField field::upTo(const char *caption, const char *picker, const char *table, const char *column,
                      const char *name) {
    return from(caption, picker, table, column, name);
}
FormField field::fromDate(const char *caption, const char *table, const char *column, const char *name) {
    FormField field = date(caption, name).anyCode().keeping();
    field.table = table;
    field.tableKey = column;
    return field;
}
FormField field::upToDate(const char *caption, const char *table, const char *column, const char *name) {
    return fromDate(caption, table, column, name);
}
