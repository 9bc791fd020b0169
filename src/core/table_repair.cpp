/*
 * Compares what the header of a table or memo file says with the length of the file, and rewrites
 * the few header bytes that disagree; records themselves are not touched. TableHeader reads the
 * fields and works out the true number of records, and writeAt() puts corrected bytes in place.
 * ufixdbf() and ufixfpt() work silently and answer with codes, while fixTable() adds a file
 * chooser, a copy and messages around the same header check.
 */
#include "core/table_repair.h"
#include "base/number_bytes.h"
#include "base/text.h"
#include <QFile>
#include <QFileInfo>
#include <QtEndian>
#include <algorithm>

namespace {
bool isTableType(char type) {
    static constexpr quint8 known[] = {0x02, 0x03, 0x30, 0x31, 0x32, 0x43,
                                       0x63, 0x83, 0x8B, 0xCB, 0xF5, 0xFB};
    return std::ranges::find(known, quint8(type)) != std::end(known);
}

// The test for existence comes first because opening with ReadWrite would create a missing file.
int openFile(QFile &file) {
    if (!file.exists()) return -2;
    return file.open(QIODevice::ReadWrite) ? 0 : -5;
}

// Reads from the current position, so the file must be freshly opened. A short file is padded with
// zeros, which makes the missing fields 0.
struct TableHeader {
    explicit TableHeader(QFile &file) {
        const QByteArray bytes = file.read(32).leftJustified(32, '\0');
        type = bytes[0];
        count = qFromLittleEndian<quint32>(bytes.data() + 4);
        length = qFromLittleEndian<quint16>(bytes.data() + 8);
        recordLength = qFromLittleEndian<quint16>(bytes.data() + 10);
        // Whole records only: with a header of 296 bytes, records of 50 and a file of 1321, 1025 /
        // 50 gives 20, and the cut-off rest doesn't count. A record length of 0 leaves 0 here, so
        // callers test recordLength before they use the result.
        if (recordLength > 0) trueCount = std::max<qint64>(0, (file.size() - length) / recordLength);
    }
    char type;
    qint64 count, length, recordLength, trueCount = 0;
};

void writeAt(QFile &file, qint64 at, const QByteArray &bytes) {
    file.seek(at);
    file.write(bytes);
    file.flush();
}

QByteArray littleEndian(quint32 number) {
    QByteArray bytes(4, '\0');
    qToLittleEndian(number, bytes.data());
    return bytes;
}
}

int ufixdbf(const QString &path) {
    QFile file(path);
    if (const int error = openFile(file)) return error;
    if (file.size() <= 64) return -11;
    const TableHeader header(file);
    if (!isTableType(header.type)) return -12;
    if (header.length <= 64 || file.size() < header.length || header.recordLength == 0) return -13;
    if (header.count == header.trueCount) return 0;
    writeAt(file, 4, littleEndian(quint32(header.trueCount)));
    // Without the cast, a type from 0x80 up could come out negative where char is signed, and look
    // like an error: 0x83 has to give 131.
    return quint8(header.type);
}

int ufixfpt(const QString &path) {
    QFile file(path);
    if (const int error = openFile(file)) return error;
    const QByteArray start = file.read(8).leftJustified(8, '\0');
    // At least 1, as the next line divides by it.
    const qint64 block = std::max<qint64>(1, unmsblsb(QByteArrayView(start).sliced(6)));
    // Rounds up to the first block past the end: 1000 bytes in blocks of 64 give 1063 / 64 = 16.
    // The block size in bytes 6 and 7 is written back as it was.
    writeAt(file, 0, tomsblsb((file.size() + block - 1) / block, 4) + QByteArray(2, '\0') + start.sliced(6));
    return 0;
}

int fixTable(Messages &messages, QString path, bool safetyCopy, bool showSteps,
             const std::function<QString()> &choose) {
    const auto show = [&](const QString &text) {
        if (showSteps) messages.msgbox(text);
    };
    if (path.isEmpty() && choose) path = choose();
    path = path.trimmed();
    if (path.isEmpty()) return -1;
    // After a misspelt name, the older copy may be all there is.
    if (safetyCopy && QFile::exists(path)) {
        // Replaces a dot and three letters: `sales.dbf` gives `sales.FIX`.
        const QString copy = path.chopped(4) + ".FIX";
        if (path.endsWith(".FIX", Qt::CaseInsensitive) || QFileInfo(path) == QFileInfo(copy)) {
            messages.msgbox(text("W此檔案本身就是備份檔(.FIX),請先改名",
                                 "WThis file is the safety copy (.FIX): rename it first"));
            return -2;
        }
        // QFile::copy() doesn't overwrite, so the older copy has to go first. Were path and copy
        // the same file, this would delete the table itself, hence the test above.
        QFile::remove(copy);
        if (!QFile::copy(path, copy)) {
            show(text("W備份檔(.FIX)無法建立,未修復",
                      "WThe safety copy (.FIX) can't be made: nothing was repaired"));
            return -2;
        }
    }
    QFile file(path);
    if (openFile(file)) {
        show(text("W表格開啟確誤!", "WTable open error!"));
        return -2;
    }
    show(text("D------開始檢查文件錯誤\n1、檢查文件類型字節",
              "D------Start check the file error\n1、check file type"));
    int repairs = 0;
    const TableHeader header(file);
    if (!isTableType(header.type)) {
        writeAt(file, 0, "\x30");
        ++repairs;
    }
    if (header.recordLength > 0 && header.count != header.trueCount) {
        show(text("D 2、檢查表記錄數目     錯誤！！已修復！",
                  "D 2、Check the number of table records     error！！fiexed！"));
        writeAt(file, 4, littleEndian(quint32(header.trueCount)));
        ++repairs;
    } else {
        show(text("D 2、檢查表記錄數目     正常", "D 2、Check the number of table records     normal"));
    }
    const QString number = QString("%1").arg(repairs, 5);
    show(repairs == 0 ? text("S檢查無誤,或無法修覆", "SCheck, or repair can not be covered")
                      : text("S共修覆", "STotal fiexed") + number +
                            text("個錯誤,修覆完成", "errors,revised cover is complete"));
    return repairs;
}
