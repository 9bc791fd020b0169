#include "store/formats/xls_formulas.h"
#include "base/big5.h"
#include <QtEndian>

namespace {
/// The number at this place in the bytes; 0 beyond their end.
template<class Number>
Number numberAt(const QByteArray &bytes, qint64 at) {
    return at + qint64(sizeof(Number)) <= bytes.size() ? qFromLittleEndian<Number>(bytes.constData() + at)
                                                       : 0;
}

/// An .xls file is built like a small disk: sectors, and a table that names the next one for each.
struct Sectors {
    QByteArray bytes;
    qint64 size;
    QByteArray table = {};

    QByteArray at(qint64 sector) const { return bytes.mid(sector * size, size); }

    QByteArray chain(qint64 sector) const {
        QByteArray all;
        for (qint64 left = bytes.size() / size + 1; left > 0 && sector * 4 < table.size(); --left) {
            all += at(sector);
            sector = numberAt<quint32>(table, sector * 4);
        }
        return all;
    }
};

Sectors sectorsOf(const QByteArray &xls) {
    const qint64 size = numberAt<quint16>(xls, 30) == 12 ? 4096 : 512;
    Sectors disk{xls.mid(size), size};
    // The sectors of the table are listed in the header, and further in sectors that each name the next.
    QByteArray listed = xls.mid(76, 436), more = disk.at(numberAt<quint32>(xls, 68));
    for (; more.size() == size && listed.size() < xls.size();
         more = disk.at(numberAt<quint32>(more, size - 4)))
        listed += more.chopped(4);
    for (qint64 at = 0; at < listed.size() && disk.table.size() < xls.size(); at += 4)
        disk.table += disk.at(numberAt<quint32>(listed, at));
    return disk;
}

QString wideText(const QByteArray &bytes) {
    QString text;
    for (qint64 at = 0; at + 1 < bytes.size(); at += 2) text += QChar(numberAt<quint16>(bytes, at));
    return text;
}

/// The records of all sheets. Less than 4096 bytes lie in small sectors inside the directory's first entry.
QByteArray workbookOf(const QByteArray &xls) {
    const Sectors disk = sectorsOf(xls);
    const QByteArray directory = disk.chain(numberAt<quint32>(xls, 48));
    for (const char *wanted : {"workbook", "book"})
        for (qint64 at = 0; at < directory.size(); at += 128) {
            if (wideText(directory.mid(at, 64)).section(QChar(0), 0, 0).toLower() != wanted) continue;
            const quint32 first = numberAt<quint32>(directory, at + 116);
            if (numberAt<quint32>(directory, at + 120) >= 4096) return disk.chain(first);
            return Sectors{disk.chain(numberAt<quint32>(directory, 116)), 64,
                           disk.chain(numberAt<quint32>(xls, 60))}
                .chain(first);
        }
    return {};
}

/// The saved result of a formula; a text follows in the next record.
FormulaResult resultIn(const QByteArray &formula) {
    enum Kind { Text, Truth, Error, Empty };
    if (numberAt<quint16>(formula, 12) != 0xFFFF) return numberAt<double>(formula, 6);
    if (formula[6] == Truth) return formula[8] ? 1.0 : 0.0;
    return formula[6] == Error ? NoResult::Error : NoResult::Missing;
}

QString textIn(const QByteArray &record, bool unicode) {
    const int length = numberAt<quint16>(record, 0);
    if (!unicode) return big5::decode(record.mid(2, length));
    const bool wide = numberAt<quint8>(record, 2) & 1;
    return wide ? wideText(record.mid(3, 2 * length)) : QString::fromLatin1(record.mid(3, length));
}
}

FormulaResults formulaResults(const QByteArray &xls) {
    enum Record {
        Formula = 0x06,
        End = 0x0A,
        SheetPlace = 0x85,
        TruthOrError = 0x205,
        Text = 0x207,
        Begin = 0x809
    };
    const QByteArray book = workbookOf(xls);
    const bool unicode = numberAt<quint16>(book, 4) >= 0x600;
    FormulaResults results;
    FormulaResults::key_type cell;
    qint64 sheet = -1;
    int depth = 0; // a chart on the sheet has a begin and an end of its own
    for (qint64 at = 0; at + 4 <= book.size(); at += 4 + numberAt<quint16>(book, at + 2)) {
        const int kind = numberAt<quint16>(book, at);
        const QByteArray record = book.mid(at + 4, numberAt<quint16>(book, at + 2));
        if (kind == SheetPlace && sheet < 0) sheet = numberAt<quint32>(record, 0);
        if (sheet < 0 || at < sheet) continue;
        if (kind == Begin) ++depth;
        if (kind == End && --depth <= 0) break;
        if (kind == Formula) {
            cell = {numberAt<quint16>(record, 0), numberAt<quint16>(record, 2)};
            results[cell] = resultIn(record);
        }
        if (kind == TruthOrError && numberAt<quint8>(record, 7) == 1)
            results[{numberAt<quint16>(record, 0), numberAt<quint16>(record, 2)}] = NoResult::Error;
        if (kind == Text && !results.empty()) results[cell] = textIn(record, unicode);
    }
    return results;
}
