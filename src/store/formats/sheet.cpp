/*
 * Reads the first sheet of a spreadsheet and hands it over row by row as texts. readSheet() picks
 * the way by the first four bytes of the file, not by its name: ZIP files go to Book, which
 * unpacks and parses the XML parts itself, the older binary kind to readXls(), which uses FreeXL
 * after a trial in a child process. Both ways fill a SheetRow through put() and mark cells without
 * a reliable value in its faults. A taker that returns false ends the reading; a file that can't
 * be read ends in refuse(), which throws.
 */
#include "store/formats/sheet.h"
#include "base/text.h"
#include "store/formats/import_file.h"
#include "store/formats/xls_formulas.h"
#include <QBuffer>
#include <QDate>
#include <QFile>
#include <QRegularExpression>
#include <QXmlStreamReader>
#include <csignal>
#include <freexl.h>
#include <memory>
#include <set>
#include <sys/resource.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zip.h>

namespace {
// A row beyond the limit makes Book refuse the file, whereas put() silently drops cells beyond the
// last column.
constexpr int mostRows = 1'048'576, mostColumns = 256;
constexpr qint64 mostBytes = 300'000'000; ///< of one part, unpacked
constexpr qint64 mostCells = 4'000'000;   ///< that stand in memory at once

[[noreturn]] void refuse(const QString &file, const QString &reason) {
    throw ImportError(text("無法讀取檔案 %1：%2", "Can't read %1: %2").arg(file, reason));
}

QString notASheet() { return text("不是試算表檔案", "this is not a spreadsheet"); }

QString tooLarge() {
    return text("內容太大,請刪除多餘的欄與列,或另存為 CSV 檔",
                "too large: delete the columns and rows that aren't needed, or save it as CSV");
}

/// Spreadsheets keep 35.1 as the nearest binary number; 15 digits give back what was typed.
QString numberText(double number) {
    // 0.30000000000000004 becomes 0.3 here. The second step writes it without an exponent, so that
    // 1e20 comes out as digits.
    const double typed = QString::number(number, 'g', 15).toDouble();
    return QString::number(typed, 'f', QLocale::FloatingPointShortest);
}

QString faultyValue() { return text("儲存格是錯誤值,例如 #N/A", "the cell holds an error such as #N/A"); }

QString unsavedResult() {
    return text(
        "公式的結果未存在檔案內,請以試算表程式開啟後另存為 .xlsx 檔",
        "the file lacks the result of this formula: open it in a spreadsheet program and save it as .xlsx");
}

void put(SheetRow &row, int column, QString cell) {
    while (!cell.isEmpty() && cell.back().isSpace()) cell.chop(1);
    if (cell.isEmpty() || column >= mostColumns) return;
    if (row.cells.size() <= column) row.cells.resize(column + 1);
    row.cells[column] = std::move(cell);
}

void put(SheetRow &row, int column, const FormulaResult &result) {
    // A result of 0 passes twice: it is stored as "0" here and gets a fault below, so it can still
    // be read as a number.
    if (const double *number = std::get_if<double>(&result)) put(row, column, numberText(*number));
    if (const QString *text = std::get_if<QString>(&result)) put(row, column, *text);
    if (result == FormulaResult(NoResult::Error)) {
        put(row, column, QString("#N/A"));
        row.faults[column] = faultyValue();
    } else if (result == FormulaResult(NoResult::Missing) || result == FormulaResult(0.0)) {
        row.faults[column] = unsavedResult(); // some programs save 0 in place of a text
    }
}

/// Ends the process when its memory has grown too much since the first call. A limit set by the system would
/// not do: FreeXL doesn't report memory that it failed to get.
void watchGrowth(int = 0) {
    constexpr long mostKilobytes = 150'000; // 4 million cells with their texts
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    // Set once, in the call that trialOpening() makes before it starts the timer; later calls
    // measure against it.
    static const long atFirst = used.ru_maxrss;
    // FreeXL's codes are zero or negative, an exit status isn't, hence the sign; trialOpening()
    // turns it back.
    if (used.ru_maxrss - atFirst > mostKilobytes) _exit(-FREEXL_INSUFFICIENT_MEMORY);
}

/// FreeXL fills memory for all cells that a file claims to have, used or not, and a damaged file can crash or
/// hang it. So a child process opens the file first. Gives FreeXL's result.
int trialOpening(const QByteArray &file) {
    const pid_t child = fork();
    if (child == 0) {
        // A hanging file costs at most 20 seconds of processor time; then the system kills the
        // child. The second limit keeps a crash from leaving a core file.
        const rlimit seconds{20, 20}, none{0, 0};
        setrlimit(RLIMIT_CPU, &seconds);
        setrlimit(RLIMIT_CORE, &none);
        watchGrowth();
        signal(SIGPROF, watchGrowth);
        const itimerval often{{0, 2000}, {0, 2000}};
        setitimer(ITIMER_PROF, &often, nullptr);
        const void *book = nullptr;
        // Leaves without the exit handlers and buffers inherited from the parent, which must not
        // run twice.
        _exit(-freexl_open(file, &book));
    }
    if (child < 0) return FREEXL_INSUFFICIENT_MEMORY;
    int status = 0;
    while (waitpid(child, &status, 0) < 0 && errno == EINTR) continue;
    return WIFEXITED(status) ? -WEXITSTATUS(status) : FREEXL_CRAFTED_FILE;
}

bool readXls(QFile &opened, const SheetRowTaker &take) {
    const QString file = opened.fileName();
    if (const int tried = trialOpening(QFile::encodeName(file)); tried != FREEXL_OK)
        refuse(file, tried == FREEXL_INSUFFICIENT_MEMORY ? tooLarge() : notASheet());
    const void *book = nullptr;
    const int result = freexl_open(QFile::encodeName(file), &book);
    const std::unique_ptr<const void, decltype(&freexl_close)> closing(book, &freexl_close);
    unsigned rows = 0;
    unsigned short columns = 0;
    if (result != FREEXL_OK || freexl_select_active_worksheet(book, 0) != FREEXL_OK ||
        freexl_worksheet_dimensions(book, &rows, &columns) != FREEXL_OK)
        refuse(file, notASheet());
    const FormulaResults formulas = formulaResults(opened.readAll());
    for (unsigned y = 0; y < rows; ++y) {
        SheetRow row{.number = int(y) + 1};
        for (unsigned short x = 0; x < columns; ++x) {
            FreeXL_CellValue cell;
            if (freexl_get_cell_value(book, y, x, &cell) != FREEXL_OK) continue;
            switch (cell.type) {
            case FREEXL_CELL_INT: put(row, x, QString::number(cell.value.int_value)); break;
            case FREEXL_CELL_DOUBLE: put(row, x, numberText(cell.value.double_value)); break;
            case FREEXL_CELL_DATETIME: put(row, x, QString::fromUtf8(cell.value.text_value).left(10)); break;
            case FREEXL_CELL_NULL: break;
            default: put(row, x, QString::fromUtf8(cell.value.text_value));
            }
        }
        // The results are sorted by row, then column, so this visits those of row y. Coming after
        // the plain cells, they replace what FreeXL gave for the same place.
        for (auto at = formulas.lower_bound({y, 0}); at != formulas.end() && at->first.first == y; ++at)
            put(row, int(at->first.second), at->second);
        if (!take(std::move(row), double(y) / rows)) return false;
    }
    return true;
}

/// An .xlsx file: a ZIP file of XML parts.
class Book {
public:
    explicit Book(const QString &file)
        : m_file(file)
        , m_zip(zip_open(QFile::encodeName(file), ZIP_RDONLY, nullptr), &zip_discard) {
        if (!m_zip) refuse(file, notASheet());
        // Texts and date styles come first because cells refer to both by their position.
        readTexts();
        readDateStyles();
    }

