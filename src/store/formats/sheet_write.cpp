/*
 * Writes a Sheet as an .xlsx file with libxlsxwriter. writeSheet() opens the workbook, lets
 * addCells() write the laid out rows and, through addRecords(), the records below them, adds a
 * page for each chart, and saves all with workbook_close(). Formats belong to the workbook and are
 * shared between cells, not made for each. `going` is asked every 100 rows, and a refusal frees
 * the workbook unsaved. writeSheetBeside() runs the same in another thread and links the two by
 * two atomic values.
 */
#include "base/beside.h"
#include "base/text.h"
#include "base/text_error.h"
#include "store/formats/sheet.h"
#include <QFileInfo>
#include <atomic>
#include <map>
#include <xlsxwriter.h>

namespace {
constexpr int asText = -1, asDate = -2; ///< in place of the decimals of a number

// Names are cut to the 31 characters that a sheet name may have. When the library refuses one, the
// second call takes its default name, so page->name can differ from `name`.
lxw_worksheet *addPage(lxw_workbook *book, const QString &name) {
    lxw_worksheet *page =
        name.isEmpty() ? nullptr : workbook_add_worksheet(book, name.left(31).toUtf8().constData());
    if (!page) page = workbook_add_worksheet(book, nullptr); // some characters can't stand in a name
    worksheet_set_paper(page, 9);                            // A4
    worksheet_fit_to_pages(page, 1, 0);                      // as wide as the paper
    return page;
}

// The font must end with a null character, since only its data() is passed on; `right` wins over
// centred. 2 decimals give #,##0.00, none #,##0.
lxw_format *addFormat(lxw_workbook *book, const CellLook &look, bool right, int decimals) {
    lxw_format *format = workbook_add_format(book);
    format_set_font_name(format, look.font.data());
    format_set_font_size(format, look.size);
    if (look.bold) format_set_bold(format);
    if (look.italic) format_set_italic(format);
    if (right || look.centred) format_set_align(format, right ? LXW_ALIGN_RIGHT : LXW_ALIGN_CENTER);
    if (look.wrapped) format_set_text_wrap(format);
    if (look.atTop) format_set_align(format, LXW_ALIGN_VERTICAL_TOP);
    if (look.edges & CellLook::Left) format_set_left(format, LXW_BORDER_THIN);
    if (look.edges & CellLook::Right) format_set_right(format, LXW_BORDER_THIN);
    if (look.edges & CellLook::Top) format_set_top(format, look.heavy ? LXW_BORDER_MEDIUM : LXW_BORDER_THIN);
    if (look.edges & CellLook::Bottom)
        format_set_bottom(format, look.heavy ? LXW_BORDER_MEDIUM : LXW_BORDER_THIN);
    const QByteArray number = decimals > 0 ? "#,##0." + QByteArray(decimals, '0') : QByteArray("#,##0");
    format_set_num_format(format, decimals == asText   ? "@"
                                  : decimals == asDate ? "yyyy/m/d"
                                                       : number.constData());
    return format;
}

/// Spreadsheet programs leave too little room for Chinese titles, so that they touch the row above.
void makeRoom(lxw_worksheet *page, lxw_row_t y, const std::vector<SheetCell> &row) {
    int largest = 0;
    for (const SheetCell &cell : row) {
        if (cell.look.wrapped) return; // grows by itself
        largest = std::max(largest, cell.look.size);
    }
    if (largest > CellLook().size) worksheet_set_row(page, y, largest * 1.6, nullptr);
}

void writeNumber(lxw_worksheet *page, lxw_row_t y, lxw_col_t x, Decimal number, lxw_format *format) {
    worksheet_write_number(page, y, x, number.text().toDouble(), format);
}

// A cell holds at most 32767 characters, and the library refuses longer texts, so the rest is cut.
void writeText(lxw_worksheet *page, lxw_row_t y, lxw_col_t x, const QString &text, lxw_format *format) {
    worksheet_write_string(page, y, x, text.left(32767).toUtf8(), format);
}

/// False when `going` stopped it.
bool addRecords(lxw_workbook *book, lxw_worksheet *page, lxw_row_t y, const Rows &records,
                const Going &going) {
    lxw_format *const words = addFormat(book, {}, false, asText);
    // numbers[n] shows n decimals. A value's text picks the entry: 12.5 takes numbers[1], 7 takes
    // numbers[0].
    std::vector<lxw_format *> numbers;
    for (int decimals = 0; decimals <= Decimal::places; ++decimals)
        numbers.push_back(addFormat(book, {}, false, decimals));
    for (size_t at = 0; at < records.size(); ++at, ++y) {
        const Row &record = records[at];
        for (lxw_col_t x = 0; x < record.size(); ++x) {
            const Value &value = record.at(x);
            if (value.kind() >= Value::Kind::Number)
                writeNumber(page, y, x, value.number(),
                            numbers[value.number().text().section('.', 1).size()]);
            else if (const QString text = value.text(); !text.isEmpty())
                writeText(page, y, x, text, words);
        }
        if (going && at % 100 == 0 && !going(double(at) / double(records.size()))) return false;
    }
    return true;
}

bool addCells(lxw_workbook *book, const Sheet &sheet, const Going &going) {
    lxw_worksheet *page = addPage(book, sheet.name);
    if (sheet.landscape) worksheet_set_landscape(page);
    if (!sheet.gridLines) worksheet_gridlines(page, LXW_HIDE_ALL_GRIDLINES);
    for (size_t x = 0; x < sheet.widths.size(); ++x)
        worksheet_set_column(page, lxw_col_t(x), lxw_col_t(x), sheet.widths[x], nullptr);

    std::map<std::tuple<int, bool, CellLook>, lxw_format *> formats;
    // Gives the one format for this look, making it at first use, when operator[] yields a null
    // pointer. Bold is merged first, so both ways of asking for it share a format.
    const auto format = [&](const SheetCell &cell, int decimals) {
        CellLook look = cell.look;
        look.bold |= cell.bold;
        lxw_format *&made = formats[{decimals, cell.right, look}];
        return made ? made : made = addFormat(book, look, cell.right, decimals);
    };
    // Rows go from top to bottom, as the library needs when it keeps only the current row in
    // memory.
    for (lxw_row_t y = 0; y < sheet.rows.size(); ++y) {
        makeRoom(page, y, sheet.rows[y]);
        for (lxw_col_t x = 0; x < sheet.rows[y].size(); ++x) {
            const SheetCell &cell = sheet.rows[y][x];
            // The order decides: a number first, then a valid date as its count of days from 30
            // December 1899, so 2026-12-26 is 46382. An invalid date falls through to its text. An
            // empty cell is written only for its edges, or a frame would have gaps.
            if (cell.value.kind() >= Value::Kind::Number)
                writeNumber(page, y, x, cell.value.number(), format(cell, cell.decimals));
            else if (cell.look.date && cell.value.date().isValid())
                worksheet_write_number(page, y, x, double(QDate(1899, 12, 30).daysTo(cell.value.date())),
                                       format(cell, asDate));
            else if (const QString text = cell.value.text(); !text.isEmpty())
                writeText(page, y, x, text, format(cell, asText));
            else if (cell.look.edges)
                worksheet_write_blank(page, y, x, format(cell, asText));
        }
        if (going && y % 100 == 0 && !going(double(y) / double(sheet.rows.size()))) return false;
    }
    return addRecords(book, page, lxw_row_t(sheet.rows.size()), sheet.records, going);
}

/// The chart takes its texts from cells: a text handed to it directly could be read as a formula.
void addChart(lxw_workbook *book, const SheetChart &figures) {
    // In the order of SheetChart::Kind without All, so Columns, which is 1, is at 0.
    static constexpr lxw_chart_type types[] = {LXW_CHART_COLUMN, LXW_CHART_BAR, LXW_CHART_LINE, LXW_CHART_PIE,
                                               LXW_CHART_AREA};
    constexpr int rowsOfChart = 16;
    lxw_worksheet *page = addPage(book, figures.name);
    const auto last = lxw_row_t(figures.categories.size());
    const auto count = lxw_col_t(figures.series.size());
    worksheet_set_column(page, 0, count, 14, nullptr);
    // The caption stands in A1, the categories below it, and each series in a column of its own
    // with its name on top. The ranges of the charts further down rely on these places.
    worksheet_write_string(page, 0, 0, figures.caption.toUtf8(), nullptr);
    for (lxw_row_t y = 1; y <= last; ++y)
        worksheet_write_string(page, y, 0, figures.categories[y - 1].toUtf8(), nullptr);
    for (lxw_col_t x = 1; x <= count; ++x) {
        const auto &[name, numbers] = figures.series[x - 1];
        worksheet_write_string(page, 0, x, name.toUtf8(), nullptr);
        for (lxw_row_t y = 1; y <= last; ++y)
            worksheet_write_number(page, y, x, numbers[y - 1].text().toDouble(), nullptr);
    }
    lxw_row_t top = 0;
    // Without categories no chart is made, as its ranges would run from row 1 to row 0. All makes
    // one of each kind.
    for (int kind = SheetChart::Columns; kind <= SheetChart::Area && last > 0; ++kind) {
        if (figures.kind != SheetChart::All && figures.kind != kind) continue;
        lxw_chart *chart = workbook_add_chart(book, types[kind - 1]);
        // Not figures.name: addPage() may have cut or replaced it.
        chart_title_set_name_range(chart, page->name, 0, 0);
        for (lxw_col_t x = 1; x <= count; ++x) {
            lxw_chart_series *series = chart_add_series(chart, nullptr, nullptr);
            chart_series_set_name_range(series, page->name, 0, x);
            chart_series_set_categories(series, page->name, 1, 0, last, 0);
            chart_series_set_values(series, page->name, 1, x, last, x);
        }
        worksheet_insert_chart(page, top, count + 2, chart);
        top += rowsOfChart;
    }
}
}

