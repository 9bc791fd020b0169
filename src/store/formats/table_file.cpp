/*
 * Reads, writes and trims .DBF tables with their .FPT memo files. A TableFile checks the header
 * and field descriptors when it is constructed, and then hands out records through eachRecord,
 * which readEach turns into rows by way of value, number and memo. Its fields, places and columns
 * are parallel lists, and the number of the current record is kept so that a blemish can name it.
 * Damage goes to mend, which throws when nobody listens, and lesser oddities to remark, which
 * doesn't. In the other direction, RecordWriter makes the bytes of a record, both for a new file
 * and for one refilled in place, while keepFirstOfEach copies raw records without decoding them.
 */
#include "store/formats/table_file.h"
#include "base/big5.h"
#include "base/paths.h"
#include "base/whole_file.h"
#include <QDate>
#include <QFileInfo>
#include <QtEndian>
#include <algorithm>

namespace {
// A header for 3 fields takes 32 + 3 * 32 + 1 + 263 = 392 bytes, the 1 being the '\r' that ends
// the descriptors.
constexpr int descriptorSize = 32, backlink = 263; ///< the room for the database's name after the fields
constexpr int memoBlock = 64;
constexpr char bigFive = 0x78;

char kindOf(schema::Type type) {
    switch (type) {
    case schema::Type::Text: return 'C';
    case schema::Type::Number: return 'N';
    case schema::Type::Integer: return 'I';
    case schema::Type::Date: return 'D';
    case schema::Type::Memo: return 'M';
    }
    return 'C';
}

// Without a type a field is left out of the rows, but readFields still has to count its width.
std::optional<schema::Type> typeOf(char kind) {
    switch (kind) {
    case 'C': return schema::Type::Text;
    case 'N':
    case 'F': return schema::Type::Number;
    case 'I': return schema::Type::Integer;
    case 'D': return schema::Type::Date;
    case 'M': return schema::Type::Memo;
    default: return std::nullopt;
    }
}

// Dates are 8 digits, integers and memo block numbers 4 binary bytes, whatever width the schema
// gives. The header and RecordWriter must agree on these widths.
int widthInRecord(const schema::Field &field) {
    switch (field.type) {
    case schema::Type::Date: return 8;
    case schema::Type::Integer:
    case schema::Type::Memo: return 4;
    default: return field.width;
    }
}

// Padding can be cut off bytewise, since neither a space nor a zero occurs as the second byte of a
// Big5 character.
QString decoded(QByteArrayView bytes) {
    while (!bytes.isEmpty() && (bytes.back() == ' ' || bytes.back() == '\0')) bytes.chop(1);
    if (std::ranges::all_of(bytes, [](char c) { return quint8(c) < 0x80; }))
        return QString::fromLatin1(bytes);
    return big5::decode(bytes);
}

[[noreturn]] void fail(const QString &path, const QString &reason) {
    throw TableFileError(QFileInfo(path).fileName() + ": " + reason);
}

/// The fixed bytes of one record. `memo` stores a text outside and gives its place.
class RecordWriter {
public:
    // Only a reference is kept, so the fields must outlive the writer.
    explicit RecordWriter(const std::vector<schema::Field> &fields) : m_fields(fields) {}

    QByteArray record(const Row &row, const std::function<quint32(const QString &)> &memo) const {
        // The leading space marks the record as not deleted.
        QByteArray bytes(" ");
        for (const schema::Field &field : m_fields) {
            // Columns are looked up in lower case. One that the row lacks is written as an empty
            // Value fitted to the field.
            const int at = row.find(QByteArray(field.name).toLower().toStdString());
            const Value value = Store::fitted(field, at < 0 ? Value() : row.at(at));
            switch (field.type) {
            case schema::Type::Text:
                bytes += big5::encode(value.text()).leftJustified(field.width, ' ', true);
                break;
            case schema::Type::Number:
                // A number is padded but never cut, so one that is too long would lengthen the
                // record; refillTableFile compares sizes for that reason.
                bytes += value.number().text(field.decimals).toLatin1().rightJustified(field.width, ' ');
                break;
            case schema::Type::Date:
                // 2024-03-05 becomes 20240305, and an empty date becomes 8 spaces.
                bytes += value.text().remove(u'-').toLatin1().leftJustified(8, ' ', true);
                break;
            case schema::Type::Integer: append(bytes, qToLittleEndian(qint32(value.integer()))); break;
            case schema::Type::Memo: append(bytes, qToLittleEndian(memo(value.text()))); break;
            }
        }
        return bytes;
    }