    bool readFirstSheet(const SheetRowTaker &take) {
        // firstSheetName() also sets m_dayZero, so it has to run before any row is read.
        QByteArray data = part(firstSheetName());
        if (data.isEmpty()) refuse(m_file, notASheet());
        QBuffer buffer(&data); // read from a device, the text isn't decoded all at once
        buffer.open(QIODevice::ReadOnly);
        QXmlStreamReader xml(&buffer);
        int number = 0;
        while (!xml.atEnd()) {
            if (xml.readNext() != QXmlStreamReader::StartElement || xml.name() != u"row") continue;
            // Numbers only rise: r="5" after row 2 gives 5, while a row without r, or with a lower
            // one, gets the number after the previous row.
            number = std::max(number + 1, xml.attributes().value("r").toInt());
            if (number > mostRows) refuse(m_file, tooLarge());
            SheetRow row = readRow(xml);
            row.number = number;
            // A row cut short by an error isn't handed over.
            if (xml.hasError()) break;
            if (!take(std::move(row), double(buffer.pos()) / double(data.size()))) return false;
        }
        if (xml.hasError()) refuse(m_file, xml.errorString());
        return true;
    }

private:
    /// What a cell or a shared text holds.
    struct Content {
        QString text = {}; ///< the value, or the joined pieces of a text without phonetic hints
        bool formula = false, value = false;
    };

