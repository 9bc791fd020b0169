#pragma once
#include "framework/printing/preview_convert.h"
#include "framework/widgets/desk.h"
#include <QDialog>
#include <QTimer>

class PageView;
class QLabel;
class QProgressBar;
class QToolButton;

/// The typed name with the format's ending. Pictures have none yet: a page number comes before it.
QString convertedName(const Shop &shop, QString typed, ReportFormat format);
/// Whether a report may be written under such a name. Says so when the program keeps its own files there, and
/// asks before a file is replaced.
bool mayConvertTo(Shop &shop, const QString &name, ReportFormat format);

/// What the user of a preview may do besides looking.
struct PreviewRights {
    bool print = true;
    bool convert = true;
};

/// Shows a report from its first page on, while the others are still being made. Printing and conversion put
/// out what is shown, also after a saved report was opened.
class PreviewWindow : public QDialog {
    Q_OBJECT
public:
    PreviewWindow(const Desk &desk, std::shared_ptr<Report> report, PreviewRights rights = {});

    PageView &pages() { return *m_pages; }

private:
    QWidget *makeCommands(PreviewRights rights);
    QWidget *makeMoves();
    void makeMore();
    void showPlace();
    void find();
    void tell(const QString &what);
    void print();
    void convert(const Conversion &conversion);
    void open();
    void mail();
    bool output(const std::function<bool(const Going &)> &work);

    Desk m_desk;
    std::shared_ptr<Report> m_report;
    PageView *m_pages;
    QTimer m_making;
    QLineEdit *m_find, *m_page;
    QLabel *m_count, *m_zoom, *m_told;
    QProgressBar *m_progress;
};
