#include "framework/printing/report_panel.h"
#include "base/text.h"
#include "framework/printing/preview_range.h"
#include "framework/printing/report_printer.h"
#include "framework/widgets/command_bar.h"
#include "framework/widgets/theme.h"
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

using namespace theme;

namespace {
enum Place { Print = 2, Preview, Convert, SetUp, Export, Adjust }; ///< in the rights
}

ReportPanel::ReportPanel(const Desk &desk, const QString &name, const QString &rights)
    : QWidget(desk.parent)
    , m_desk(desk)
    , m_name(name)
    , m_rights(rights) {
    setObjectName("prtseter1");
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(px(6));

    QToolButton *preview = add("prvbtn", "螢幕預視&V", "Preview&V", "look", Preview);
    connect(preview, &QToolButton::clicked, this, [this] { order(ReportOutput::Preview); });
    QToolButton *convert = add("trsbtn", "報表轉檔&T", "Convert&T", "file", Convert);
    connect(convert, &QToolButton::clicked, this, [this] { order(ReportOutput::Convert); });
    QToolButton *print = add("prtbtn", "印表列印&W", "Print&W", "print", Print);
    print->setToolTip(text("按左鍵列印至印表機,按右鍵可選擇列印頁數",
                           "Press the left button to print to a printer, right-click to select print pages"));
    print->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(print, &QToolButton::clicked, this, [this] { order(ReportOutput::Printer); });
    connect(print, &QToolButton::customContextMenuRequested, this, &ReportPanel::printSomePages);
    row->addSpacing(px(10));

    QToolButton *printer = add("prtsetbtn", "印表機設定&X", "Print Set&X", "setup", SetUp);
    printer->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(printer, &QToolButton::clicked, this, &ReportPanel::setUpPrinter);
    connect(printer, &QToolButton::customContextMenuRequested, this, [this] { chooseReportPrinter(m_desk); });
    QToolButton *adjust = add("prgsetbtn", "程式調整&G", "Modify&G", "adjust", Adjust);
    connect(adjust, &QToolButton::clicked, this, &ReportPanel::adjusting);
    QToolButton *exporting = add("exportbtn", "資料匯出&E", "DataExprot&E", "export", Export);
    connect(exporting, &QToolButton::clicked, this, [this] { order(ReportOutput::Export); });

    row->addWidget(m_busy = label(text("處理中…", "Working…"), "state"));
    m_busy->setObjectName("runboy");
    QSizePolicy keepsRoom = m_busy->sizePolicy(); // else the window grows with it
    keepsRoom.setRetainSizeWhenHidden(true);
    m_busy->setSizePolicy(keepsRoom);
    m_busy->hide();
    row->addStretch();
    QToolButton *leave = add("exitbtn", "結束離開&H", "Exit&H", "exit", 0);
    connect(leave, &QToolButton::clicked, this, &ReportPanel::left);

    const Settings &settings = desk.shop.settings;
    if (settings.is(Setting::rpt_hide_export_button, '!')) exporting->hide();
    // Whoever may not adjust can't do it by way of a report either, whatever rights the window was given.
    if (!mayAdjust(desk.shop)) {
        adjust->setEnabled(false);
        adjust->hide();
    }
}

void ReportPanel::hideFileButtons() {
    for (const char *name : {"trsbtn", "exportbtn"}) findChild<QToolButton *>(name)->hide();
}

QToolButton *ReportPanel::add(const char *name, const char *chinese, const char *english, const char *icon,
                              int right) {
    QToolButton *button = barButton(name, text(chinese, english), icon, right == Preview ? "main" : "");
    button->setFixedWidth(qMax(px(96), button->fontMetrics().horizontalAdvance(button->text()) + px(20)));
    layout()->addWidget(button);
    const bool allowed = right == 0 || !m_desk.shop.settings.on(Setting::rights_check) ||
                         m_rights.trimmed().mid(right - 1, 1) != "0";
    button->setEnabled(allowed);
    button->setVisible(allowed);
    return button;
}

void ReportPanel::order(ReportOutput output, PageRange range) {
    const bool exporting = output == ReportOutput::Export;
    m_busy->show();
    m_busy->repaint();
    emit ordered({output, range, exporting ? "ex_" + m_name.trimmed() : QString(),
                  findChild<QToolButton *>("prtbtn")->isEnabled()});
    m_busy->hide();
}

void ReportPanel::printSomePages() {
    if (const auto range =
            PageRangeDialog::ask(m_desk.shop, text("列印頁數選擇視窗", "Print pages to select"), this))
        emit ordered({ReportOutput::Printer, *range});
}

void ReportPanel::setUpPrinter() {
    if (m_desk.shop.settings.on(Setting::prt_page_setup_dialog))
        setprinter(m_desk);
    else
        setUpReportPrinter(m_desk);
}
