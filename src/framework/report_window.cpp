/*
 * Shows a dialog for one report: a form for the choices above a panel with the output commands.
 * The panel's signals drive everything: put() checks the form, gathers rows through the functions
 * in the spec and hands them to xReport2, while adjust() opens the window for changing the layout.
 * addReportWindow() registers a spec under its name, so that a window is built each time the
 * report is opened.
 */
#include "framework/report_window.h"
#include "base/text.h"
#include "core/changelog.h"
#include "framework/finishwindow.h"
#include "framework/report_panel.h"
#include "framework/theme.h"
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

using namespace theme;

namespace {
// Editors of other kinds, and a null pointer, give an empty text, which criteria() leaves out.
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

    // The form and the panel's connections exist by now, so this optional step can work on the
    // fields before the focus is set.
    if (m_spec.opened) m_spec.opened(*m_form, m_desk);
    finishWindow(m_desk, *this);
    m_form->focusFirst();
}

/// What was chosen, as a line for the head of the report.
QString ReportWindow::criteria() const {
    QStringList told;
    for (const FormField &field : m_spec.fields) {
        const QWidget *editor = m_form->editor(field.column);
        const auto *box = qobject_cast<const QCheckBox *>(editor);
        // A ticked box is told by its caption alone; one that isn't ticked adds nothing.
        if (box && box->isChecked()) told << field.caption;
        if (const QString shown = shownIn(editor); !shown.isEmpty()) told << field.caption + ' ' + shown;
    }
    // A field captioned "至" continues the one before it, so the double space between them shrinks:
    // "編號 100  至 200" becomes "編號 100 至 200".
    return told.join("  ").replace("  至 ", " 至 ");
}

void ReportWindow::put(const ReportOrder &order) {
    if (!m_form->check()) return;
    ReportData data{m_spec.layout, m_spec.columns, m_spec.groups, {}, {}, m_spec.title, criteria()};
    try {
        const Row choice = m_form->values();
        if (m_spec.rows) data.rows = m_spec.rows(m_desk, choice);
        // Runs after the rows are read and gets them within the data. Both functions are optional;
        // without the first one the rows stay empty.
        if (m_spec.complete) m_spec.complete(m_desk, choice, data);
    } catch (const Refusal &refusal) {
        // A refusal is shown in its own words, without the text about failed output that other
        // exceptions get.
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
    // The spec is captured by value, because the function is kept and called after the caller's
    // reference may have ended.
    windows.add(spec.name, [spec](const Desk &desk, const Values &) -> std::optional<Value> {
        ReportWindow(desk, spec).exec();
        return std::nullopt;
    });
}
