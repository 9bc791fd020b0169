/*
 * Runs a report window from its ReportSpec: the user fills in fields and the panel orders the
 * output. Without a list, put() searches anew for each order; with one, load() fills the list and
 * put() prints those rows with the choice that found them, kept in m_listed. dataFor() makes the
 * description without rows, and put(), putEach() and sample() fill it in. Searching and printing
 * run inside attempt(), so the code below throws a Refusal where it has something to tell the
 * user.
 */
#include "framework/printing/report_window.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/change_log.h"
#include "core/enough_memory.h"
#include "framework/forms/dialog.h"
#include "framework/forms/name_check.h"
#include "framework/paper/layout_file.h"
#include "framework/printing/report_panel.h"
#include "framework/widgets/finish_window.h"
#include "framework/widgets/option_group.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScopeGuard>
#include <QTableView>
#include <QToolButton>
#include <QVBoxLayout>

using namespace theme;

namespace {
// Gives an empty text for other editors, and also for null, which qobject_cast passes through.
// criteria() relies on that for fields without an editor.
QString shownIn(const QWidget *editor) {
    if (auto *line = qobject_cast<const QLineEdit *>(editor)) return line->text().trimmed();
    if (auto *list = qobject_cast<const QComboBox *>(editor)) return list->currentText();
    return {};
}

/// Hears F4 in any window for as long as it lives.
struct StopKey : QObject {
    // A filter on the application sees the events of all its windows. Qt takes it off again when
    // this object is destroyed.
    StopKey() { qApp->installEventFilter(this); }
    bool eventFilter(QObject *, QEvent *event) override {
        if (event->type() == QEvent::KeyPress && static_cast<QKeyEvent *>(event)->key() == Qt::Key_F4)
            pressed = true;
        // False lets the key go on to its window; the filter only notes it.
        return false;
    }
    bool pressed = false;
};
}

// The layout is set first, so that `change` may still replace it.
void ReportFace::putOn(ReportData &data) const {
    data.layout = layout;
    if (change) change(data);
}

ReportWindow::ReportWindow(const Desk &desk, const ReportSpec &spec, const Values &arguments)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_spec(spec) {
    setObjectName(spec.name);
    setWindowTitle(spec.title);
    m_form = new Form(m_desk, spec.fields);
    m_form->setState(Editing::Changing);
    auto *panel = spec.byRights ? new ReportPanel(m_desk, spec.name, m_desk.shop.session.rights)
                                : new ReportPanel(m_desk, spec.name);
    if (spec.labels) panel->hideFileButtons();
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(12), px(12), px(12));
    column->setSpacing(px(12));
    auto *head = new QHBoxLayout;
    head->addWidget(label(spec.title, "title"), 1);
    head->addWidget(keyboardButton(m_desk.shop));
    column->addLayout(head);
    column->addWidget(m_form, spec.list.empty() ? 1 : 0);
    if (!spec.list.empty()) column->addWidget(makeList(), 1);
    if (!spec.buttons.empty()) column->addWidget(makeButtons());
    column->addWidget(panel);
    connect(panel, &ReportPanel::ordered, this, &ReportWindow::put);
    connect(panel, &ReportPanel::adjusting, this, &ReportWindow::adjust);
    connect(panel, &ReportPanel::left, this, [this] {
        m_desk.shop.log.insert(windowTitle(), text("離開列印", "Quit print"), "exitbtn", {});
        accept();
    });

    // These boxes are never shown and only hold a state. They must exist before the first call of
    // choice(), because chosen() finds each by its object name and uses it without a check.
    for (const std::string &name : spec.switches) {
        auto *box = new QCheckBox(this);
        box->setObjectName(QString::fromStdString(name));
        box->hide();
    }
    // Runs before the first choice is taken, so that the start values belong to it.
    if (m_spec.opened) m_spec.opened(*m_form, m_desk, arguments);
    if (m_list) {
        // Rows listed at the start count as found by the start values, so the window doesn't ask
        // for loading until a field changes.
        if (m_list->size() > 0) m_listed = choice();
        // Changes made before this point went unheard, which is why showNextStep() is called once
        // by hand below.
        connect(m_form, &Form::edited, this, &ReportWindow::showNextStep);
        connect(m_list, &RowList::modelReset, this, &ReportWindow::showNextStep);
        showNextStep();
    }
    finishWindow(m_desk, *this, spec.list.empty() ? WindowSize::Own : WindowSize::Full);
    m_form->focusFirst();
}

