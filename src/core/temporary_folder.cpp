#include "core/temporary_folder.h"
#include "base/paths.h"
#include "core/shop.h"

QDir temporaryFolder(const Shop &shop) {
    const QString typed = shop.settings.named("temppath").trimmed();
    // A lone backslash, as some settings files have it, means no folder.
    if (typed.isEmpty() || typed == "\\") return QDir::temp();
    const QString folder = realPath(shop.folder, typed);
    return QDir().mkpath(folder) ? QDir(folder) : QDir::temp();
}
