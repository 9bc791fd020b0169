#pragma once
#include <QByteArray>
#include <QString>

/// The shop's text lives in Big5 widths: a Chinese character counts two bytes, a letter one.
namespace big5 {
/// Throws std::runtime_error, in words for the user, when the system can't convert Big5. Texts would then
/// sort in another order than the one in which every index was written.
void requireConverter();

int width(QStringView text);
/// The beginning of the text that fits into `bytes`, cut between characters, without trailing blanks.
QString fit(QStringView text, int bytes);
/// Exactly `bytes` wide, padded with blanks on the right.
QString padded(QStringView text, int bytes);

/// The first character that Big5 lacks; empty when it has them all.
QString missingIn(QStringView text);
/// A character that Big5 lacks becomes '?'.
QByteArray encode(QStringView text);
QString decode(QByteArrayView bytes);

/// Compares two UTF-8 texts in the order of their Big5 bytes. Trailing blanks don't count.
int compareUtf8(std::string_view a, std::string_view b);
inline int compare(const QString &a, const QString &b) {
    return compareUtf8(a.toStdString(), b.toStdString());
}
}
