#pragma once
#include "framework/paper/report_print.h"
#include <QDialog>

class QLineEdit;
class QRadioButton;

/// "5-9", "20 - 5" or "5-" as typed; what is missing is 0.
PageRange typedRange(const QString &text);
/// The range as the preview takes it: from page 1, one page when there is no end, in order.
PageRange orderedRange(PageRange range);

/// For the field of an option: an option chosen with the arrow keys takes the focus right after it is chosen.
void focusLater(QWidget *widget);

/// Which pages shall be printed? Closing the window by its frame means all of them, Esc and "取消列印" none.
class PageRangeDialog : public QDialog {
    Q_OBJECT
public:
    PageRangeDialog(const QString &title, QWidget *parent);
    /// Asks. Nothing when printing was refused; the range is as typed.
    static std::optional<PageRange> ask(const QString &title, QWidget *parent);
    PageRange range() const;

protected:
    void closeEvent(QCloseEvent *event) override;

private:
    QRadioButton *m_some;
    QLineEdit *m_range;
    bool m_closed = false;
};
