#include "base/whole_file.h"
#include "base/text.h"
#include "base/text_error.h"
#include <QDir>

void writeWholeFile(const QString &path, const QByteArray &content) {
    QDir().mkpath(QFileInfo(path).path());
    WholeFile file(path);
    if (!file.put(content))
        throw TextError(path + text(": 寫入失敗\n", ": can't be written\n") + file.errorString());
}