    // Appends the number as it lies in memory. The caller chooses the byte order, little-endian in
    // the table and big-endian in the memo file, and the type decides how many bytes are written.
    template<class Number>
    static void append(QByteArray &bytes, Number number) {
        bytes.append(reinterpret_cast<const char *>(&number), sizeof number);
    }

private:
    const std::vector<schema::Field> &m_fields;
};

QByteArray header(const std::vector<schema::Field> &fields, qint64 count) {
    const auto put = [](QByteArray &bytes, int at, auto number) {
        number = qToLittleEndian(number);
        memcpy(bytes.data() + at, &number, sizeof number);
    };
    const QDate today = QDate::currentDate();
    QByteArray bytes(descriptorSize, '\0');
    bool memos = false;
    // Starts at 1 for the deletion mark, then doubles as the offset of the next field: a text of
    // 10 and a date give offsets 1 and 11 and a record length of 19.
    int length = 1;
    for (const schema::Field &field : fields) {
        QByteArray descriptor(descriptorSize, '\0');
        const QByteArray name = QByteArray(field.name).toUpper();
        // The name has 11 bytes in the descriptor, and the last must stay zero to end it.
        if (name.size() > 10) throw std::invalid_argument("field name too long: " + name.toStdString());
        descriptor.replace(0, name.size(), name);
        descriptor[11] = kindOf(field.type);
        put(descriptor, 12, quint32(length));
        descriptor[16] = char(widthInRecord(field));
        descriptor[17] = char(field.decimals);
        bytes += descriptor;
        length += widthInRecord(field);
        memos |= field.type == schema::Type::Memo;
    }
    bytes += '\r';
    bytes += QByteArray(backlink, '\0');
    bytes[0] = 0x30;
    bytes[1] = char(today.year() % 100);
    bytes[2] = char(today.month());
    bytes[3] = char(today.day());
    put(bytes, 4, quint32(count));
    // Records start where the header ends, so this has to wait until the descriptors and the room
    // behind them are in place.
    put(bytes, 8, quint16(bytes.size()));
    put(bytes, 10, quint16(length));
    bytes[28] = memos ? 2 : 0;
    bytes[29] = bigFive;
    return bytes;
}
}

QString Blemish::text() const {
    return table + (record > 0 ? QString(" 第 %1 筆").arg(record) : QString()) +
           (field.isEmpty() ? QString() : " 欄位 " + field) + ": " + problem +
           (remedy.isEmpty() ? "" : "," + remedy);
}