// Sets m_list, which the other methods take as the sign that this window lists its rows.
// showNextStep() finds the first button by its object name "load".
QWidget *ReportWindow::makeList() {
    m_list = new RowList(m_desk.shop, m_spec.list, this);
    auto *view = makeListView(m_list);
    view->setObjectName("xbrowse1");
    auto *buttons = new ButtonRow;
    buttons->add("資料代入(&L)", "&Load", [this] { load(); })->setObjectName("load");
    // m_listed stays as it is; the empty list alone makes showNextStep() point to loading again.
    buttons->add(m_spec.listing.clear, "Clea&r", [this] { m_list->setRows({}); })->setObjectName("clear");
    buttons->stretch();
    addPagingButtons(*buttons, view);
    if (m_spec.listing.atStart) m_list->setRows(m_spec.listing.atStart(m_desk));
    auto *list = new QWidget;
    auto *column = new QVBoxLayout(list);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(8));
    column->addWidget(buttons);
    column->addWidget(view, 1);
    return list;
}

QWidget *ReportWindow::makeButtons() {
    auto *buttons = new ButtonRow;
    buttons->stretch();
    for (const ReportButton &button : m_spec.buttons) {
        // The reference stays good because it leads into m_spec, the window's own constant copy,
        // and not into the caller's spec.
        const auto press = [this, &button] {
            // The button gets the fields as they stand now, not the choice behind the listed rows,
            // and without the switches.
            if (m_form->check()) attempt(m_desk.shop, [&] { button.press(m_desk, m_form->values()); });
        };
        buttons->add(button.chinese, button.english, press)->setObjectName(button.name);
    }
    return buttons;
}

// The values of the form, with each switch added under its own name as true or false.
Row ReportWindow::chosen() const {
    Row switches = blankRow(m_spec.switches);
    for (const std::string &name : m_spec.switches)
        switches.set(name, findChild<QCheckBox *>(QString::fromStdString(name))->isChecked());
    return joined(m_form->values(), switches);
}

// With loaded rows this is the choice that found them, so the head of a report fits its rows. If
// the user loads May, then types June and prints, the report still says May.
ReportWindow::Choice ReportWindow::choice() const { return m_listed.value_or(Choice{chosen(), criteria()}); }

/// The filled button is the one that lists, as long as the rows aren't those that the fields ask for.
void ReportWindow::showNextStep() {
    // The comparison is by the words of criteria(). A switch isn't part of them, so switching one
    // doesn't make the rows count as outdated.
    const bool lists = m_list->size() == 0 || (m_listed && m_listed->criteria != criteria());
    mark(findChild<QPushButton *>("load"), "kind", lists ? "main" : "");
    auto *preview = findChild<QToolButton *>("prvbtn");
    mark(preview, "accent", lists ? "" : "main");
    preview->setIcon(icon("look", lists ? "ink" : "paper"));
}

void ReportWindow::load() {
    if (!m_form->check()) return;
    const auto read = [this] {
        const Choice now{chosen(), criteria()};
        std::optional<Rows> found = search(now.values);
        if (!found) return;
        // Thrown before anything is changed, so the earlier rows and their choice stay. A quiet
        // window, or one that takes nothing, goes on and empties its list.
        if (found->empty() && !m_spec.quiet && !m_spec.listing.takesNothing)
            throw Refusal(text("S查無資料", "SNothing found"));
        // Must come before setRows(): the reset of the list runs showNextStep(), which compares
        // m_listed with the fields.
        m_listed = now;
        m_list->setRows(std::move(*found));
    };
    attempt(m_desk.shop, read, outputFailed());
}

