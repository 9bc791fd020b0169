#pragma once
#include "framework/forms/dialog.h"
#include "framework/widgets/row_list.h"

class QComboBox;
class QLineEdit;
class QTableView;

/// A list from which one row is chosen, as data. See src/inventory/warehouse.cpp.
struct PickerSpec {
    enum Touch { AnyCell, KeyCell, KeyAndName, Double }; ///< which touch chooses; OK and Enter always do
    enum Cancel { AnswersEmpty, AnswersNothing };        ///< a look-up field is emptied, or keeps its text

    QString name;
    QString title;
    std::string key;                 ///< field that is answered
    std::vector<ListColumn> columns; ///< the first one is the key cell
    std::string view = {};           ///< rows from the typed value on
    /// Gives the rows for the window's arguments, in place of a view.
    std::function<Rows(const Desk &, const Values &arguments)> rows = {};
    Touch touch = AnyCell;
    Cancel cancel = AnswersEmpty;
    bool canCancel = true;
    QString nothing = {}; ///< message in place of an empty list
    /// Shows the value that it was opened with above the list, which begins at its row.
    QString startCaption = {};
    /// Columns that the user may sort by and then search in. Only for `rows`, not for a view.
    std::vector<std::string> sorts = {};
    QString script = {}; ///< a script shared with other windows; empty: its own
};

class Picker : public Dialog {
public:
    Picker(const Desk &opener, const PickerSpec &spec, const Value &start = {});
    RowList &list() { return *m_list; }
    /// Waits for the choice.
    std::optional<Row> choose();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *makeSearch();
    int firstChoice() const;
    void sort();
    void search();

    const PickerSpec m_spec;
    const Value m_start;
    RowList *m_list;
    QTableView *m_view;
    QComboBox *m_order = nullptr;
    QLineEdit *m_search = nullptr;
};

/// Lets the user choose one of these rows; gives its key or what a cancelled picker answers.
std::optional<Value> pick(const Desk &desk, const PickerSpec &spec, Rows rows);
/// Lets the user choose among the records for which this SQL condition holds, listed by their key.
std::optional<Value> pick(const Desk &desk, const PickerSpec &spec, std::string_view table,
                          const QString &condition, const Values &values);
void addPicker(WindowTable &windows, const PickerSpec &spec);
