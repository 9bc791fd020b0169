/*
 * Holds the table of formats a report can be converted to, and the dialog that asks for the pages
 * and the file name of one conversion. An entry carries both what the preview needs for its button
 * and what the dialog shows about the format. The dialog fills the grid and button row it inherits
 * from PagesDialog, and the caller reads pages and file once it was accepted.
 */
#include "framework/printing/preview_convert.h"
#include "base/text.h"
#include "framework/forms/dialog.h"
#include "framework/printing/preview_range.h"
#include "framework/widgets/theme.h"
#include <QComboBox>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace theme;

// Expands to the last two fields of a Conversion, hint and englishHint, with the comma between
// them, so an entry that uses it lists only five others. NAME must be a string literal, because it
// is joined to the literals beside it.
#define INACCURATE(NAME)                                                                                                  \
    NAME "轉檔會因資料或系統電腦環境不同如記憶體大小或報表排版方式,產生一些不正確性," \
         "可以減少頁數或資料量減少發生,或以資料匯出方式進行",                                                             \
        NAME                                                                                                              \
        " Conversion information or system computer environment, such as the size of the memory or "                      \
        "statements typesetting, some inaccuracies, you can reduce the number of pages or the amount of "                 \
        "data to reduce the occurrence or export data"

std::span<const Conversion> conversions() {
    // Static, because the span and the preview's buttons refer to the entries after this returns.
    // The buttons appear in this order.
    static const Conversion all[] = {
        {ReportFormat::Spreadsheet, "Command5", "E&xcel", "轉EXCEL", "Excel", INACCURATE("Excel")},
        {ReportFormat::Document, "Command2", "&Word", "轉WORD", "Word", INACCURATE("WORD")},
        {ReportFormat::Pdf, "Command3", "PD&F", "轉PDF", "PDF", "PDF檔保留報表的版面,中英文字皆可搜尋及複製",
         "The PDF file keeps the look of the report; its text can be searched and copied"},
        {ReportFormat::Html, "Command4", "&HTML", "轉HTML", "HTML", INACCURATE("HTML")},
        {ReportFormat::Pictures, "Command6", "&JPG", "轉JPG", "JPG",
         "本功能為簡易版,JPG轉檔因電腦環境有雜訊干擾或記憶體不足,會造成轉檔雜訊,"
         "可利用小畫家等圖形編輯軟體去除,或改轉PDF檔",
         "This function is a simple version, JPG file conversion computer environment noise interference or "
         "lack "
         "of memory, will cause the transcoding noise, can be used to the Paint graphics editing software to "
         "remove, or convert to PDF"},
        {ReportFormat::Text, "txtbtn", "&TXT", "轉文字檔TXT", "TXT",
         "轉文字檔之表頭為欄位排列順序說明,與內容資料非對位,資料內容為對齊",
         "Turn text file header description field order, and content information of non-aligned bit, data "
         "content"},
        {ReportFormat::Saved, "savedbtn", "&RPD", "轉報表文件檔RPD", "RPD",
         "報表文件檔可攜至其他電腦,以報表預覽器開啟及列印,方便攜帶並保有資料隱密",
         "A portable report file that the preview opens and prints on any machine"},
    };
    return all;
}

ConvertDialog::ConvertDialog(const Shop &shop, const Conversion &conversion, QWidget *parent)
    : PagesDialog(shop, "頁次:", parent) {
    setObjectName("frmoptions");
    setWindowTitle(text("轉檔處理視窗", "File conversion window"));
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);

    auto *format = new QComboBox;
    format->setObjectName("Combo1");
    format->addItem(conversion.listed);
    // The button pressed has already decided the format, so the box only shows it.
    format->setEnabled(false);
    // For these two formats the option for all pages stays checked, so pages returns an empty text
    // and no range is applied.
    m_some->setEnabled(conversion.format != ReportFormat::Pictures &&
                       conversion.format != ReportFormat::Saved);
    m_file = new QLineEdit("output." + endingOf(conversion.format));
    m_file->setObjectName("Text2");
    auto *hint = label(text(conversion.hint, conversion.englishHint), "caption");
    hint->setWordWrap(true);
    // The height of a wrapped text depends on its width, so it is worked out for the very width
    // the label is given.
    hint->setFixedSize(px(460), hint->heightForWidth(px(460)));

    m_grid->addWidget(label(text("檔案格式:", "Format:"), "caption"), 0, 0);
    m_grid->addWidget(format, 0, 1, 1, 2);
    // Takes rows 1 to 3 of the grid, which is why the file name follows in row 4.
    placeChoice(1, 1, "請輸入頁次範圍,且以一分開(如 5-9)");
    m_grid->addWidget(label(text("檔案名稱:", "File Name:"), "caption"), 4, 0);
    m_grid->addWidget(m_file, 4, 1, 1, 2);
    m_grid->addWidget(hint, 5, 0, 1, 3);
    m_buttons->addLeave("取   消(&C)", "&Canceled")->setObjectName("Command2");
    m_buttons->addMain("產生檔案(&G)", "&Generated file", [this] { accept(); })->setObjectName("Command1");
    setFixedWidth(px(520));
}

QString ConvertDialog::file() const { return m_file->text().trimmed(); }
