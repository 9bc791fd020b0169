#pragma once
#include "core/numbers.h"
#include "core/server_tables.h"
#include "framework/forms/form.h"
#include "framework/forms/keypad.h"
#include "framework/forms/line_grid.h"
#include "framework/kinds/record_browser.h"
#include "framework/widgets/command_bar.h"
#include "framework/widgets/window_habits.h"
#include <QDialog>

class QLabel;
class QToolButton;
class RecordWindow;

/// A button of the window's own, beside the title.
struct RecordButton {
    enum When { Always, Browsing, Editing };

    const char *name;
    QString caption;                           ///< "複製&Q" answers to Alt+Q
    std::function<void(RecordWindow &)> press; ///< a Refusal that it throws is told to the user
    When when = Always;
    std::function<bool(const Shop &)> condition = {}; ///< the button exists only when this holds
    QString tip = {};
};

/// Numbers that new documents get by themselves, unless the shop's settings leave them to the user: the next
/// one is shown while the document is written, and the save takes it.
struct DocumentSeries {
    Document document;
    std::string date; ///< field that the number may follow; give it a value in `fresh`
};

/// A window that maintains the records of one table, as data. See src/inventory/warehouse.cpp for a whole
/// one. With lines it is a document window: header and lines are stored together. See src/setup/phrases.cpp,
/// and src/inventory/purchase.cpp for one with look-ups, totals and a number of its own.
struct RecordSpec {
    QString name; ///< of the window and of its script
    QString title;
    std::string table, key;
    std::string order = {}; ///< of the records; empty: by key, "id": as they were added
    QString only = {};      ///< SQL condition; the window doesn't know the other records
    std::vector<FormField> fields;
    std::vector<ListColumn> list; ///< beside the form
    QString query = {};           ///< dialog of the query button; answers the key to go to
    QString print = {};           ///< window of the print button; opened with the key
    QString browse = {};          ///< window of the browse button, which answers like the query
    QString keyMissing = {};      ///< message when a record without a key is saved
    std::optional<LinesSpec> lines = {};
    std::optional<DocumentSeries> series = {};
    std::optional<KeypadSpec> keypad = {}; ///< in place of the list while a record is typed
    bool blankKey = false;                 ///< one record may go without a key
    bool everybody = false;                ///< everybody may use all buttons except the one that adjusts
    /// Asks the questions of a document window: "確定刪除本筆資料", and "是否繼續" after every new record but
    /// never after an edit.
    bool document = false;
    bool logsSave = false;  ///< the change log notes each save, as COMMIT or REVERT
    std::string start = {}; ///< field that editing begins with and F7 goes to; empty: the first
    std::vector<RecordButton> buttons = {};

    // Hooks. A Refusal that they throw is told to the user, and what was typed stays.
    std::function<void(RecordWindow &)> opened = {};             ///< a Refusal keeps the window closed
    std::function<void(RecordWindow &, Row &)> fresh = {};       ///< values of a new record
    std::function<void(RecordWindow &)> adding = {};             ///< the new record can be typed
    std::function<void(RecordWindow &)> editing = {};            ///< a stored one can be typed
    std::function<void(RecordWindow &, const Row &)> shown = {}; ///< another record is on the form
    /// Called when a field was left with a new value.
    std::function<void(RecordWindow &, const std::string &column)> filled = {};
    /// The user has added a line, which begins with what this fills in.
    std::function<void(RecordWindow &, Row &line)> lineAdded = {};
    /// A cell of a line was filled. What is refused stays open.
    std::function<void(RecordWindow &, Row &line, const std::string &column)> lineFilled = {};
    /// Called when the user asks for more about a cell, see LineColumn::asks and changeLine().
    std::function<void(RecordWindow &, const std::string &column)> lineAsked = {};
    std::function<void(RecordWindow &)> linesChanged = {}; ///< the place for totals
    /// May ask the user and complete the record; false goes on editing.
    std::function<bool(RecordWindow &, Row &)> beforeSave = {};
    /// Called inside the transaction, before the record is written and after a new one has taken its number.
    /// `before` is the record as the store holds it now, empty for a new one; `lines` are those of a
    /// document.
    std::function<void(RecordWindow &, const Row &before, Row &after, Rows &lines)> inSave = {};
    std::function<bool(RecordWindow &, const Row &)> beforeDelete = {};
    /// Gives what is asked before a record is deleted; an empty text for the usual question.
    std::function<QString(RecordWindow &, const Row &)> deleteQuestion = {};
    /// Called inside the transaction, with the record as the store holds it now. Its lines are still there.
    std::function<void(RecordWindow &, const Row &)> inDelete = {};

    Adjustment adjustment = {};
    /// Tables that this window, its look-ups and the windows that it opens find on the SQL Server instead.
    std::vector<ServerTable> onServer = {};
    WindowHabits habits = {};
};

class RecordWindow : public QDialog {
    Q_OBJECT
public:
    RecordWindow(const Desk &desk, const RecordSpec &spec, const Values &arguments = {});

    Form &form() { return *m_form; }
    LineGrid *lines() { return m_lines; } ///< nullptr without lines
    CommandBar &commands() { return *m_commands; }
    Shop &shop() { return m_desk.shop; }
    const Desk &desk() const { return m_desk; }
    const Values &arguments() const { return m_arguments; } ///< that the window was opened with
    const Row &record() const { return m_record; }          ///< as stored; empty when there is none
    /// The lines that the store holds now, for hooks that take back what a document has moved. None for an
    /// empty record.
    Rows storedLines(const Row &record);
    Editing state() const { return m_form->state(); }
    /// The whole record as it stands now, with the fields that the form doesn't show.
    Row draft() const;
    void setDraft(const Row &record);
    /// Hands over the current line, if there is one. Changes count only while the document is written.
    void changeLine(const std::function<void(Row &)> &change);

    void press(const QString &button);
    bool goTo(const Value &key); ///< false when there is no such record
    void refresh();              ///< reads the list and the record again
    using QDialog::show;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void reject() override; ///< Esc leaves only a window in which nothing is being typed

private:
    QWidget *makeMain();
    QWidget *makeTitle();
    void makeLines();
    void setState(Editing state);
    void add();
    void edit();
    void save();
    bool mayDiscard();
    void undo();
    void erase();
    void ask(const QString &window);
    void adjust();
    void show(const Row &record);
    bool numbersItself() const;
    QString nextNumber(const Row &document);
    QDate dayOf(const Row &document) const; ///< the day that the document's number depends on
    Row store(Row after, const Going &going);
    Row rebase(Row &typed);
    void meetOtherStation(const Row &typed);
    void log(const QString &control, const QString &action);
    void logSave(const Row &record, const char *result);

    Desk m_desk;
    const RecordSpec m_spec;
    const Values m_arguments;
    CommandBar *m_commands;
    RecordBrowser *m_records;
    Form *m_form;
    LineGrid *m_lines = nullptr;
    Keypad *m_keypad = nullptr;
    QLabel *m_state;
    std::vector<std::pair<QToolButton *, RecordButton::When>> m_buttons;
    Row m_record, m_draft;
    Rows m_recordLines; ///< as stored
};

/// Adds a record window to the table of windows.
void addRecordWindow(WindowTable &windows, const RecordSpec &spec);