    SheetRow readRow(QXmlStreamReader &xml) const {
        SheetRow row;
        // contentOf() reads up to the end of each cell, so the next step finds the cell after it.
        // A cell without r takes the column after the last one.
        for (int column = 0; xml.readNextStartElement(); ++column) {
            const QXmlStreamAttributes about = xml.attributes();
            column = columnOf(about.value("r"), column);
            const bool date = m_dateStyles.contains(about.value("s").toInt());
            const QStringView type = about.value("t");
            const Content content = contentOf(xml);
            put(row, column, cellText(type, content.text, date));
            // An empty text is a result; an empty value of another type is none.
            if (type == u"e")
                row.faults[column] = faultyValue();
            else if (content.formula && content.text.isEmpty() && !(content.value && type == u"str"))
                row.faults[column] = unsavedResult();
        }
        return row;
    }

    // Starts on an opening tag and returns once its closing tag is read. depth counts the open
    // elements; readElementText() and skipCurrentElement() pass their own closing tag, so those
    // branches leave it alone. A text in two runs, AB and C, gives ABC.
    static Content contentOf(QXmlStreamReader &xml) {
        Content content;
        for (int depth = 1; depth > 0 && !xml.atEnd();) {
            if (xml.readNext() == QXmlStreamReader::EndElement) {
                --depth;
            } else if (xml.isStartElement() && (xml.name() == u"v" || xml.name() == u"t")) {
                content.value = true;
                content.text += xml.readElementText();
            } else if (xml.isStartElement() && xml.name() == u"rPh") {
                xml.skipCurrentElement();
            } else if (xml.isStartElement()) {
                content.formula |= xml.name() == u"f";
                ++depth;
            }
        }
        return content;
    }

    // Unpacks a whole part. One that doesn't exist gives empty data, so optional parts just yield
    // no elements; the size is checked before memory is taken for it.
    QByteArray part(const QString &name) {
        zip_stat_t about;
        const QByteArray key = name.toUtf8();
        if (zip_stat(m_zip.get(), key, ZIP_FL_NOCASE, &about) != 0) return {};
        if (about.size > mostBytes) refuse(m_file, tooLarge());
        const std::unique_ptr<zip_file_t, decltype(&zip_fclose)> file(
            zip_fopen(m_zip.get(), key, ZIP_FL_NOCASE), &zip_fclose);
        if (!file) refuse(m_file, zip_strerror(m_zip.get()));
        QByteArray data(qsizetype(about.size), 0);
        if (zip_fread(file.get(), data.data(), about.size) != zip_int64_t(about.size))
            refuse(m_file, notASheet());
        return data;
    }

    /// Calls `each` at every start of an element.
    template<class Each>
    void elements(const QString &name, Each each) {
        QXmlStreamReader xml(part(name));
        while (!xml.atEnd()) {
            xml.readNext();
            if (xml.isStartElement()) each(xml);
        }
    }

    // Finds the first sheet by its relation: the id of the first sheet element in the workbook
    // leads to the Target of the entry with that Id. Target worksheets/sheet2.xml gives
    // xl/worksheets/sheet2.xml, and /xl/worksheets/sheet2.xml only loses its slash. On the way the
    // workbook's date system goes to m_dayZero.
    QString firstSheetName() {
        QString id, target = "worksheets/sheet1.xml";
        elements("xl/workbook.xml", [&](QXmlStreamReader &xml) {
            if (const QString mode = xml.attributes().value("date1904").toString();
                mode == "1" || mode == "true")
                m_dayZero = QDate(1904, 1, 1);
            if (xml.name() != u"sheet" || !id.isEmpty()) return;
            for (const auto &attribute : xml.attributes())
                if (attribute.name() == u"id") id = attribute.value().toString();
        });
        elements("xl/_rels/workbook.xml.rels", [&](QXmlStreamReader &xml) {
            if (!id.isEmpty() && xml.attributes().value("Id") == id)
                target = xml.attributes().value("Target").toString();
        });
        return target.startsWith('/') ? target.mid(1) : "xl/" + target;
    }

