#include "store/sheet.h"
#include <QFile>
#include <map>
#include <xlsxwriter.h>

void writeSheet(const QString &file, const Sheet &sheet) {
    lxw_workbook *book = workbook_new(QFile::encodeName(file));
    lxw_worksheet *page = workbook_add_worksheet(
        book, sheet.name.isEmpty() ? nullptr : sheet.name.left(31).toUtf8().constData());
    if (!page) page = workbook_add_worksheet(book, nullptr); // some characters can't stand in a name
    worksheet_set_paper(page, 9);                            // A4
    worksheet_fit_to_pages(page, 1, 0);                      // as wide as the paper
    if (sheet.landscape) worksheet_set_landscape(page);
    for (size_t x = 0; x < sheet.widths.size(); ++x)
        worksheet_set_column(page, lxw_col_t(x), lxw_col_t(x), sheet.widths[x], nullptr);

    std::map<std::tuple<int, bool, bool>, lxw_format *> formats; // decimals, -1 for text; bold; right
    const auto format = [&](const SheetCell &cell, int decimals) {
        lxw_format *&made = formats[{decimals, cell.bold, cell.right}];
        if (made) return made;
        made = workbook_add_format(book);
        format_set_font_name(made, "Microsoft JhengHei");
        format_set_font_size(made, 11);
        if (cell.bold) format_set_bold(made);
        if (cell.right) format_set_align(made, LXW_ALIGN_RIGHT);
        const QByteArray number = decimals > 0 ? "#,##0." + QByteArray(decimals, '0') : QByteArray("#,##0");
        format_set_num_format(made, decimals < 0 ? "@" : number.constData());
        return made;
    };
    for (size_t y = 0; y < sheet.rows.size(); ++y) {
        for (size_t x = 0; x < sheet.rows[y].size(); ++x) {
            const SheetCell &cell = sheet.rows[y][x];
            const bool number = cell.value.kind() >= Value::Kind::Number;
            const auto row = lxw_row_t(y);
            const auto column = lxw_col_t(x);
            if (number)
                worksheet_write_number(page, row, column, cell.value.number().text().toDouble(),
                                       format(cell, cell.decimals));
            else if (const QString text = cell.value.text(); !text.isEmpty())
                worksheet_write_string(page, row, column, text.left(32767).toUtf8(), format(cell, -1));
        }
    }
    if (const lxw_error error = workbook_close(book); error != LXW_NO_ERROR)
        throw std::runtime_error(lxw_strerror(error));
}
