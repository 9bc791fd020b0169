/*
 * Moves a .DBF table and its memo file from one Chinese code page to the other without shifting a
 * byte: a text is replaced only by one of the same length. setdb_code picks the conversion, loads
 * both files into a Table, converts them in memory and only then saves, so a refusal in a living
 * record comes before anything is written. convertAll walks descriptors and records, convertField
 * finds where a field's text lies, and convert changes the bytes there. The set of memo blocks
 * already visited is shared by all fields and records, and also tells save whether the memo file
 * has to be written.
 */
#include "store/formats/table_code.h"
#include "base/paths.h"
#include "base/simplified.h"
#include "base/whole_file.h"
#include "store/formats/table_file.h"
#include <QStringDecoder>
#include <QStringEncoder>
#include <QtEndian>
#include <set>

namespace {
struct Conversion {
    const char *code, *from, *to;
    char mark; ///< of the code page, in the header
    QString (*map)(const QString &);
};
constexpr Conversion conversions[] = {{"BIG", "GBK", "Big5", 0x78, gb2big},
                                      {"GB", "Big5", "GBK", 0x7A, big2gb},
                                      {"GB2", "Big5", "GBK", 0x7A, nullptr}};

QString decoded(const char *codePage, const QByteArray &bytes) {
    return QStringDecoder(codePage).decode(bytes);
}

/// Both code pages take two bytes for a character, so a text stays where it is. False when it can't be kept
/// whole.
bool convert(const Conversion &conversion, QByteArray &file, qint64 at, qint64 length) {
    const QByteArray before = file.mid(at, length);
    // ASCII reads the same in both code pages, so blank and plain Latin texts skip the round trip
    // below.
    if (std::ranges::all_of(before, [](char c) { return quint8(c) < 0x80; })) return true;
    QString text = decoded(conversion.from, before);
    // Either character in the decoded text means refusal, before the map or the encoder could turn
    // it into bytes that look valid.
    if (text.contains(QChar::ReplacementCharacter) || text.contains(u'\x1A')) return false;
    if (conversion.map) text = conversion.map(text);
    const QByteArray after = QStringEncoder(conversion.to).encode(text);
    // Reading the new bytes back shows a character that the target page lacks: it returns as a
    // different one or changes the length. The equal size also keeps every later field at its
    // offset.
    if (after.size() != before.size() || decoded(conversion.to, after) != text) return false;
    file.replace(at, length, after);
    return true;
}

/// A variable text that doesn't fill its field has its length in the last byte.
int usedOf(const QByteArray &field) {
    const int length = quint8(field.back());
    // In a field of 10 bytes ending in 4, bytes 4 to 8 must be blank for the 4 to count as a
    // length. A last byte of 65 can't be one, so all 10 bytes are text.
    const bool counted = length < field.size() && std::ranges::all_of(field.mid(length).chopped(1),
                                                                      [](char c) { return c == ' ' || !c; });
    return counted ? length : int(field.size());
}

QByteArray contentOf(const QString &path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw TableFileError(path + ": 檔案無法開啟");
    return file.readAll();
}

/// A table and its memos, in memory.
class Table {
public:
    // Members are initialized in the order of their declaration, so m_memoPath has to stay
    // declared before m_memos, which reads from it.
    explicit Table(const QString &path)
        : m_path(path)
        , m_count(TableFile(path).recordCount()) // which refuses what is damaged
        , m_memoPath(findFile(QFileInfo(path).dir(), QFileInfo(path).completeBaseName() + ".fpt"))
        , m_table(contentOf(path))
        , m_memos(m_memoPath.isEmpty() ? QByteArray() : contentOf(m_memoPath)) {}

    void convertAll(const Conversion &conversion) {
        constexpr int descriptor = 32;
        const int start = qFromLittleEndian<quint16>(m_table.constData() + 8),
                  length = qFromLittleEndian<quint16>(m_table.constData() + 10);
        // Byte 0 of a record is the deletion mark, so the first field begins at 1.
        int offset = 1;
        for (int at = descriptor; at + descriptor <= start && m_table.at(at) != '\r'; at += descriptor) {
            const int width = quint8(m_table.at(at + 16));
            for (qint64 i = 0; i < m_count && width > 0; ++i) {
                const qint64 record = start + i * length;
                // A deleted record is converted too, since it may be undeleted, but it is no reason to refuse
                // the table.
                if (convertField(conversion, m_table.at(at + 11), record + offset, width) ||
                    m_table.at(record) == '*')
                    continue;
                const QString field = QString::fromLatin1(m_table.mid(at, 11).constData());
                throw TableFileError(
                    Blemish{QFileInfo(m_path).fileName(), i + 1, field, "有無法轉換的字", "檔案未變更"}
                        .text());
            }
            offset += width;
        }
        m_table[29] = conversion.mark;
    }

    /// Both files are written before either takes the place of the old one.
    void save() const {
        WholeFile table(m_path), memos(m_memoPath);
        const auto put = [](WholeFile &file, const QByteArray &bytes) {
            return file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size() && file.flush();
        };
        const bool none = m_converted.empty();
        // The memos go first, and a failure there leaves the old table in place. Without visited
        // blocks the memo file isn't touched, as its path may be empty.
        if (!put(table, m_table) || !(none || (put(memos, m_memos) && memos.commit())) || !table.commit())
            throw TableFileError(m_path + ": 寫入失敗");
    }

private:
    bool convertField(const Conversion &conversion, char kind, qint64 at, int width) {
        const QByteArray field = m_table.mid(at, width);
        if (kind == 'C' || kind == 'V')
            return convert(conversion, m_table, at, kind == 'V' ? usedOf(field) : width);
        if (kind != 'M') return true;
        // A field of 4 bytes holds the block number in binary, a wider one holds it as digits.
        const qint64 block = width == 4 ? qFromLittleEndian<quint32>(field.data()) : field.trimmed().toUInt();
        // Records may share a block. Converting it a second time would decode bytes of the new
        // page as the old one.
        if (block == 0 || !m_converted.insert(block).second) return true;
        if (m_memos.size() < 8) return false;
        // With a block size of 64, block 8 starts at byte 512. A stated size of 0 counts as 1.
        const qint64 memo = block * std::max<int>(1, qFromBigEndian<quint16>(m_memos.constData() + 6));
        if (memo + 8 > m_memos.size()) return false;
        const bool isText = qFromBigEndian<quint32>(m_memos.constData() + memo) == 1;
        const qint64 length = qFromBigEndian<quint32>(m_memos.constData() + memo + 4);
        return !isText ||
               (memo + 8 + length <= m_memos.size() && convert(conversion, m_memos, memo + 8, length));
    }

    const QString m_path;
    const qint64 m_count;
    const QString m_memoPath;
    QByteArray m_table, m_memos;
    std::set<qint64> m_converted; ///< memo blocks
};
}

void setdb_code(const QString &path, const QString &code) {
    if (!path.endsWith(".dbf", Qt::CaseInsensitive)) throw TableFileError(path + ": 不是 .DBF 檔案");
    for (const Conversion &conversion : conversions) {
        if (code.toUpper() != QLatin1String(conversion.code)) continue;
        Table table(path);
        table.convertAll(conversion);
        return table.save();
    }
    throw TableFileError("內碼要是 BIG、GB 或 GB2");
}
