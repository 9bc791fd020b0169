#include "store/journal.h"
#include "store/store.h"
#include <QFile>
#include <QtEndian>
#include <optional>
#include <sqlite3.h>

// The layouts are those of SQLite's documentation, "Database File Format".
namespace {
constexpr int headerSize = 100;
constexpr int changeCounter = 24, pageCount = 28, applicationId = 68;            // in a database's header
constexpr int recordCount = 8, pagesBefore = 16, sectorSize = 20, pageSize = 24; // in a journal's
const QByteArray journalMark = QByteArray::fromHex("d9d505f920a163d7");

quint32 numberAt(const QByteArray &bytes, int at) {
    return bytes.size() < at + 4 ? 0 : qFromBigEndian<quint32>(bytes.constData() + at);
}

QByteArray bytesAt(QFile &file, qint64 at, int count) {
    return file.seek(at) ? file.read(count) : QByteArray();
}

/// The database's header as it was before the save, when the save got as far as changing it.
std::optional<QByteArray> headerBefore(QFile &journal) {
    const QByteArray first = bytesAt(journal, 0, headerSize);
    const qint64 sector = numberAt(first, sectorSize), record = qint64(numberAt(first, pageSize)) + 8;
    if (sector < headerSize) return {};
    for (qint64 at = 0; bytesAt(journal, at, 8) == journalMark; at = (at + sector - 1) / sector * sector) {
        quint32 left = numberAt(bytesAt(journal, at, headerSize), recordCount);
        for (at += sector; left > 0 && at + record <= journal.size(); --left, at += record)
            if (numberAt(bytesAt(journal, at, 4), 0) == 1) return bytesAt(journal, at + 4, headerSize);
    }
    return {};
}

bool belongTogether(const QByteArray &header, QFile &journal) {
    // The header is torn, so this is no restored backup, and only the journal can mend it.
    if (!header.startsWith("SQLite format 3")) return true;
    const quint32 changes = numberAt(header, changeCounter);
    const quint32 pages = numberAt(bytesAt(journal, 0, headerSize), pagesBefore);
    if (pages == 0) return changes <= 1; // the save that made the database
    const auto before = headerBefore(journal);
    if (!before) return numberAt(header, pageCount) == pages;
    if (numberAt(header, applicationId) != numberAt(*before, applicationId)) return false;
    return header == *before || changes == numberAt(*before, changeCounter) + 1;
}
}

bool setForeignJournalAside(const QString &database) {
    QFile journal(database + "-journal"), data(database);
    if (!journal.open(QIODevice::ReadOnly) || journal.read(8) != journalMark) return false;
    if (!data.open(QIODevice::ReadOnly) || belongTogether(data.read(headerSize), journal)) return false;
    const QString aside = database + "-foreign-journal";
    QFile::remove(aside);
    if (!journal.rename(aside)) throw StoreError(SQLITE_CANTOPEN, journal.fileName());
    return true;
}
