/*
 * Reads a spreadsheet or text file into lines of cells and checks the cells as they are asked for.
 * readImportFile() has readSheet() or readText() feed its lambda `each`, which drops empty lines,
 * sets the title line aside and hands the rest to the caller's take(). From there the caller can
 * ask FileLine for text(), value() or code(). A fault found there ends the import with an
 * ImportError that names line and column; a false result means that `going` asked to stop.
 */
#include "store/formats/import_file.h"
#include "base/big5.h"
#include "base/csv.h"
#include "base/dates.h"
#include "base/text.h"
#include "store/formats/sheet.h"
#include "store/store.h"
#include <QFile>
#include <QRegularExpression>

namespace {
constexpr qint64 mostBytes = 100'000'000; ///< of a text file, which stands in memory whole

using Lines = std::function<bool(FileLine line, double part)>;

[[noreturn]] void refuseFile(const QString &file, const QString &reason) {
    throw ImportError(text("無法讀取檔案 %1：%2", "Can't read %1: %2").arg(file, reason));
}

QString textOf(const QString &name) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly)) refuseFile(name, file.errorString());
    if (file.size() > mostBytes) refuseFile(name, text("內容太大", "too large"));
    const QByteArray bytes = file.readAll();
    if (bytes.startsWith("PK\x03\x04") || bytes.startsWith("\xD0\xCF\x11\xE0"))
        refuseFile(name, text("這是試算表,不是文字檔", "this is a spreadsheet, not a text file"));
    // UTF-16 without a byte order mark is known by its zero bytes, which plain Latin letters have
    // there. The test comes before decoding, so that the user hears the real cause and not of an
    // unreadable character.
    if (bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF") || bytes.left(200).contains('\0'))
        refuseFile(name, text("不支援 Unicode (UTF-16) 編碼,請另存新檔並選擇 UTF-8 或 Big5 編碼",
                              "UTF-16 is not read: save the file again as UTF-8 or Big5"));
    QString all = csv::decoded(bytes);
    if (const qsizetype bad = all.indexOf(QChar::ReplacementCharacter); bad >= 0)
        refuseFile(name, text("第%1行有無法辨識的字,請另存新檔並選擇 UTF-8 編碼",
                              "line %1 has a character that can't be read: save the file again as UTF-8")
                             .arg(QStringView(all).first(bad).count(u'\n') + 1));
    if (all.endsWith(u'\x1A')) all.chop(1); // some programs end a text file with Ctrl+Z
    return all;
}

/// A character belongs to the column in which it begins.
QStringList columnsOf(QStringView line, const std::vector<int> &widths) {
    if (widths.empty()) return {line.toString()};
    QStringList cells;
    qsizetype at = 0;
    int used = 0, end = 0;
    for (const int width : widths) {
        // `used` is the width taken so far, `end` is where the column stops. With widths 4 and 6,
        // a character two wide that begins at 3 goes to the first cell and brings `used` to 5; the
        // second cell then takes what begins at 5 to 9. The low half of a surrogate pair stays
        // with its first half. A short line gives empty cells, and what lies beyond the last width
        // is dropped.
        const qsizetype begin = at;
        for (end += width; at < line.size() && (used < end || line[at].isLowSurrogate()); ++at)
            used += big5::width(line.sliced(at, 1));
        cells << line.sliced(begin, at - begin).toString();
    }
    return cells;
}

bool readText(const QString &file, const FileFormat &format, const Lines &take) {
    const QString all = textOf(file);
    if (format.kind == FileFormat::Csv) {
        try {
            return csv::read(all, u',', [&](int line, QStringList cells, double part) {
                return take({line, std::move(cells)}, part);
            });
        } catch (const csv::OpenQuote &open) {
            refuseFile(file, open.what());
        }
    }
    int number = 0;
    for (QStringView line : QStringView(all).tokenize(u'\n')) {
        if (line.endsWith(u'\r')) line.chop(1);
        QStringList cells =
            format.kind == FileFormat::Tabs ? line.toString().split(u'\t') : columnsOf(line, format.widths);
        // The share read is measured to where the line begins; the + 1 avoids a division by zero
        // for an empty file.
        if (!take({++number, std::move(cells)}, double(line.data() - all.data()) / double(all.size() + 1)))
            return false;
    }
    return true;
}

