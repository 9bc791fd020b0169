/*
 * Writes and reads comma-separated text. rows() decodes a file and collects what read() hands out
 * row by row; read() goes through the text once, keeping the current cell, the current row and
 * whether it is inside quotes.
 */
#include "base/csv.h"
#include "base/big5.h"
#include "base/text.h"
#include <QStringDecoder>
#include <stdexcept>

csv::OpenQuote::OpenQuote(int line)
    : std::runtime_error(
          text("第%1行的引號沒有結束", "the quote in line %1 is not closed").arg(line).toStdString()) {}

QString csv::decoded(const QByteArray &file) {
    // Stateless makes a character that is cut off at the end an error as well, which leads to
    // Big5.
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString text = utf8(file);
    return utf8.hasError() ? big5::decode(file) : text;
}

QString csv::line(const QStringList &texts) {
    QStringList cells;
    for (QString text : texts) {
        // Quotes inside are doubled: 5" pipe becomes "5"" pipe".
        if (text.contains(u',') || text.contains(u'"') || text.contains(u'\n') || text.contains(u'\r'))
            text = u'"' + text.replace(u'"', QLatin1String("\"\"")) + u'"';
        cells << text;
    }
    return cells.join(u',');
}

bool csv::read(const QString &text, QChar separator, const RowTaker &take) {
    QStringList row;
    QString cell;
    bool quoted = false;
    int line = 1, firstLine = 1;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        // Breaks inside quotes count too, so firstLine stays right after a cell of several lines.
        if (c == u'\n') ++line;
        if (quoted) {
            if (c != u'"')
                cell += c;
            else if (i + 1 < text.size() && text[i + 1] == u'"')
                cell += text[++i];
            else
                quoted = false;
        } else if (c == u'"' && cell.isEmpty()) {
            // Only at the start of a cell does a quote open anything; in 5" pipe it is plain text.
            quoted = true;
        } else if (c == separator) {
            row << std::exchange(cell, {});
        } else if (c == u'\n') {
            row << std::exchange(cell, {});
            if (!take(firstLine, std::exchange(row, {}), double(i) / double(text.size()))) return false;
            firstLine = line;
        } else if (c != u'\r') {
            // Outside quotes a carriage return is dropped, so both kinds of line end give the same
            // cells.
            cell += c;
        }
    }
    if (quoted) throw OpenQuote(firstLine);
    // A last row without a line break is handed over here. After a final break both are empty, and
    // no extra row arises.
    return (cell.isEmpty() && row.isEmpty()) || take(firstLine, row << cell, 1);
}

QList<QStringList> csv::rows(const QByteArray &file, QChar separator) {
    QList<QStringList> rows;
    read(decoded(file), separator, [&](int, const QStringList &row, double) {
        // Each row has at least one cell, so row[0] exists. A line with just a separator has two
        // cells and is kept.
        if (row.size() > 1 || !row[0].trimmed().isEmpty()) rows << row;
        return true;
    });
    return rows;
}
