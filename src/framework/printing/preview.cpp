/*
 * Shows a report while its pages are still being made, and starts what can be done with it:
 * printing, conversion, search, mail and opening a saved report. A timer without delay drives
 * makeMore, which makes pages in short slices and then brings the page view and the labels up to
 * date. The window and the view share one report, so a page made here can be painted there at
 * once. Printing and conversion run through output, which halts the timer while they work. A
 * conversion settles its name with convertedName before mayConvertTo checks it, because the check
 * expects the finished name.
 */
#include "framework/printing/preview.h"
#include "base/paths.h"
#include "base/text.h"
#include "core/attempt.h"
#include "core/devices.h"
#include "core/own_files.h"
#include "framework/printing/preview_pages.h"
#include "framework/printing/report_output.h"
#include "framework/printing/report_printer.h"
#include "framework/widgets/command_bar.h"
#include "framework/widgets/file_dialog.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/screen_keyboard.h"
#include "framework/widgets/theme.h"
#include <QApplication>
#include <QElapsedTimer>
#include <QHBoxLayout>
#include <QIntValidator>
#include <QLabel>
#include <QLineEdit>
#include <QProgressBar>
#include <QRegularExpression>
#include <QScreen>
#include <QToolButton>

using namespace theme;

namespace {
constexpr int slice = 25; ///< milliseconds of making pages between two turns of the event loop

QToolButton *command(const QString &name, const QString &caption, const char *iconName, const QString &tip) {
    QToolButton *button = barButton(name, caption, iconName);
    button->setToolTip(tip);
    button->setFixedWidth(px(64));
    return button;
}

// A key of 0 leaves the button without a hot key. The button takes no focus, so a click leaves the
// focus in the pages or in the field where it was.
QToolButton *moveButton(const QString &name, const char *iconName, const QString &tip, Qt::Key key) {
    auto *button = new QToolButton;
    button->setObjectName(name);
    button->setToolTip(tip);
    button->setIcon(icon(iconName));
    button->setIconSize({px(22), px(22)});
    button->setFocusPolicy(Qt::NoFocus);
    if (key) setHotKey(button, key);
    return button;
}

/// The files that a conversion under this name would replace.
QStringList replacedBy(const QString &name, ReportFormat format) {
    // Every format but pictures is checked for one file of exactly this name.
    if (format != ReportFormat::Pictures) return QFile::exists(name) ? QStringList(name) : QStringList();
    const QFileInfo first(name + "1.JPG");
    // For the name bill the first file is bill1.JPG. Without its last five characters, 1.JPG, it
    // is bill again, and the pattern takes bill1.JPG and bill12.jpg but not bill0.JPG or
    // bill01.JPG. The escape keeps a dot or bracket in the name from acting as part of the
    // pattern.
    const QRegularExpression page('^' + QRegularExpression::escape(first.fileName().chopped(5)) +
                                      "[1-9]\\d*\\.JPG$",
                                  QRegularExpression::CaseInsensitiveOption);
    QStringList files;
    for (const QString &file : first.dir().entryList(QDir::Files | QDir::Hidden).filter(page))
        files << first.dir().filePath(file);
    return files;
}
}

QString convertedName(const Shop &shop, QString typed, ReportFormat format) {
    const QString ending = '.' + endingOf(format);
    typed = realPath(shop.folder, typed);
    const bool ends = typed.endsWith(ending, Qt::CaseInsensitive);
    // A typed ending is recognised in either case. Pictures lose it, because the page number has
    // to come before it; the other formats keep it as typed and get one only when it is missing.
    if (format == ReportFormat::Pictures) return ends ? typed.chopped(ending.size()) : typed;
    return ends ? typed : typed + ending;
}

bool mayConvertTo(Shop &shop, const QString &name, ReportFormat format) {
    // The pages of a picture conversion differ only in their number, so the first one stands for
    // all of them in the folder checks.
    const QString first = format == ReportFormat::Pictures ? name + "1.JPG" : name;
    if (isOwnFile(shop, first) || liesIn(shop.folder.filePath("jpg"), first) ||
        liesIn(shop.folder.filePath("scr2"), first)) {
        shop.messages.msgbox(text("W此處為系統檔案所在,請改用其他檔名或資料夾",
                                  "WThe program keeps its own files there. Choose another name or folder"));
        return false;
    }
    const QStringList old = replacedBy(name, format);
    // With nothing to replace there is no question. Otherwise the first file is named, and … after
    // it says that there are more.
    return old.isEmpty() ||
           shop.messages.ask(text("N檔案已存在,是否取代?\n", "NThe file exists. Replace it?\n") +
                             old.front() + (old.size() > 1 ? " …" : ""));
}