bool writeSheet(const QString &file, const Sheet &sheet, const Going &going) {
    if (sheet.rows.size() + sheet.records.size() > LXW_ROW_MAX)
        throw TextError(text("超過試算表的 1,048,576 列,請縮小期間或範圍",
                             "More than the 1,048,576 rows of a sheet. Choose a shorter period"));
    // The rows go to the disk one by one. Charts would find none of them left to read their figures from.
    QByteArray folder = QFile::encodeName(QFileInfo(file).absolutePath());
    // The library's temporary files go into the folder of the new file.
    lxw_workbook_options options{.constant_memory = sheet.charts.empty(),
                                 .tmpdir = folder.data(),
                                 .use_zip64 = sheet.records.size() > 100000}; // may exceed 4 GB
    lxw_workbook *book = workbook_new_opt(QFile::encodeName(file), &options);
    const bool empty = sheet.rows.empty() && sheet.records.empty();
    // With charts but no rows the first page is left out; without charts it is written even if
    // empty, since a workbook needs a page.
    if ((!empty || sheet.charts.empty()) && !addCells(book, sheet, going)) {
        lxw_workbook_free(book);
        return false;
    }
    for (const SheetChart &chart : sheet.charts) addChart(book, chart);
    // workbook_close() frees the workbook on failure too, so only the partial file is left to
    // remove.
    if (const lxw_error error = workbook_close(book); error != LXW_NO_ERROR) {
        QFile::remove(file);
        throw std::runtime_error(lxw_strerror(error));
    }
    return true;
}

bool writeSheetBeside(const QString &file, const Sheet &sheet, const Going &going) {
    // Shared by both threads: the writer sets `done` and reads `goesOn`, the caller the reverse.
    // As the lambdas hold references to these locals, beside() must not return before the writing
    // has ended.
    std::atomic<double> done = 0;
    std::atomic<bool> goesOn = true;
    bool whole = false;
    const auto write = [&] {
        whole = writeSheet(file, sheet, [&](double part) {
            done = part;
            return goesOn.load();
        });
    };
    // Once false, goesOn stays false and `going` isn't asked again.
    beside(write, [&] { goesOn = goesOn && (!going || going(done)); });
    return whole;
}
