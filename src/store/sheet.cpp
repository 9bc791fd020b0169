#include "store/sheet.h"
#include "base/csv.h"
#include "base/text.h"
#include <QDate>
#include <QFile>
#include <QRegularExpression>
#include <QXmlStreamReader>
#include <freexl.h>
#include <memory>
#include <set>
#include <zip.h>

namespace {
constexpr int mostRows = 1'048'576, mostColumns = 16'384; ///< of any spreadsheet program
constexpr qint64 mostBytes = 500'000'000;                 ///< of one part, unpacked

[[noreturn]] void refuse(const QString &file, const QString &reason) {
    throw std::runtime_error(
        text("無法讀取檔案 %1：%2", "Can't read %1: %2").arg(file, reason).toStdString());
}

QString notASheet() { return text("不是試算表檔案", "this is not a spreadsheet"); }

/// Spreadsheets keep 35.1 as the nearest binary number; 15 digits give back what was typed.
QString numberText(double number) {
    QString result = QString::number(number, 'g', 15);
    return result.contains(u'e') ? QString::number(number, 'f', 0) : result;
}

std::vector<QStringList> readXls(const QString &file) {
    const void *book = nullptr;
    if (freexl_open(QFile::encodeName(file), &book) != FREEXL_OK) refuse(file, notASheet());
    const std::unique_ptr<const void, decltype(&freexl_close)> closing(book, &freexl_close);
    unsigned rows = 0;
    unsigned short columns = 0;
    if (freexl_select_active_worksheet(book, 0) != FREEXL_OK ||
        freexl_worksheet_dimensions(book, &rows, &columns) != FREEXL_OK)
        refuse(file, notASheet());
    std::vector<QStringList> sheet;
    for (unsigned y = 0; y < rows; ++y) {
        QStringList &row = sheet.emplace_back();
        for (unsigned short x = 0; x < columns; ++x) {
            FreeXL_CellValue cell;
            if (freexl_get_cell_value(book, y, x, &cell) != FREEXL_OK) cell.type = FREEXL_CELL_NULL;
            switch (cell.type) {
            case FREEXL_CELL_INT: row << QString::number(cell.value.int_value); break;
            case FREEXL_CELL_DOUBLE: row << numberText(cell.value.double_value); break;
            case FREEXL_CELL_NULL: row << QString(); break;
            default: row << QString::fromUtf8(cell.value.text_value).trimmed();
            }
        }
    }
    return sheet;
}

/// An .xlsx file: a ZIP file of XML parts.
class Book {
public:
    explicit Book(const QString &file)
        : m_file(file)
        , m_zip(zip_open(QFile::encodeName(file), ZIP_RDONLY, nullptr), &zip_discard) {
        if (!m_zip) refuse(file, notASheet());
        readTexts();
        readDateStyles();
    }

    std::vector<QStringList> firstSheet() {
        std::vector<QStringList> sheet;
        const QByteArray data = part(firstSheetName());
        if (data.isEmpty()) refuse(m_file, notASheet());
        QXmlStreamReader xml(data);
        QString type, value;
        int column = 0;
        bool date = false;
        while (!xml.atEnd()) {
            xml.readNext();
            if (xml.isStartElement() && xml.name() == u"row") {
                const int number = xml.attributes().value("r").toInt();
                sheet.resize(qBound(int(sheet.size()) + 1, number, mostRows));
            } else if (xml.isStartElement() && xml.name() == u"c") {
                type = xml.attributes().value("t").toString();
                date = type.isEmpty() && m_dateStyles.contains(xml.attributes().value("s").toInt());
                value.clear();
                column = columnOf(xml.attributes().value("r"), sheet.empty() ? 0 : int(sheet.back().size()));
            } else if (xml.isStartElement() && (xml.name() == u"v" || xml.name() == u"t")) {
                value += xml.readElementText();
            } else if (xml.isEndElement() && xml.name() == u"c" && !sheet.empty() && column < mostColumns) {
                QStringList &row = sheet.back();
                while (row.size() < column) row << QString();
                row << cellText(type, value, date);
            }
        }
        if (xml.hasError()) refuse(m_file, xml.errorString());
        return sheet;
    }

private:
    QByteArray part(const QString &name) {
        zip_stat_t about;
        const QByteArray key = name.toUtf8();
        if (zip_stat(m_zip.get(), key, ZIP_FL_NOCASE, &about) != 0) return {};
        if (about.size > mostBytes) refuse(m_file, text("內容太大", "too large"));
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

    QString firstSheetName() {
        QString id, target = "worksheets/sheet1.xml";
        elements("xl/workbook.xml", [&](QXmlStreamReader &xml) {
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
            if (xml.name() == u"si")
                m_texts << QString();
            else if (xml.name() == u"rPh")
                xml.skipCurrentElement(); // how it is read aloud
            else if (xml.name() == u"t" && !m_texts.isEmpty())
                m_texts.last() += xml.readElementText();
        });
    }

    /// A date is a number whose style has a date format.
    void readDateStyles() {
        std::set<int> formats{14, 15, 16, 17, 22, 27, 28, 29, 30, 31, 34, 35, 36, 50, 51, 52, 53, 54, 57, 58};
        static const QRegularExpression quoted(R"("[^"]*"|\[[^\]]*\]|\\.)");
        bool cells = false;
        int style = 0;
        elements("xl/styles.xml", [&](QXmlStreamReader &xml) {
            if (xml.name() == u"numFmt") {
                const QString code = xml.attributes().value("formatCode").toString().remove(quoted);
                if (code.contains(u'y', Qt::CaseInsensitive) || code.contains(u'd', Qt::CaseInsensitive) ||
                    code.contains(u'e'))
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

    static int columnOf(QStringView cell, int next) {
        int column = 0;
        for (QChar c : cell)
            if (c >= u'A' && c <= u'Z' && column < mostColumns) column = column * 26 + c.unicode() - u'A' + 1;
        return column > 0 ? column - 1 : next;
    }

    QString cellText(const QString &type, const QString &value, bool date) const {
        if (type == "s") return m_texts.value(value.toInt()).trimmed();
        if (!type.isEmpty() && type != "n") return value.trimmed();
        bool number = false;
        const double read = value.toDouble(&number);
        if (!number) return value.trimmed();
        return date ? QDate(1899, 12, 30).addDays(qint64(read)).toString(Qt::ISODate) : numberText(read);
    }

    QString m_file;
    std::unique_ptr<zip_t, decltype(&zip_discard)> m_zip;
    QStringList m_texts;
    std::set<int> m_dateStyles;
};

std::vector<QStringList> readCsv(const QString &name) {
    QFile file(name);
    if (!file.open(QIODevice::ReadOnly)) refuse(name, file.errorString());
    try {
        const auto rows = csv::rows(file.readAll());
        return {rows.begin(), rows.end()};
    } catch (const std::runtime_error &error) {
        refuse(name, error.what());
    }
}
}

std::vector<QStringList> readSheet(const QString &file) {
    QFile beginning(file);
    if (!beginning.open(QIODevice::ReadOnly)) refuse(file, beginning.errorString());
    const QByteArray mark = beginning.read(4);
    if (mark.startsWith("PK")) return Book(file).firstSheet();
    if (mark == "\xD0\xCF\x11\xE0") return readXls(file);
    return readCsv(file);
}