PreviewWindow::PreviewWindow(const Desk &desk, std::shared_ptr<Report> report, PreviewRights rights)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_report(std::move(report)) {
    setObjectName("nvpreview");
    setWindowTitle(text("報表預覽器 V1.0", "Report Preview V1.0"));
    setWindowFlags(Qt::Window | Qt::WindowMinMaxButtonsHint | Qt::WindowCloseButtonHint);
    setGeometry(screen()->availableGeometry()); // in case no window manager maximises it
    setWindowState(Qt::WindowMaximized);
    m_pages = new PageView;
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(10), px(12), px(10));
    column->setSpacing(px(8));
    column->addWidget(makeCommands(rights));
    column->addWidget(m_pages, 1);
    column->addWidget(makeMoves());

    // From here on showPlace may run, and it writes to the page field and the labels, so makeMoves
    // must have created them before.
    connect(m_pages, &PageView::pageChanged, this, &PreviewWindow::showPlace);
    connect(&m_making, &QTimer::timeout, this, &PreviewWindow::makeMore);
    // The first page is made before the view gets the report, so that it can be painted at once.
    // The timer sees to the others.
    m_report->makePage();
    m_pages->setReport(m_report);
    m_making.start(0);
    showPlace();
    m_pages->setFocus();
}

QWidget *PreviewWindow::makeCommands(PreviewRights rights) {
    auto *bar = new QWidget;
    auto *row = new QHBoxLayout(bar);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(4));
    auto *printing = command("prtbtn", text("列印&P", "&Print"), "print", text("列印文件", "Print"));
    connect(printing, &QToolButton::clicked, this, &PreviewWindow::print);
    printing->setVisible(rights.print);
    row->addWidget(printing);
    auto *opening =
        command("Command1", text("開啟&O", "&Open"), "folder", text("開啟報表文件檔", "Open a saved report"));
    connect(opening, &QToolButton::clicked, this, &PreviewWindow::open);
    row->addWidget(opening);
    row->addSpacing(px(8));
    for (const Conversion &conversion : conversions()) {
        auto *button = command(conversion.button, conversion.caption, "file", conversion.tip);
        // The lambda keeps a reference to the table entry. That holds because conversions hands
        // out a static table, not a temporary one.
        connect(button, &QToolButton::clicked, this, [this, &conversion] { convert(conversion); });
        button->setVisible(rights.convert);
        row->addWidget(button);
    }
    row->addSpacing(px(8));
    auto *mailing = command("nvmailbtn", "E-&MAIL", "mail", "E-MAIL電子郵件");
    connect(mailing, &QToolButton::clicked, this, &PreviewWindow::mail);
    row->addWidget(mailing);
    row->addStretch();
    m_find = new QLineEdit;
    m_find->setObjectName("find");
    m_find->setPlaceholderText(text("尋找文字", "Find"));
    m_find->setToolTip("Seek string data");
    m_find->setMaximumWidth(px(200));
    connect(m_find, &QLineEdit::returnPressed, this, &PreviewWindow::find);
    row->addWidget(m_find, 1);
    auto *leaving = command("exitbtn", text("結束&C", "&Close"), "exit", text("結束", "Quit"));
    connect(leaving, &QToolButton::clicked, this, &QDialog::accept);
    row->addWidget(leaving);
    return bar;
}