/// Nothing when the user stopped it.
std::optional<Rows> ReportWindow::search(const Row &chosen) const {
    if (m_spec.rows.atOnce) return m_spec.rows.atOnce(m_desk, chosen);
    // No rows is not the same as nothing here: put() goes on with an empty result, and `complete`
    // may then supply the rows.
    if (!m_spec.rows.slowly) return Rows();
    Rows found;
    const QString busy = text("報表資料整理中,請稍後!....", "Report data compilation, please wait!....");
    const bool whole = withProgress(m_desk.parent, busy, [&](const Going &going) {
        // Once false it stays false, because the && below then no longer asks `going`. A search
        // that goes on reporting can't undo the stop.
        bool goesOn = true;
        const auto report = [&](double part) {
            refuseTooMuch();
            return goesOn = goesOn && going(part);
        };
        try {
            found = m_spec.rows.slowly(m_desk, chosen, report);
        } catch (const Refusal &) { // half of the rows may be none
            if (goesOn) throw;
        }
        return goesOn;
    });
    // After a stop the rows found so far are dropped, since they may be incomplete.
    return whole ? std::optional(std::move(found)) : std::nullopt;
}

/// What was chosen, as a line for the head of the report.
QString ReportWindow::criteria() const {
    QStringList told;
    QString section; // speaks for options that have no caption of their own
    for (const FormField &field : m_spec.fields) {
        // Lasts until the next section, so an option group without a caption is told with the
        // caption of the section it stands in.
        if (field.kind == FormField::Section) section = field.caption;
        const QWidget *editor = m_form->editor(field.column);
        const auto *box = qobject_cast<const QCheckBox *>(editor);
        // A box that isn't ticked leaves no words.
        if (box && box->isChecked()) told << field.caption;
        if (const auto *group = qobject_cast<const OptionGroup *>(editor)) {
            const auto option =
                std::ranges::find(field.choices, group->value(), &std::pair<QString, QString>::first);
            const QString caption = field.caption.isEmpty() ? section : field.caption;
            if (option != field.choices.end()) told << caption + ' ' + option->second;
        }
        const QString shown = shownIn(editor);
        // A blank start of a range is named too, or its end would seem to belong to another field.
        if (!shown.isEmpty())
            told << field.caption + ' ' + shown;
        else if (editor && field.range == FormField::Begin)
            told << field.caption + text(field.kind == FormField::Date ? " 最早" : " 最前", " the first");
    }
    // Two spaces part the fields, but a range should read as one. "日期 0501" and "至 0531" are
    // joined to "日期 0501  至 0531" and become "日期 0501 至 0531".
    return told.join("  ").replace("  至 ", " 至 ");
}

void ReportWindow::put(const ReportOrder &order) {
    if (!m_form->check() || (m_spec.quiet && m_list->size() == 0)) return;
    const auto make = [&] {
        const Choice chosen = choice();
        if (m_list && m_list->size() == 0) throw Refusal(text("S明細無資料", "SThe list is empty"));
        ReportData data = dataFor(chosen);
        // With the field onlycolumns nobody sees more than the report's own columns. A search for very many
        // rows may then leave out the other fields.
        const bool onlyColumns = order.output != ReportOutput::Export && !m_spec.columns.empty() &&
                                 !hasLayout(m_desk.shop, data.layout);
        // Listed rows are printed as they are, without a new search.
        std::optional<Rows> rows = m_list        ? m_list->rows()
                                   : onlyColumns ? search(joined(chosen.values, {{"onlycolumns", true}}))
                                                 : search(chosen.values);
        if (rows && m_spec.labels) rows = m_spec.labels(m_desk, chosen.values, std::move(*rows));
        // Ends without a message when the user stopped the search or no labels are wanted. Other
        // empty results go on, because `complete` or xReport2() has to deal with them.
        if (!rows || (m_spec.labels && rows->empty())) return;
        data.rows = std::move(*rows);
        // `complete` isn't called for such reports; `each` has to do its work for every subject.
        if (m_spec.each) return putEach(std::move(data), order);
        if (m_spec.complete) m_spec.complete(m_desk, chosen.values, data);
        xReport2(m_desk, std::move(data), order.output, m_spec.labels ? PageRange() : order.range,
                 order.exportScript, order.mayPrint);
    };
    attempt(m_desk.shop, make, outputFailed());
}

