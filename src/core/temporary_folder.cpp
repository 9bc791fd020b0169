#include "core/temporary_folder.h"
#include "base/paths.h"
#include "core/shop.h"

QDir temporaryFolder(const Shop &shop) {
    const QString typed = shop.settings.named("temppath").trimmed();
    // Older installations wrote an empty entry as a lone backslash.
    if (typed.isEmpty() || typed == "\\") return QDir::temp();
    const QString folder = realPath(shop.folder, typed);
    return QDir().mkpath(folder) ? QDir(folder) : QDir::temp();
}
