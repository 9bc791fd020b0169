#pragma once
#include <QByteArray>
#include <QStringList>

/// Comma-separated texts as spreadsheets write and read them.
namespace csv {
/// One line without its end; texts with commas, quotes or line breaks stand in quotes.
QString line(const QStringList &texts);
/// The rows of a whole file in UTF-8 (with or without its mark) or Big5. Blank lines are left out.
/// Throws std::runtime_error when a quote is never closed.
QList<QStringList> rows(const QByteArray &file, QChar separator = u',');
}