TableFile::TableFile(const QString &path, std::function<void(const Blemish &)> mended)
    : m_mended(std::move(mended))
    , m_file(path)
    , m_columns(std::make_shared<Columns>(std::vector<std::string>())) {
    // A file that can't be opened throws even when there is a function to hear of blemishes.
    if (!m_file.open(QIODevice::ReadOnly)) fail(path, "檔案無法開啟 (" + m_file.errorString() + ')');
    // Padding with zeros lets a file shorter than a header be read without leaving the buffer; its
    // start then fails the check below.
    const QByteArray start = m_file.read(descriptorSize).leftJustified(descriptorSize, '\0');
    const qint64 stated = qFromLittleEndian<quint32>(start.data() + 4);
    m_start = qFromLittleEndian<quint16>(start.data() + 8);
    m_length = qFromLittleEndian<quint16>(start.data() + 10);
    // A record needs its deletion mark and at least one byte of data. When mend returns here,
    // m_count is still 0 and the table simply has no records.
    if (m_start <= descriptorSize || m_start > m_file.size() || m_length < 2) {
        mend({}, m_file.size() == 0 ? "檔案是空的,不是資料表檔案" : "不是資料表檔案", "此表沒有資料");
    } else if (!readFields()) {
        mend({}, "欄位定義損壞", "此表沒有資料");
    } else {
        // The count comes from the file size, not from the header. The single end mark drops out
        // in the division, because a record has at least 2 bytes. If the header states 10 and
        // there is room for 12, an end mark right after the tenth gives 10; otherwise all 12 are
        // taken.
        m_count = (m_file.size() - m_start) / m_length;
        // What lies after the end mark is left over from records that were removed.
        if (m_count > stated && m_file.seek(m_start + stated * m_length) && m_file.read(1) == "\x1A")
            m_count = stated;
        if (m_count > stated)
            remark({}, QString("檔頭只記 %1 筆,實有 %2 筆").arg(stated).arg(m_count), "全部取用");
        if (m_count < stated)
            mend({}, QString("檔案不完整，應有 %1 筆，只有 %2 筆").arg(stated).arg(m_count), "取用現有的");
        if (std::ranges::any_of(m_places, [](const Place &place) { return place.kind == 'M'; })) openMemos();
    }
}

// Fills the parallel lists of fields, places and columns. It relies on the file position being
// just behind the first 32 bytes, where the constructor left it.
bool TableFile::readFields() {
    // The field names are pointers into this buffer, so it must stay unchanged as long as the
    // fields are in use.
    m_names = m_file.read(m_start - descriptorSize);
    std::vector<std::string> names;
    int at = 1;
    for (qsizetype i = 0; i + descriptorSize <= m_names.size() && m_names[i] != '\r'; i += descriptorSize) {
        char *descriptor = m_names.data() + i;
        const char kind = descriptor[11];
        const int width = quint8(descriptor[16]), decimals = quint8(descriptor[17]);
        descriptor[11] = '\0'; // the kind stands right after the longest name
        std::transform(descriptor, descriptor + 11, descriptor,
                       [](unsigned char c) { return std::tolower(c); });
        // A field reaching past the record would make value read beyond it, and an integer is
        // always read as 4 bytes.
        if (at + width > m_length || (kind == 'I' && width != 4)) return false;
        if (const auto type = typeOf(kind)) {
            const bool number = *type == schema::Type::Number;
            m_fields.push_back({descriptor, *type, number || kind == 'C' ? width : 0, number ? decimals : 0});
            m_places.push_back({kind, at, width});
            names.emplace_back(descriptor);
        }
        // Fields of unknown kinds move the offset as well, or all later ones would be read from
        // the wrong place.
        at += width;
    }
    m_columns = std::make_shared<Columns>(std::move(names));
    return !m_fields.empty();
}

/// The memo file lies beside the table; its name may be in any letter case.
void TableFile::openMemos() {
    const QFileInfo table(path());
    m_memo.setFileName(findFile(table.dir(), table.completeBaseName() + ".fpt"));
    // If mend returns, m_memo stays closed, and memo then gives empty texts without reporting each
    // one.
    if (m_memo.fileName().isEmpty() || !m_memo.open(QIODevice::ReadOnly))
        return mend({}, "找不到備註檔 (.FPT)", "備註留白");
    const QByteArray start = m_memo.read(8);
    // At least 1, since a size of 0 would put all memos at the start of the file.
    m_memoBlock = std::max(1, start.size() == 8 ? int(qFromBigEndian<quint16>(start.data() + 6)) : 0);
}

// During construction m_record is 0, so the message speaks of the whole file. The thrown text has
// no remedy, as nothing was taken in place of the damage.
void TableFile::mend(std::string_view field, const QString &problem, const QString &remedy) {
    if (!m_mended)
        throw TableFileError(
            Blemish{QFileInfo(path()).fileName(), m_record, QString::fromUtf8(field), problem, {}}.text());
    remark(field, problem, remedy);
}

