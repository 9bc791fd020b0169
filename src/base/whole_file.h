#pragma once
#include <QSaveFile>

/// A file that takes the place of the old one whole or not at all. Use it in place of QSaveFile, which
/// overlooks a full disk: when a write is cut short, or fails only as the file is closed, it still commits.
class WholeFile : public QSaveFile {
public:
    using QSaveFile::QSaveFile;

    /// Opens, writes and commits in one go.
    bool put(const QByteArray &content) {
        return open(WriteOnly) && write(content) == content.size() && commit();
    }

    /// False, and the old file stays, unless all that was written is on the disk.
    bool commit() {
        if (!isOpen()) return false;
        if (!m_cutShort && flush()) return QSaveFile::commit();
        setErrorString(QStringLiteral("無法完整寫入,磁碟可能已滿"));
        return false;
    }

protected:
    qint64 writeData(const char *data, qint64 size) override {
        const qint64 written = QSaveFile::writeData(data, size);
        m_cutShort |= written != size;
        return written;
    }

private:
    bool m_cutShort = false;
};

/// Writes such a file in one go, and makes its folder. Throws std::runtime_error in words for the user.
void writeWholeFile(const QString &path, const QByteArray &content);

/// Gives a finished file its name, in place of an older one. Throws std::runtime_error in words for the user.
void renameOver(const QString &finished, const QString &name);
