/*
 * Puts finished files in place and reports failures as a TextError that names the file.
 */
#include "base/whole_file.h"
#include "base/text.h"
#include "base/text_error.h"
#include <QDir>
#include <filesystem>

void writeWholeFile(const QString &path, const QByteArray &content) {
    QDir().mkpath(QFileInfo(path).path());
    WholeFile file(path);
    if (!file.put(content))
        throw TextError(path + text(": 寫入失敗\n", ": can't be written\n") + file.errorString());
}

void renameOver(const QString &finished, const QString &name) {
    std::error_code problem;
    // Unlike QFile::rename(), this replaces an existing file. It can't move between file systems,
    // so both names must lie on the same one.
    std::filesystem::rename(QFileInfo(finished).filesystemFilePath(), QFileInfo(name).filesystemFilePath(),
                            problem);
    if (problem) throw TextError(text("無法寫入 %1", "%1 can't be written").arg(name));
}