/// Reads a date that begins with the year, of either calendar, with or without separators. A time of day
/// after it is ignored. A year below 32 is refused: it may be the day or month of a date in another order.
std::optional<QDate> dateIn(const QString &cell) {
    // Zeros and separators alone, such as "0000/00/00", mean no date: a null QDate, which is not
    // the nullopt of an unreadable cell.
    static const QRegularExpression empty("^[-/. 0]*$");
    // The (?| gives both alternatives the same three groups. "1130305" has no separators and is
    // split into 113, 03 and 05; a year below 300 then gets yearsBeforeRepublic added.
    static const QRegularExpression form(
        R"(^(?|(\d{2,4})[-/.年](\d\d?)[-/.月](\d\d?)日?|(\d{3,4})(\d\d)(\d\d))(?:[ T].*:.*)?$)");
    if (empty.match(cell).hasMatch()) return QDate();
    const auto found = form.match(cell);
    const int year = found.captured(1).toInt();
    const QDate day(year < 300 ? year + yearsBeforeRepublic : year, found.captured(2).toInt(),
                    found.captured(3).toInt());
    return year > 31 && day.isValid() && day.year() >= 1800 ? std::optional(day) : std::nullopt;
}

bool isControl(QChar c) { return c.category() == QChar::Other_Control; }

/// Spreadsheet programs write a long number as 4.7101E+12, and its other digits are lost.
void refuseSpoiledNumber(const FileLine &line, int column, const QString &cell) {
    // Needs a single digit before the point, a plus sign and at least two digits of exponent, so
    // codes such as "12E+10" or "1E5" pass.
    static const QRegularExpression spoiled(R"(^\s*-?\d(\.\d+)?E\+\d\d+\s*$)");
    if (spoiled.match(cell).hasMatch())
        line.refuse(column,
                    text("「%1」是被試算表縮短的號碼,請將該欄改為文字格式並重新輸入",
                         "\"%1\" is a number that a spreadsheet has shortened: make the column a text "
                         "and enter it again")
                        .arg(cell.trimmed()));
}

bool isBlank(const QString &cell) { return cell.trimmed().isEmpty(); }

/// The number of cells up to the last filled one.
int filledCells(const QStringList &cells) {
    // Searches from the end: for "a", "", "b", "" it stops at "b" and gives 3.
    const auto last = std::find_if_not(cells.crbegin(), cells.crend(), isBlank);
    return int(cells.crend() - last);
}

void checkColumns(const FileLine &line, int fewest, int most) {
    // Blank cells count towards the fewest but not towards the most, so trailing commas do no
    // harm. With 3 cells of 5, refuse() gets index 3 and names column 4, the first missing one.
    if (const int cells = int(line.cells.size()); cells < fewest)
        line.refuse(cells, text("缺少此欄,每行須有%1欄", "it is missing: each line needs %1").arg(fewest));
    if (const int filled = filledCells(line.cells); filled > most)
        line.refuse(filled - 1,
                    text("多出此欄,內容若含逗號(如 1,200)須以引號括住",
                         "it is one too many: a value with a comma, as 1,200, must stand in quotes"));
}
}

QString FileLine::text(int column) const {
    // A fault is raised only when its cell is asked for, so it does no harm in a column that
    // nobody reads. A column beyond the line's end gives an empty text.
    if (const auto fault = faults.find(column); fault != faults.end()) refuse(column, fault->second);
    return cells.value(column);
}

