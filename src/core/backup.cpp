#include "core/backup.h"
#include "base/beside.h"
#include "base/paths.h"
#include "base/stopped.h"
#include "base/text.h"
#include "base/text_error.h"
#include "core/attempt.h"
#include "core/host.h"
#include "core/shop.h"
#include "store/data_folder.h"
#include "store/presence.h"

namespace {
constexpr const char *copiedFolders[] = {"jpg", "rpt", "data", "prg"};

QString progress(int done) {
    QString line = text("C資料整理中>1", "CData compilation>1");
    for (int step = 1; step <= 7; ++step)
        line += (step <= done ? ">>" : "--") + (step < 7 ? QString::number(step + 1) : "OK");
    return line;
}

void require(bool written, const QString &path) {
    if (!written) throw TextError(path + text(": 無法寫入", ": can't be written"));
}

/// Moves folders that somebody put into last week's copy into the new one.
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
    // The pictures may lie at another station, which made the old copy. An empty folder gives way to them.
    if (QDir(old + "/jpg").exists()) QDir().rmdir(place + "/jpg");
    keepForeignFolders(old, place);
    for (const char *folder : copiedFolders) keepForeignFolders(old + '/' + folder, place + '/' + folder);
    for (const QString &settings : QDir(old).entryList({"sysinit-*.ovl"}, QDir::Files))
        if (!QFile::exists(place + '/' + settings))
            QDir().rename(old + '/' + settings, place + '/' + settings);
    QDir(old).removeRecursively();
}

QString named(const Shop &shop, const char *name) { return shop.settings.named(name).trimmed(); }

QString rootOn(const QDir &drive, const Shop &shop) {
    const QString folder = named(shop, "bkdir").replace('\\', '/'), product = named(shop, "program").mid(2);
    if (folder.isEmpty()) return drive.path();
    return QDir::cleanPath(drive.filePath(folder) + '/' + (product.isEmpty() ? "DO_DER60" : product));
}

bool makeRoot(const QString &root) {
    bool made = true;
    for (int day = 1; day <= 7; ++day) made = made && QDir().mkpath(QString("%1/%2").arg(root).arg(day));
    return made;
}

qint64 recordsOfCopy(const Shop &shop, const QString &place) {
    const QString copy = place + "/data/" + QFileInfo(shop.store.file()).fileName();
    qint64 all = 0;
    try {
        if (QFile::exists(copy))
            for (const auto &[table, records] : recordsIn(copy)) all += records;
    } catch (const StoreError &) { // a copy that can't be read is worth nothing
        return 0;
    }
    return all;
}

/// Asks before a copy is replaced by one with less than half its records. A shop that has lost its data must
/// not wipe out the backup that could bring them back.
bool mayReplace(Messages &messages, qint64 kept, qint64 now) {
    return 2 * now >= kept ||
           messages.ask(text("N上週的備份有 %1 筆資料,目前只有 %2 筆。確定要以目前的資料取代它",
                             "NLast week's copy has %1 records, the shop has only %2 now. Replace it")
                            .arg(kept)
                            .arg(now));
}

void copyShop(Shop &shop, const QString &to, const Going &going) {
    int step = 3;
    double begin = 0;
    for (const char *folder : copiedFolders) {
        shop.messages.msgbox(progress(step++));
        const double end = begin + 1.0 / double(std::size(copiedFolders));
        copyDataFolder(shop.folder.filePath(folder), to + '/' + folder,
                       stretch(going, std::exchange(begin, end), end));
    }
    shop.messages.msgbox(progress(step));
    const QString settings = shop.folder.filePath("sysinit.ovl");
    // Each till has its own settings, and the copy of the day is that of the till that made it last.
    for (const QString &copy : {QString("sysinit.ovl"), "sysinit-" + host::name() + ".ovl"})
        require(!QFile::exists(settings) || QFile::copy(settings, to + '/' + copy), to + '/' + copy);
}

/// A copy is made beside the one of a week ago, and takes its place when it is whole.
QString freshCopy(const QString &place) { return place + ".new"; }

/// The folder for the copies of this weekday, with an empty one beside it for the fresh copy. Nothing when
/// the user doesn't want it, or after telling why there can't be one.
std::optional<QString> placeOfToday(Shop &shop) {
    Messages &messages = shop.messages;
    const QString disk = named(shop, "bkdisk");
    const QDir drive(realPath(shop.folder, disk.isEmpty() ? QString() : disk + ":/"));
    if (disk.size() > 1 || !drive.exists()) {
        messages.msgbox(text("S 設定備份磁碟不存在,請檢查設定",
                             "S Setting the backup disk does not exist, check the settings"));
        return {};
    }
    const QString root = rootOn(drive, shop);
    const bool isNew = !QDir(root).exists();
    const QString question =
        text("Y備份目錄不存,產生備份目錄", "YBackup directory not exist, generate backup directory");
    if (isNew && !messages.ask(question + root)) return {};

    const QString place = QString("%1/%2").arg(root).arg(shop.clock.today().dayOfWeek());
    if ((isNew && !makeRoot(root)) || !QDir(freshCopy(place)).removeRecursively() ||
        !QDir().mkpath(freshCopy(place))) {
        messages.msgbox(
            text("W備份目錄無法產生,請確認權限或磁碟空間是否足夠",
                 "WBackup directory can not generate,please check authority or disk space is sufficient"));
        return {};
    }
    return place;
}
}

bool backup7(Shop &shop, const BelowBar &below) {
    Messages &messages = shop.messages;
    if (shop.presence.othersAreHere() &&
        !messages.ask(text("Y其他工作站正在使用,備份期間它們須等候。是否現在備份",
                           "YOther stations are at work and will have to wait. Back up now")))
        return false;
    const Turn turn(QFileInfo(shop.store.file()).path(), "backup.lock");
    if (!turn) {
        messages.msgbox(text("S其他工作站正在備份,請待其完成後再備份",
                             "SAnother station is backing up. Please wait until it has finished"));
        return false;
    }
    messages.msgbox(text("C備份執行中請稍候......", "CPlease wait while the backup execution......"));
    const std::optional<QString> place = placeOfToday(shop);
    if (!place) return false;
    const QString fresh = freshCopy(*place);
    try {
        qint64 kept = 0, now = 0;
        below([&](const Going &going) {
            copyShop(shop, fresh, going);
            bool goesOn = true;
            const auto count = [&] {
                kept = recordsOfCopy(shop, *place);
                if (kept > 0) now = recordsOfCopy(shop, fresh);
            };
            beside(count, [&] { goesOn = goesOn && (!going || going(1)); });
            if (!goesOn) throw Stopped();
        });
        if (!mayReplace(messages, kept, now)) throw Stopped();
        exchange(fresh, *place);
        messages.msgbox(
            text("S備份完成,請離開系統,重新進入!", "SBackup is complete,please leave the system,re-enter!"));
    } catch (const Stopped &) {
        QDir(fresh).removeRecursively();
        return false;
    } catch (const std::exception &error) {
        QDir(fresh).removeRecursively();
        tellProblem(messages, &shop.log, error,
                    text("W備份失敗!先前的備份未變動。", "WThe backup failed. Earlier ones are unchanged."));
    }
    return true;
}

bool liesInBackups(const Shop &shop, const QString &path) {
    return !named(shop, "bkdir").isEmpty() &&
           path.contains(rootOn(QDir::root(), shop) + '/', Qt::CaseInsensitive);
}
