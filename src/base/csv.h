#pragma once
#include <QByteArray>
#include <QStringList>
#include <functional>
#include <stdexcept>

/// Comma-separated texts as spreadsheets write and read them.
namespace csv {
/// One line without its end; texts with commas, quotes or line breaks stand in quotes.
QString line(const QStringList &texts);

struct OpenQuote : std::runtime_error {
    explicit OpenQuote(int line); ///< `line` is where the row with the unclosed quote begins
};
/// Takes a row with the number of its first line and the part of the file that is done. False stops.
using RowTaker = std::function<bool(int line, QStringList cells, double part)>;

/// The text of a file in UTF-8 (with or without a byte order mark) or Big5.
QString decoded(const QByteArray &file);
/// Hands `take` every row, blank lines too. False when `take` stopped it. Throws OpenQuote.
bool read(const QString &text, QChar separator, const RowTaker &take);
/// The rows of a whole file. Blank lines are left out. Throws OpenQuote.
QList<QStringList> rows(const QByteArray &file, QChar separator = u',');
}