void TableFile::remark(std::string_view field, const QString &problem, const QString &remedy) {
    if (m_mended)
        m_mended({QFileInfo(path()).completeBaseName().toUpper(), m_record, QString::fromUtf8(field), problem,
                  remedy});
}

const schema::Field *TableFile::field(std::string_view name) const {
    const int at = m_columns->find(name);
    return at < 0 ? nullptr : &m_fields[at];
}

// Gives an empty text for block 0, which means no memo, and for a block that isn't text. Only a
// memo that the file doesn't hold completely is reported.
QString TableFile::memo(std::string_view field, quint32 block) {
    if (block == 0 || !m_memo.isOpen()) return {};
    // Widened before multiplying, as a block number of 32 bits times the block size can exceed an
    // int.
    const qint64 at = qint64(block) * m_memoBlock;
    char start[8]; // kind, 1 for text, and length
    if (m_memo.seek(at) && m_memo.read(start, 8) == 8) {
        const qint64 length = qFromBigEndian<quint32>(start + 4);
        if (qFromBigEndian<quint32>(start) != 1) return {};
        // The stated length is checked against the rest of the file first, so a damaged one can't
        // ask for gigabytes.
        if (length <= m_memo.size() - at - 8) return decoded(m_memo.read(length));
    }
    mend(field, "備註檔 (.FPT) 檔案不完整", "備註留白");
    return {};
}

Value TableFile::number(std::string_view field, QByteArrayView bytes) {
    QString text = QString::fromLatin1(bytes);
    if (text.contains(QChar::Null)) {
        text.replace(QChar::Null, u' ');
        const QString readable = text.trimmed();
        // When the whole record is zeros, readEach has reported that already, and a remark for
        // each number would only repeat it.
        if (!m_zeros) remark(field, "數字中有空位元組", "讀作 " + (readable.isEmpty() ? "0" : readable));
    }
    text = text.trimmed();
    if (const auto number = Decimal::parse(text)) return *number;
    bool exponent = false; // 1.5E+3: how a number is written that is too long for its field
    if (const double large = text.toDouble(&exponent); exponent && text.contains(u'E', Qt::CaseInsensitive))
        if (const auto number = Decimal::parse(QString::number(large, 'f', Decimal::places))) return *number;
    if (text.startsWith(u'*')) remark(field, "數字早已溢位 (" + text + ')', "改為 0");
    // A number with more digits than a Decimal holds is given as text.
    return text.isEmpty() || text.startsWith(u'*') ? Value(0) : Value(text);
}

Value TableFile::value(size_t field, const char *record) {
    const Place &place = m_places[field];
    const char *name = m_fields[field].name;
    const QByteArrayView bytes(record + place.at, place.width);
    switch (place.kind) {
    case 'N':
    case 'F': return number(name, bytes);
    case 'I': return qFromLittleEndian<qint32>(bytes.data());
    case 'M':
        return memo(name,
                    place.width == 4 ? qFromLittleEndian<quint32>(bytes.data()) : bytes.trimmed().toUInt());
    case 'D': {
        const QString written = decoded(bytes);
        // Blank dates decode to an empty text and pass without remark, while 20230230 is reported
        // and left blank.
        const QDate date = written.isEmpty() ? QDate() : QDate::fromString(written, "yyyyMMdd");
        if (!date.isValid() && !written.isEmpty()) remark(name, "沒有 " + written + " 這一天", "日期留白");
        return date;
    }
    default: return decoded(bytes);
    }
}

