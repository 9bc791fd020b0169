#pragma once
#include "framework/paper/report_print.h"
#include <QDialog>

class ButtonRow;
class QGridLayout;
class QLineEdit;
class QRadioButton;
struct Shop;

/// "5-9", "20 - 5" or "5-" as typed; what is missing is 0.
PageRange typedRange(const QString &text);
/// The range as the preview takes it: from page 1, one page when there is no end, in order.
PageRange orderedRange(PageRange range);

/// What the dialogs for printing and converting share: a panel with the choice between all pages and some,
/// and buttons below it.
class PagesDialog : public QDialog {
public:
    QString pages() const; ///< as typed; empty for the whole report

protected:
    PagesDialog(const Shop &shop, const QString &somePages, QWidget *parent);
    /// Takes three rows and two columns of the panel.
    void placeChoice(int row, int column, const QString &hint);

    QGridLayout *m_grid;
    ButtonRow *m_buttons;
    QRadioButton *m_all, *m_some;
    QLineEdit *m_range;
};

/// Which pages shall be printed? Closing the window by its frame means all of them, Esc and "取消列印" none.
class PageRangeDialog : public PagesDialog {
    Q_OBJECT
public:
    PageRangeDialog(const Shop &shop, const QString &title, QWidget *parent);
    /// Asks. Nothing when printing was refused; the range is as typed.
    static std::optional<PageRange> ask(const Shop &shop, const QString &title, QWidget *parent);
    PageRange range() const;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    bool m_closed = false;
};
