#include "base/whole_file.h"
#include "base/text.h"
#include <QDir>
#include <stdexcept>

void writeWholeFile(const QString &path, const QByteArray &content) {
    QDir().mkpath(QFileInfo(path).path());
    WholeFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size() || !file.commit())
        throw std::runtime_error(
            (path + text(": 寫入失敗\n", ": can't be written\n") + file.errorString()).toStdString());
}
