#pragma once
#include <QDir>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <gtest/gtest.h>

/// Makes its folder too, and gives the path.
inline QString writeFile(const QString &path, const QByteArray &content) {
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly)) << path.toStdString();
    file.write(content);
    return path;
}

inline QByteArray contentOf(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

/// While it lives, its programs are found before the system's. They note each call as "name|argument|...".
class TestPrograms {
public:
    TestPrograms() { qputenv("PATH", m_folder.path().toUtf8() + ':' + m_path); }
    ~TestPrograms() { qputenv("PATH", m_path); }

    /// `then` is what it does besides, in the shell's words.
    void add(const QString &name, const QString &then = {}) {
        const QString script = "#!/bin/sh\n(IFS='|'; echo \"%1|$*\") >> %2\n%3\n";
        writeFile(m_folder.filePath(name), script.arg(name, m_folder.filePath("calls"), then).toUtf8());
        QFile::setPermissions(m_folder.filePath(name),
                              QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }
    QStringList calls() const {
        return QString(contentOf(m_folder.filePath("calls"))).split(u'\n', Qt::SkipEmptyParts);
    }

private:
    const QByteArray m_path = qgetenv("PATH");
    const QTemporaryDir m_folder;
};