QWidget *PreviewWindow::makeMoves() {
    auto *bar = new QWidget;
    auto *row = new QHBoxLayout(bar);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(6));
    // Each call appends its button to the row, so the order of the calls is the order on the
    // screen.
    const auto add = [&](const char *name, const char *iconName, const QString &tip, Qt::Key key,
                         auto &&action) {
        QToolButton *button = moveButton(name, iconName, tip, key);
        connect(button, &QToolButton::clicked, this, action);
        row->addWidget(button);
        return button;
    };
    add("first", "first", text("首頁", "First page"), Qt::Key_Home, [this] { m_pages->goTo(1); });
    // On page 1 this asks for page 0. No check is needed, because the scroll bar keeps its value
    // within its range.
    add("back", "prev", text("上頁", "Previous page") + " PageUp", Qt::Key(0),
        [this] { m_pages->goTo(m_pages->currentPage() - 1); });
    m_page = new QLineEdit;
    m_page->setObjectName("page");
    m_page->setProperty("figure", true);
    m_page->setInputMethodHints(Qt::ImhLatinOnly);
    m_page->setAlignment(Qt::AlignRight);
    m_page->setValidator(new QIntValidator(1, 99999, this));
    m_page->setFixedWidth(px(72));
    // The validator holds back returnPressed for an empty field or 0. A number beyond the pages
    // made so far ends at the bottom of the last one.
    connect(m_page, &QLineEdit::returnPressed, this, [this] { m_pages->goTo(m_page->text().toInt()); });
    row->addWidget(m_page);
    row->addWidget(m_count = label({}));
    add("next", "next", text("下頁", "Next page") + " PageDown", Qt::Key(0),
        [this] { m_pages->goTo(m_pages->currentPage() + 1); });
    add("last", "last", text("末頁", "Last page"), Qt::Key_End, [this] { m_pages->goTo(m_report->pages()); });
    row->addSpacing(px(16));
    // A new zoom need not move a scroll bar, so pageChanged can't be relied on to refresh the
    // percentage. That is why showPlace follows each change.
    const auto zoomed = [this](auto &&change) {
        return [this, change] {
            change();
            showPlace();
        };
    };
    // Dividing by the factor that the other button multiplies by makes the two undo each other,
    // from 1 to 0.8 and back, as long as setZoom doesn't reach its limits.
    add("smaller", "less", text("縮小", "Smaller"), Qt::Key_Minus,
        zoomed([this] { m_pages->setZoom(m_pages->zoom() / 1.25); }));
    row->addWidget(m_zoom = label({}));
    m_zoom->setMinimumWidth(px(52));
    m_zoom->setAlignment(Qt::AlignCenter);
    add("larger", "add", text("放大", "Larger"), Qt::Key_Plus,
        zoomed([this] { m_pages->setZoom(m_pages->zoom() * 1.25); }));
    const auto fit = [&](const char *name, const QString &caption, PageView::Fit how) {
        QToolButton *button = wordButton(name, caption);
        connect(button, &QToolButton::clicked, this, zoomed([this, how] { m_pages->setFit(how); }));
        row->addWidget(button);
    };
    fit("width", text("頁寬&B", "Width&B"), PageView::Width);
    fit("whole", text("整頁&G", "Page&G"), PageView::Page);
    row->addSpacing(px(16));
    row->addWidget(m_told = label({}, "caption"), 1);
    row->addWidget(keyboardButton(m_desk.shop));
    m_told->setSizePolicy(QSizePolicy::Ignored,
                          QSizePolicy::Preferred); // a long path mustn't widen the window
    m_progress = new QProgressBar;
    m_progress->setFixedWidth(px(180));
    m_progress->setFormat(text("整理中 %p%", "%p%"));
    row->addWidget(m_progress);
    return bar;
}

void PreviewWindow::makeMore() {
    QElapsedTimer time;
    time.start();
    // The time is looked at only after a page was made, so each call gets at least one page
    // further if there is one, and a slow page can overrun the slice.
    while (m_report->makePage() && time.elapsed() < slice) {
    }
    // When only the time ran out, the timer keeps running and calls this again after the waiting
    // events.
    if (m_report->finished()) m_making.stop();
    m_progress->setValue(int(m_report->progress() * 100));
    m_progress->setVisible(!m_report->finished());
    m_pages->pagesAdded();
    showPlace();
}

void PreviewWindow::showPlace() {
    // Pages keep arriving while someone types a page number, and this would overwrite it if the
    // focus weren't checked.
    if (!m_page->hasFocus()) m_page->setText(QString::number(m_pages->currentPage()));
    // While pages are still being made the count is followed by …, as in "/ 25 …".
    m_count->setText("/ " + QString::number(m_report->pages()) + (m_report->finished() ? "" : " …"));
    m_zoom->setText(QString::number(qRound(m_pages->zoom() * 100)) + '%');
}