Value FileLine::value(int column, const schema::Field &field) const {
    using enum schema::Type;
    const bool isText = field.type == Text || field.type == Memo;
    // A formula's 0 may stand for a text that wasn't saved, but is sound as a number.
    QString cell = !isText && cells.value(column) == "0" ? "0" : text(column);
    if (isText) refuseSpoiledNumber(*this, column, cell);
    // A memo keeps its line breaks; in a text field they become spaces.
    if (field.type == Text && std::ranges::any_of(std::as_const(cell), isControl))
        std::ranges::replace_if(cell, isControl, u' ');
    if (isText) return Store::fitted(field, cell);
    cell = cell.trimmed();
    const auto quoted = [&] { return "「" + cell.left(30) + "」"; };
    if (field.type == Date) {
        if (const auto day = dateIn(cell)) return Store::fitted(field, *day);
        refuse(column, quoted() + ::text("不是日期,請寫成 年/月/日", " is no date: write year/month/day"));
    }
    const auto number = cell.isEmpty() ? Decimal() : Decimal::parse(cell);
    if (!number) refuse(column, quoted() + ::text("不是數字", " is no number"));
    if (field.type == Integer) {
        if (*number != number->rounded(0))
            refuse(column, quoted() + ::text("不是整數", " is no whole number"));
        // 2147483648 is past the limit and falls through to the refusal at the end, as does a
        // value for which fitted() throws.
        if (number->abs() <= std::numeric_limits<int>::max()) return number->whole();
    } else {
        try {
            return Store::fitted(field, *number);
        } catch (const std::range_error &) { // told below
        }
    }
    refuse(column, quoted() + ::text("數字太大", " is too large"));
}

QString FileLine::code(int column, const schema::Field &field) const {
    // The width is left open here, so that an overlong code is refused below instead of being cut
    // to another code.
    const QString code = big5::fit(text(column), std::numeric_limits<int>::max());
    if (code.trimmed().isEmpty()) refuse(column, ::text("代號空白", "the code is blank"));
    if (std::ranges::any_of(code, isControl))
        refuse(column, ::text("代號含有控制字元", "the code has a control character"));
    refuseSpoiledNumber(*this, column, code);
    if (big5::width(code.trimmed()) > field.width)
        refuse(column, ::text("代號「%1」超過%2個字元", "the code \"%1\" is wider than %2")
                           .arg(code.left(50), QString::number(field.width)));
    return code;
}

void FileLine::refuse(int column, const QString &reason) const {
    throw ImportError(::text("第%1行第%2欄：", "Line %1, column %2: ").arg(number).arg(column + 1) + reason);
}

bool readImportFile(const QString &file, const FileFormat &format,
                    const std::function<void(const FileLine &)> &take, const Going &going) {
    int lines = 0;
    std::optional<int> titles;
    const Lines each = [&](FileLine line, double part) {
        const int filled = filledCells(line.cells);
        if (filled == 0 && line.faults.empty()) return true;
        if (format.titles && !titles) {
            titles = filled;
            return true;
        }
        // take() gets the line before its columns are counted, so its own complaint comes first. A
        // refusal can thus follow lines already taken, and the caller must be able to discard
        // them.
        take(line);
        // A title line with 8 filled cells allows 8 in the lines below it, even if the format
        // needs only 5.
        if (format.kind == FileFormat::Csv && format.columns > 0)
            checkColumns(line, format.columns, std::max(format.columns, titles.value_or(0)));
        return ++lines % 500 != 0 || !going || going(part);
    };
    const auto row = [&](SheetRow row, double part) {
        return each({row.number, std::move(row.cells), std::move(row.faults)}, part);
    };
    // A stopped import leaves here, before the count of lines could make it look like an empty
    // file.
    if (!(format.kind == FileFormat::Sheet ? readSheet(file, row) : readText(file, format, each)))
        return false;
    if (lines == 0) throw ImportError(text("檔案內沒有可匯入的資料", "The file has nothing to import"));
    return true;
}