    void readTexts() {
        elements("xl/sharedStrings.xml", [&](QXmlStreamReader &xml) {
            // Empty texts are added too, since cells name a text by its position.
            if (xml.name() == u"si") m_texts << contentOf(xml).text;
            if (m_texts.size() > mostCells) refuse(m_file, tooLarge());
        });
    }

    /// A date is a number whose style has a date format.
    void readDateStyles() {
        std::set<int> formats{14, 15, 16, 17, 22, 27, 28, 29, 30, 31, 34, 35, 36, 50, 51, 52, 53, 54, 57, 58};
        // Takes out what only looks like a date code: quoted and bracketed pieces, escaped
        // characters, General and exponents. [Red]0.00E+00 leaves 0.0000, without y, d or e.
        static const QRegularExpression noDate(R"("[^"]*"|\[[^\]]*\]|[\\_*].|general|e[-+])",
                                               QRegularExpression::CaseInsensitiveOption);
        // Only the xf elements inside cellXfs are numbered, as a cell's s counts those; the ones
        // in cellStyleXfs come earlier and are passed over.
        bool cells = false;
        int style = 0;
        elements("xl/styles.xml", [&](QXmlStreamReader &xml) {
            if (xml.name() == u"numFmt") {
                const QString code = xml.attributes().value("formatCode").toString().remove(noDate);
                if (code.contains(u'y', Qt::CaseInsensitive) || code.contains(u'd', Qt::CaseInsensitive) ||
                    code.contains(u'e', Qt::CaseInsensitive))
                    formats.insert(xml.attributes().value("numFmtId").toInt());
            }
            if (xml.name() == u"cellXfs")
                cells = true;
            else if (xml.name() == u"cellStyles")
                cells = false;
            else if (cells && xml.name() == u"xf" &&
                     formats.contains(xml.attributes().value("numFmtId").toInt()))
                m_dateStyles.insert(style++);
            else if (cells && xml.name() == u"xf")
                ++style;
        });
    }

    // Reads the letters as a number in base 26 with A as 1: AB12 gives 1 * 26 + 2 = 28, thus
    // column 27. Without letters it is `next`.
    static int columnOf(QStringView cell, int next) {
        int column = 0;
        for (QChar c : cell)
            if (c >= u'A' && c <= u'Z' && column < mostColumns) column = column * 26 + c.unicode() - u'A' + 1;
        return column > 0 ? column - 1 : next;
    }

    // A number type whose value can't be read, an empty one included, is returned as it stands.
    // With a date style 46382.75 gives 2026-12-26: the time of day is cut off. Below 1 it is a
    // time alone and stays a number.
    QString cellText(QStringView type, const QString &value, bool date) const {
        if (type == u"s") return m_texts.value(value.toInt());
        bool number = type.isEmpty() || type == u"n";
        const double read = number ? value.toDouble(&number) : 0;
        if (!number) return value;
        constexpr double lastDay = 2'950'000; // in the year 9976
        return date && read >= 1 && read < lastDay ? m_dayZero.addDays(qint64(read)).toString(Qt::ISODate)
                                                   : numberText(read);
    }

    QString m_file;
    std::unique_ptr<zip_t, decltype(&zip_discard)> m_zip;
    QStringList m_texts;
    std::set<int> m_dateStyles;
    // Day 0 lies two days before 1900 begins because spreadsheets count a 29 February 1900 that
    // never was; 61 is 1 March 1900. Replaced when the workbook counts from 1904.
    QDate m_dayZero{1899, 12, 30};
};
}

bool readSheet(const QString &name, const SheetRowTaker &take) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly)) refuse(name, file.errorString());
    if (file.size() > mostBytes) refuse(name, tooLarge());
    if (file.peek(4) == "PK\x03\x04") return Book(name).readFirstSheet(take);
    if (file.peek(4) != "\xD0\xCF\x11\xE0") refuse(name, notASheet());
    return readXls(file, take);
}
