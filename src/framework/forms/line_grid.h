#pragma once
#include "base/going.h"
#include "framework/forms/field_editor.h"
#include "framework/forms/form.h"
#include "framework/widgets/desk.h"
#include <QWidget>

class CellDelegate;
class LineModel;
class QTableView;

/// One column of a document's lines.
struct LineColumn {
    FormField field;
    int characters = 10; ///< width of the column, in letters
    /// A text that is shown instead of the field and never typed, such as a name looked up or a total.
    std::function<QString(const Shop &, const Row &line)> text = {};
    bool passed = false;       ///< seldom typed: Enter and Tab skip it, Shift+Tab and a touch don't
    bool passedFilled = false; ///< the same while something stands in it
    bool downward = false;     ///< Enter and Tab lead to the same column of the next line where one is listed
    QString search = {};       ///< window that a right click opens, as F2 does the picker
    bool asks = false;         ///< F2, a double click and a right click call LineGrid::asked
    bool confirms = false;     ///< LineGrid::filled hears of what is typed also when the value stays the same
};

/// The lines of a document, as data. Without a table they are free rows, to be ticked or completed in a
/// dialog:
///     auto *grid = dialog.add(new LineGrid(dialog.desk, {.columns = {{check("選擇", "chosen")}, ...}}), 1);
struct LinesSpec {
    std::string table = {};
    std::string link = {};  ///< field that repeats the document's key
    std::string order = {}; ///< of the lines; a column list
    std::vector<LineColumn> columns;
    std::string number = {}; ///< field that counts the lines 1, 2, 3 ...
    bool fixed = false;      ///< lines are only changed, never added or removed
};

/// A grid in which lines are typed. Enter goes to the next cell and, after the last one, begins a new line.
/// F2, a double click or the small button of a cell opens its picker.
class LineGrid : public QWidget {
    Q_OBJECT
public:
    LineGrid(const Desk &desk, const LinesSpec &spec, QWidget *parent = nullptr);

    /// Called when a cell was filled, to work out what follows from it. A Refusal is told, and the cell stays
    /// open.
    std::function<void(Row &line, const std::string &column)> filled;

    /// Called for each line that the user adds, to fill in what it begins with.
    std::function<void(Row &line)> added;

    /// The user asked for more about a cell of the current line, in a column that `asks`.
    std::function<void(const std::string &column)> asked;

    const Rows &lines() const;
    void setLines(Rows lines);
    bool isNew(const Row &line) const; ///< nothing was typed into it yet
    int current() const;               ///< line with the mark, -1 when there is none
    void setLine(int at, const Row &line);
    /// Ticks this column in all lines, or in none when the first line is ticked.
    void tickAll(const std::string &column);
    void setState(Editing state);
    void startTyping(); ///< in the first cell; an empty document gets its first line
    /// Takes over the cell that is still being typed. False when it can't be taken, which the user was told.
    bool finish();

signals:
    void edited(); ///< by the user or by the program, while the document is written

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    QWidget *makeButtons();
    void insertLine();
    void removeLine();
    void copyLine();
    void appendLine();
    Row newLine() const;
    void ask(const QModelIndex &cell);
    void go(int direction);

    const LinesSpec m_spec;
    LineModel *m_model;
    QTableView *m_view;
    CellDelegate *m_cells;
    QWidget *m_buttons;
};

/// Writes the lines of a document in place of those that are `stored`. Inside write(). Throws Stopped when
/// `going` has stopped it.
void storeLines(Store &store, const LinesSpec &spec, const Value &key, Rows &lines, const Rows &stored,
                const Going &going = {});
/// The lines of a document in their order.
Rows readLines(Store &store, const LinesSpec &spec, const Value &key);
/// Applies the changes between the lines as they were `read` and as they were `typed` to the lines that
/// another station has `stored` since.
Rows mergeLines(const Rows &read, const Rows &typed, const Rows &stored);
