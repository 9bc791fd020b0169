#include "base/csv.h"
#include "base/big5.h"
#include <QStringDecoder>
#include <stdexcept>

namespace {
QString decoded(const QByteArray &file) {
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(file);
    return utf8.hasError() ? big5::decode(file) : text;
}
}

QString csv::line(const QStringList &texts) {
    QStringList cells;
    for (QString text : texts) {
        if (text.contains(u',') || text.contains(u'"') || text.contains(u'\n') || text.contains(u'\r'))
            text = u'"' + text.replace(u'"', QLatin1String("\"\"")) + u'"';
        cells << text;
    }
    return cells.join(u',');
}

QList<QStringList> csv::rows(const QByteArray &file, QChar separator) {
    const QString text = decoded(file);
    QList<QStringList> rows;
    QStringList row;
    QString cell;
    bool quoted = false;
    const auto endRow = [&] {
        row << cell;
        cell.clear();
        if (row.size() > 1 || !row[0].trimmed().isEmpty()) rows << row;
        row.clear();
    };
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar c = text[i];
        if (quoted) {
            if (c != u'"')
                cell += c;
            else if (i + 1 < text.size() && text[i + 1] == u'"')
                cell += text[++i];
            else
                quoted = false;
        } else if (c == u'"' && cell.isEmpty()) {
            quoted = true;
        } else if (c == separator) {
            row << cell;
            cell.clear();
        } else if (c == u'\n') {
            endRow();
        } else if (c != u'\r') {
            cell += c;
        }
    }
    if (quoted) throw std::runtime_error("引號沒有結束");
    if (!cell.isEmpty() || !row.isEmpty()) endRow();
    return rows;
}
