#pragma once
#include "framework/desk.h"
#include "framework/fieldeditor.h"
#include "framework/form.h"
#include <QWidget>

class LineModel;
class QTableView;

/// One column of a document's lines.
struct LineColumn {
    FormField field;
    int characters = 10; ///< width of the column, in letters
};

/// The lines of a document, as data.
struct LinesSpec {
    std::string table;
    std::string link;  ///< field that repeats the document's key
    std::string order; ///< of the lines; a column list
    std::vector<LineColumn> columns;
    std::string number = {}; ///< field that counts the lines 1, 2, 3 ...
    /// A cell was filled: the place for amounts and names that follow from it.
    std::function<void(const Desk &, Row &line, const std::string &column)> filled = {};
};

/// A grid in which lines are typed. Enter goes to the next cell and, behind the last one, begins a new line.
class LineGrid : public QWidget {
    Q_OBJECT
public:
    LineGrid(const Desk &desk, const LinesSpec &spec, QWidget *parent = nullptr);

    const Rows &lines() const;
    void setLines(Rows lines);
    void setState(Editing state);
    void startTyping(); ///< in the first cell; an empty document gets its first line

signals:
    void edited();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void insertLine();
    void removeLine();
    void copyLine();
    void goOn();

    const LinesSpec m_spec;
    LineModel *m_model;
    QTableView *m_view;
    std::vector<QWidget *> m_buttons;
};

/// Writes the lines of a document in place of the stored ones. Inside write().
void storeLines(Store &store, const LinesSpec &spec, const Value &key, Rows &lines);
/// The lines of a document in their order.
Rows readLines(Store &store, const LinesSpec &spec, const Value &key);