// Reads about a megabyte at a time: records of 100 bytes come in batches of 10485. The pointer
// given to the function is valid only during the call. A short read throws even when blemishes are
// being listened for.
void TableFile::eachRecord(const std::function<bool(const char *)> &each) {
    const qint64 atOnce = (1 << 20) / std::max(1, m_length);
    for (qint64 first = 0; first < m_count; first += atOnce) {
        const qint64 count = std::min(atOnce, m_count - first);
        m_file.seek(m_start + first * m_length);
        const QByteArray records = m_file.read(count * m_length);
        if (records.size() != count * m_length) fail(path(), "讀取失敗 (" + m_file.errorString() + ')');
        for (qint64 i = 0; i < count; ++i) {
            const char *record = records.constData() + i * m_length;
            // Counted before deleted records are skipped, so the number is the position in the
            // file, from 1.
            m_record = first + i + 1;
            if (*record != '*' && !each(record)) return;
        }
    }
}

qint64 TableFile::livingCount() {
    qint64 count = 0;
    // The result is always true, so the walk goes on to the end.
    eachRecord([&](const char *) { return ++count > 0; });
    return count;
}

void TableFile::readEach(const std::function<bool(const Row &)> &each) {
    // m_zeros has to be set before value is called, because number looks at it.
    eachRecord([&](const char *record) {
        // The mark of deletion aside, a record that was never written consists of zeros.
        m_zeros = std::all_of(record + 1, record + m_length, [](char byte) { return byte == 0; });
        if (m_zeros) remark({}, "整筆都是空位元組", "讀作空白與 0");
        QList<Value> values;
        values.reserve(m_places.size());
        for (size_t field = 0; field < m_places.size(); ++field) values.push_back(value(field, record));
        return each(Row(m_columns, std::move(values)));
    });
}

Rows TableFile::read() {
    Rows rows;
    readEach([&](const Row &row) {
        rows.push_back(row);
        return true;
    });
    return rows;
}

void writeTableFile(const QString &path, const std::vector<schema::Field> &fields, const Rows &rows) {
    const RecordWriter writer(fields);
    // The header of 512 bytes takes up blocks 0 to 7, so the first memo gets block 8 and none can
    // get 0, which stands for no memo.
    QByteArray memos(512, '\0');
    const auto keepMemo = [&](const QString &text) -> quint32 {
        if (text.isEmpty()) return 0;
        const QByteArray bytes = big5::encode(text);
        const quint32 block = quint32(memos.size() / memoBlock);
        RecordWriter::append(memos, qToBigEndian(quint32(1)));
        RecordWriter::append(memos, qToBigEndian(quint32(bytes.size())));
        memos += bytes;
        // Fills up to a whole block: a text of 60 bytes with its 8 in front makes 68, gets 60
        // zeros and takes two blocks. The outer remainder adds nothing when the size already fits.
        memos += QByteArray((memoBlock - memos.size() % memoBlock) % memoBlock, '\0');
        return block;
    };
    const QString ending = QFileInfo(path).suffix();
    WholeFile file(path),
        memoFile(path.chopped(ending.size()) + (ending == ending.toLower() ? "fpt" : "FPT"));
    const auto save = [](WholeFile &to, const QByteArray &bytes) {
        // Files are opened at their first write, so without a memo field no memo file is made.
        if (!to.isOpen() && !to.open(QIODevice::WriteOnly))
            fail(to.fileName(), "檔案無法建立 (" + to.errorString() + ')');
        if (to.write(bytes) != bytes.size()) fail(to.fileName(), "寫入失敗 (" + to.errorString() + ')');
    };
    save(file, header(fields, qint64(rows.size())));
    for (const Row &row : rows) save(file, writer.record(row, keepMemo));
    save(file, "\x1A");
    const bool hasMemos = std::ranges::any_of(
        fields, [](const schema::Field &field) { return field.type == schema::Type::Memo; });
    if (hasMemos) {
        // The first number is the next free block, known only once all records have been written
        // and their memos collected.
        qToBigEndian(quint32(memos.size() / memoBlock), memos.data());
        qToBigEndian(quint16(memoBlock), memos.data() + 6);
        save(memoFile, memos);
        // Committed before the table, so that a failure here keeps the new table from replacing
        // the old one.
        if (!memoFile.commit()) fail(memoFile.fileName(), "寫入失敗 (" + memoFile.errorString() + ')');
    }
    if (!file.commit()) fail(path, "寫入失敗 (" + file.errorString() + ')');
}

