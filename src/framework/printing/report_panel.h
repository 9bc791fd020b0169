#pragma once
#include "framework/printing/report_output.h"
#include <QWidget>

class QLabel;
class QToolButton;

/// What a button of the panel asks for.
struct ReportOrder {
    ReportOutput output;
    PageRange range = {};
    QString exportScript = {};
    bool mayPrint = true; ///< from a preview
};

/// The output buttons of every report window: preview, convert, print, printer set-up, adjust, export, exit.
/// Buttons that the user has no right to are not there.
class ReportPanel : public QWidget {
    Q_OBJECT
public:
    /// `name` is that of the window, for its export script. Of the rights, "0" at places 2 to 7 denies print,
    /// preview, convert, set-up, export, adjust.
    ReportPanel(const Desk &desk, const QString &name, const QString &rights = "1111111111");
    void hideFileButtons(); ///< convert and export

signals:
    void ordered(const ReportOrder &order);
    void adjusting();
    void left();

private:
    QToolButton *add(const char *name, const char *chinese, const char *english, const char *icon, int right);
    void order(ReportOutput output, PageRange range = {});
    void printSomePages();
    void setUpPrinter();

    Desk m_desk;
    QString m_name, m_rights;
    QLabel *m_busy; ///< seen while the rows are being collected
};
