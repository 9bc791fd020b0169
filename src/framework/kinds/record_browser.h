#pragma once
#include "framework/widgets/row_list.h"
#include <QWidget>

class Navigator;
class QLabel;
class QTableView;

/// All records of a table: a list of them, and the buttons that move in it.
class RecordBrowser : public QWidget {
    Q_OBJECT
public:
    /// `order` is a field, or "id" for records as they were added. `only` is an SQL condition.
    RecordBrowser(Shop &shop, std::string table, const std::string &order, std::vector<ListColumn> columns,
                  const QString &only = {});

    void reload(); ///< after a change
    /// Marks this record as the one in sight and tells its place; an empty row: there is none.
    void setCurrent(const Row &record);
    void
    move(const QString &button); ///< "topbtn", "backbtn", "nextbtn", "endbtn"; "browbtn" goes to the list

    // The records as they are stored now; an empty row when there is none.
    Row first() const { return outermost(true); }
    Row last() const { return outermost(false); }
    Row after(const Row &record) const { return neighbour(record, true); }
    bool lists(const Row &record) const;

signals:
    void pressed(const QString &button); ///< one of the buttons of move()
    void chosen(const Row &record);      ///< by a touch, a key or a button

private:
    QWidget *makePages();
    void scroll(int pages);
    void showPlace();
    Row outermost(bool first) const;
    Row neighbour(const Row &record, bool forward) const;

    Shop &m_shop;
    const std::string m_table;
    const QString m_only;
    const QStringList m_keys; ///< what the records are ordered by, ending with their number
    Row m_current;
    Navigator *m_navigator;
    RowList *m_list;
    QTableView *m_view;
    QLabel *m_place;
};