void refillTableFile(const QString &path, const Rows &rows) {
    const TableFile table(path);
    const RecordWriter writer(table.fields());
    const qint64 before = table.recordCount(), after = std::max(before, qint64(rows.size()));
    QByteArray records;
    // Records are built before the file is opened for writing, so a row that can't be written
    // leaves it untouched.
    for (const Row &row : rows)
        records +=
            writer.record(row, [](const QString &) -> quint32 { throw std::invalid_argument("memo field"); });

    QFile file(path);
    if (!file.open(QIODevice::ReadWrite)) fail(path, "檔案無法寫入 (" + file.errorString() + ')');
    const QByteArray start = file.read(descriptorSize);
    const int first = qFromLittleEndian<quint16>(start.data() + 8),
              length = qFromLittleEndian<quint16>(start.data() + 10);
    // The fields known here must fill the whole record. A table of 30 bytes a record needs 120 for
    // 4 rows; fewer means that it has a field of a kind that was left out.
    if (records.size() != length * qint64(rows.size())) fail(path, "有無法寫入的欄位");
    const auto put = [&](qint64 at, const QByteArray &bytes) {
        if (!file.seek(at) || file.write(bytes) != bytes.size())
            fail(path, "寫入失敗 (" + file.errorString() + ')');
    };
    put(first, records);
    // With 5 records before and 3 rows now, records 4 and 5 only get the deletion mark, and the
    // file keeps its size and count.
    for (qint64 i = qint64(rows.size()); i < before; ++i) put(first + i * length, "*");
    if (after > before) {
        // The count is raised after the new records and the end mark are in place, so that it
        // doesn't announce records still to be written.
        put(first + after * length, "\x1A");
        QByteArray count;
        RecordWriter::append(count, qToLittleEndian(quint32(after)));
        put(4, count);
    }
    if (!file.flush()) fail(path, "寫入失敗 (" + file.errorString() + ')');
}

qint64 keepFirstOfEach(const QString &path, std::string_view name) {
    TableFile table(path);
    const int at = table.m_columns->find(name);
    if (at < 0) fail(path, "沒有欄位 " + QString::fromUtf8(name));
    const TableFile::Place place = table.m_places[at];
    // Numbers count from 0 here. The bytes are copied undecoded, so fields of unknown kinds and
    // memo block numbers survive.
    const auto record = [&](qint64 number) {
        table.m_file.seek(table.m_start + number * table.m_length);
        return table.m_file.read(table.m_length);
    };

    std::vector<std::pair<QByteArray, qint64>> kept;
    for (qint64 i = 0; i < table.m_count; ++i)
        if (const QByteArray bytes = record(i); !bytes.startsWith('*'))
            kept.emplace_back(bytes.mid(place.at, place.width), i);
    const qint64 before = qint64(kept.size());
    // Pairs sort by the raw bytes of the field, then by position. B, A, B become A1, B0, B2, so
    // unique keeps the earliest B and the function returns 1.
    std::ranges::sort(kept);
    const auto rest = std::ranges::unique(kept, {}, &std::pair<QByteArray, qint64>::first);
    kept.erase(rest.begin(), rest.end());

    WholeFile file(path);
    table.m_file.seek(0);
    // Read from the file again, because readFields has changed the names and kinds in its own
    // copy.
    QByteArray start = table.m_file.read(table.m_start);
    qToLittleEndian(quint32(kept.size()), start.data() + 4);
    if (!file.open(QIODevice::WriteOnly)) fail(path, "檔案無法寫入 (" + file.errorString() + ')');
    file.write(start);
    for (const auto &[value, number] : kept) file.write(record(number));
    file.write("\x1A");
    // The old file is the source up to the last record, and must be closed before it is replaced,
    // which Windows refuses for an open file.
    table.m_file.close();
    if (!file.commit()) fail(path, "寫入失敗 (" + file.errorString() + ')');
    return before - qint64(kept.size());
}