void PreviewWindow::find() {
    const bool found = m_pages->findNext(m_find->text());
    // findNext returns false for an empty text too, but that only clears the message.
    tell(found || m_find->text().isEmpty() ? QString() : text("找不到", "Not found"));
}

void PreviewWindow::tell(const QString &what) {
    m_told->parentWidget()->layout()->activate(); // the progress bar may just have gone
    // The text is shortened to the width the label has now and isn't fitted again when the window
    // is resized. The tool tip holds all of it.
    m_told->setText(m_told->fontMetrics().elidedText(what, Qt::ElideMiddle, m_told->width()));
    m_told->setToolTip(what);
}

/// Runs an output below a progress bar and tells of a failure. No pages are made in the background meanwhile.
bool PreviewWindow::output(const std::function<bool(const Going &)> &work) {
    m_making.stop();
    // Stays false when the work throws, since the assignment below is then never reached.
    bool done = false;
    const auto run = [&] {
        done = withProgress(
            this, text("報表資料整理中,請稍後!....", "Report data compilation, please wait!...."), work);
    };
    attempt(m_desk.shop, run, outputFailed());
    // The work may have made pages of its own, so makeMore is called at once to show the new
    // count. It also stops the timer again if the report is finished.
    m_making.start(0);
    makeMore();
    return done;
}

void PreviewWindow::print() {
    const auto range =
        PageRangeDialog::ask(m_desk.shop, text("列印頁數選擇視窗", "Print Pages Select window"), this);
    if (!range) return;
    // An empty text is read as 0 and 0 and has to become the default range here, because
    // orderedRange would turn it into page 1 alone.
    const PageRange pages = range->first == 0 && range->last == 0 ? PageRange() : orderedRange(*range);
    output([&](const Going &going) { return printOnReportPrinter(m_desk.shop, *m_report, pages, going); });
}

void PreviewWindow::convert(const Conversion &conversion) {
    ConvertDialog dialog(m_desk.shop, conversion, this);
    if (dialog.exec() != Accepted || dialog.file().isEmpty()) return;
    const QString pages = dialog.pages();
    if (!pages.isEmpty() && conversion.format != ReportFormat::Html) m_desk.shop.messages.msgbox("D" + pages);
    // The text is empty when all pages are chosen, and the default range is passed on. A typed
    // range is put in order, so 9-5 converts pages 5 to 9.
    const PageRange range = pages.isEmpty() ? PageRange() : orderedRange(typedRange(pages));

    const bool pictures = conversion.format == ReportFormat::Pictures;
    const QString file = convertedName(m_desk.shop, dialog.file(), conversion.format);
    if (!mayConvertTo(m_desk.shop, file, conversion.format)) return;
    const bool done = output(
        [&](const Going &going) { return convertReport(*m_report, conversion.format, file, range, going); });
    // After a conversion that wasn't completed the line is emptied, so that the name of an earlier
    // file doesn't stay there.
    tell(done ? text("已產生 ", "Written: ") + file : QString());
    // The dialog allows no range for pictures, so the count is that of the whole report. It is
    // padded to five places.
    if (done && pictures)
        m_desk.shop.messages.msgbox(QString("S轉檔完成,共轉%1張,主檔名為:").arg(m_report->pages(), 5) + file +
                                    "1.JPG....");
}

void PreviewWindow::open() {
    const auto file =
        chooseFile(this, {text("開啟報表文件檔", "Select a report to open"), m_desk.shop.folder.path(),
                          "RPD (*.RPD *.rpd);;XML File (*.XML *.xml)"});
    if (!file) return;
    const auto open = [&] {
        // The shown report is replaced only once the new one is open and has its first page. If
        // either step throws, the old report stays in the window and the view.
        std::shared_ptr<Report> opened = openSavedReport(*file, m_desk.shop.folder.path());
        opened->makePage();
        m_report = std::move(opened);
        m_pages->setReport(m_report);
        // The timer has stopped if the previous report was finished, so the new one needs it
        // started again.
        m_making.start(0);
    };
    attempt(m_desk.shop, open, text("W檔案無法開啟!", "WCan't open the file!"));
}

void PreviewWindow::mail() {
    attempt(m_desk.shop, [this] { m_desk.shop.devices.composeMail({}); });
}
