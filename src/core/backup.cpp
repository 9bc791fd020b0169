#include "core/backup.h"
#include "base/paths.h"
#include "base/text.h"
#include "core/shop.h"

namespace {
constexpr const char *copiedFolders[] = {"rpt", "data", "prg"};

QString progress(int done) {
    QString line = text("C資料整理中>1", "CData compilation>1");
    for (int step = 1; step <= 7; ++step)
        line += (step <= done ? ">>" : "--") + (step < 7 ? QString::number(step + 1) : "OK");
    return line;
}

void require(bool good, const QString &problem) {
    if (!good) throw std::runtime_error(problem.toStdString());
}

/// The files that lie directly in a folder. The database is open and copies itself.
void copyFiles(const QString &from, const QString &to, const Store &store) {
    require(QDir(from).exists(), from);
    const QString database = QFileInfo(store.file()).absoluteFilePath();
    for (const QFileInfo &info : QDir(from).entryInfoList(QDir::Files | QDir::Hidden)) {
        if (info.absoluteFilePath().startsWith(database)) continue;
        QFile file(info.filePath());
        require(file.copy(to + '/' + info.fileName()), info.fileName() + ": " + file.errorString());
    }
}

/// Folders that somebody put into the copy of the week before.
void keepForeignFolders(const QString &old, const QString &fresh) {
    for (const QString &folder : QDir(old).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (!QFileInfo::exists(fresh + '/' + folder)) QDir().rename(old + '/' + folder, fresh + '/' + folder);
}

void exchange(const QString &fresh, const QString &place) {
    const QString old = place + ".old";
    require(QDir(old).removeRecursively(), old);
    require(!QDir(place).exists() || QDir().rename(place, old), place);
    if (!QDir().rename(fresh, place)) {
        QDir().rename(old, place);
        require(false, fresh);
    }
    keepForeignFolders(old, place);
    for (const char *folder : copiedFolders) keepForeignFolders(old + '/' + folder, place + '/' + folder);
    QDir(old).removeRecursively();
}

bool makeRoot(const QString &root) {
    bool made = true;
    for (int day = 1; day <= 7; ++day) made = made && QDir().mkpath(QString("%1/%2").arg(root).arg(day));
    return made;
}

bool makeFolders(const QString &fresh) {
    bool made = QDir(fresh).removeRecursively(); // what a backup left that didn't come to its end
    for (const char *folder : copiedFolders) made = made && QDir().mkpath(fresh + '/' + folder);
    return made;
}
}

bool backup7(Shop &shop) {
    Messages &messages = shop.messages;
    messages.msgbox(text("C備份執行中請稍候......", "CPlease wait while the backup execution......"));
    const auto named = [&](const char *name) { return shop.settings.named(name).trimmed(); };
    const QString disk = named("bkdisk");
    const QDir drive(realPath(shop.folder, disk.isEmpty() ? QString() : disk + ":/"));
    if (disk.size() > 1 || !drive.exists()) {
        messages.msgbox(text("S 設定備份磁碟不存在,請檢查設定",
                             "S Setting the backup disk does not exist, check the settings"));
        return false;
    }
    const QString folder = named("bkdir").replace('\\', '/');
    const QString product = named("program").mid(2);
    const QString root =
        folder.isEmpty()
            ? drive.path()
            : QDir::cleanPath(drive.filePath(folder) + '/' + (product.isEmpty() ? "DO_DER60" : product));
    const QString place = QString("%1/%2").arg(root).arg(shop.clock.today().dayOfWeek());
    const QString fresh = place + ".new";

    const bool isNew = !QDir(root).exists();
    if (isNew && !messages.ask(text("Y備份目錄不存,產生備份目錄",
                                    "YBackup directory not exist, generate backup directory") +
                               root))
        return false;
    if ((isNew && !makeRoot(root)) || !makeFolders(fresh)) {
        messages.msgbox(
            text("W備份目錄無法產生,請確認權限或磁碟空間是否足夠",
                 "WBackup directory can not generate,please check authority or disk space is sufficient"));
        return false;
    }

    const auto copy = [&](int step, const char *name) {
        messages.msgbox(progress(step));
        copyFiles(shop.folder.filePath(name), fresh + '/' + name, shop.store);
    };
    try {
        copy(4, "rpt");
        copy(5, "data");
        shop.store.copyTo(fresh + "/data/" + QFileInfo(shop.store.file()).fileName());
        copy(6, "prg");
        messages.msgbox(progress(7));
        const QString settings = shop.folder.filePath("sysinit.ovl");
        require(!QFile::exists(settings) || QFile::copy(settings, fresh + "/sysinit.ovl"), settings);
        exchange(fresh, place);
        messages.msgbox(
            text("S備份完成,請離開系統,重新進入!", "SBackup is complete,please leave the system,re-enter!"));
    } catch (const std::exception &error) {
        QDir(fresh).removeRecursively();
        messages.msgbox("S " + root +
                        text("資料被暫用或是檔案不存在，請確定其他人都退出系統或檢查目錄",
                             "Data temporary file not exist, make sure that other people have to exit the "
                             "system or check the directory") +
                        "\n" + QString::fromUtf8(error.what()));
    }
    return true;
}