void ReportWindow::putEach(ReportData all, const ReportOrder &order) {
    StopKey stop;
    // The rows are moved out, so that each copy of `all` below starts without rows and carries
    // only the description.
    const Rows subjects = std::exchange(all.rows, {});
    int made = 0, missed = 0;
    PageRange range = order.range;
    range.missed = &missed; // the statements have different lengths
    setEnabled(false);      // nothing but the key may be pressed between two reports
    // Also runs when F4 returns early or a report throws, so the window can't stay disabled.
    const QScopeGuard enable([this] { setEnabled(true); });
    for (const Row &subject : subjects) {
        ReportData data = all;
        m_spec.each(m_desk, all.values, subject, data);
        // Lets a waiting key press reach StopKey. Without it F4 might not be noticed before the
        // next report goes out.
        QCoreApplication::processEvents();
        if (stop.pressed) return;
        if (data.rows.empty()) continue;
        ++made;
        setEnabled(true); // or the preview would be disabled too
        xReport2(m_desk, std::move(data), order.output, range, order.exportScript, order.mayPrint);
        setEnabled(false);
    }
    // Tells the user only if no report had a page in the range. With statements of 1, 2 and 5
    // pages, the range 4-6 is missed by 2 of 3 and nothing is said; 7-9 is missed by all 3 and is
    // refused.
    if (missed > 0 && missed == made)
        throw Refusal(text("S沒有第 %1-%2 頁", "SThere are no pages %1-%2").arg(range.first).arg(range.last));
}

/// Without rows.
ReportData ReportWindow::dataFor(const Choice &choice) const {
    // The values go by position. The empty braces in fourth place are the rows.
    ReportData data{m_spec.layout, m_spec.columns, m_spec.groups,   {},
                    choice.values, m_spec.title,   choice.criteria, m_spec.costs};
    const qint64 face = m_spec.face ? m_spec.face(choice.values) : 0;
    // Number 1 is faces[0] and 2 is faces[1]; 0 keeps the usual layout. at() throws for a number
    // beyond the last face.
    if (face > 0) m_spec.faces.at(size_t(face - 1)).putOn(data);
    return data;
}

ReportData ReportWindow::sample() const {
    ReportData data = dataFor(choice());
    if (m_spec.labels) return data; // finding the rows of labels would ask the user questions
    const Row choice = data.values;
    // Without a search function an empty result is normal, and `complete` must still run. With
    // one, it means that there is nothing to show, and `complete` is left out.
    const bool completeFindsRows = !m_spec.rows.atOnce && !m_spec.rows.slowly;
    try {
        // A search that the user stopped counts as one without rows.
        Rows rows = m_list ? m_list->rows() : search(choice).value_or(Rows());
        if (m_spec.each) {
            // Stops at the first subject whose report gets rows, as one report is enough to try a
            // layout.
            for (size_t i = 0; i < rows.size() && data.rows.empty(); ++i)
                m_spec.each(m_desk, choice, rows[i], data);
        } else if (!rows.empty() || completeFindsRows) {
            data.rows = std::move(rows);
            if (m_spec.complete) m_spec.complete(m_desk, choice, data);
        }
    } catch (const Refusal &) { // nothing to print for this choice
        // `complete` or `each` may have thrown after rows were already put in.
        data.rows.clear();
    }
    return data;
}

// Starts from the usual columns and groups and lets a face with this layout change them. An
// unknown name therefore gives the usual list.
QString ReportWindow::listFor(const QString &layout) const {
    ReportData list{.layout = m_spec.layout, .columns = m_spec.columns, .groups = m_spec.groups};
    for (const ReportFace &face : m_spec.faces)
        if (!face.layout.compare(layout, Qt::CaseInsensitive)) face.putOn(list);
    return QString::fromUtf8(ReportLayout::listSource(list.columns, list.groups));
}

void ReportWindow::adjust() {
    // The window's name comes first, then the usual layout, then those of the faces in their
    // order, so face 1 is the third argument.
    Values arguments{m_spec.name, m_spec.layout};
    for (const ReportFace &face : m_spec.faces) arguments.push_back(face.layout);
    m_desk.open("Scr_" + m_spec.name, arguments);
}

void addReportWindow(WindowTable &windows, const ReportSpec &spec) {
    checkLookups(spec.name, spec.fields);
    mentionPickers(windows, spec.fields);
    // The spec is captured by value, because the window may be opened long after the caller's own
    // is gone.
    const auto show = [spec](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        // A new copy for each opening, so that the changes of `adapt` don't add up from one to the
        // next.
        ReportSpec adapted = spec;
        if (spec.adapt) spec.adapt(desk.shop, adapted);
        ReportWindow(desk, adapted, arguments).exec();
        return std::nullopt;
    };
    windows.add(spec.name, show, spec.adjustment);
}
