/*
 * Opens a shop's folder and builds the parts that work on it. made() checks drive and data and
 * creates the subfolders, then dataFile() announces this station and provides for a foreign
 * journal, and only after that does the store open the database. A failed check throws out of the
 * constructor, so no half-built Installation remains.
 */
#include "home/installation.h"
#include "base/big5.h"
#include "base/text_error.h"
#include "core/accounts.h"
#include "core/temporary_folder.h"
#include "devices/real_devices.h"
#include "store/journal.h"
#include "store/shared_drive.h"

namespace {
const QString database = "data/zaradido.db";

/// Throws when a shop that was set up has no data file. An empty one in its place would issue numbers a
/// second time.
void requireData(const QDir &folder) {
    // size() is 0 for a missing file as for an empty one, so this catches both.
    if (folder.exists("sysinit.ovl") && QFileInfo(folder, database).size() == 0)
        throw TextError("找不到此商店的資料檔:\n" + folder.filePath(database) +
                        "\n請確認共用資料夾已連線,或由備份還原。要從頭開始,請先移走 sysinit.ovl");
}

QDir made(const QString &path) {
    big5::requireConverter();
    const QDir folder(QDir(path).absolutePath());
    requireFitDrive(folder.path());
    requireFitDrive(folder.filePath("data"));
    // Comes before mkpath(), so that a refused folder gets no new subfolders.
    requireData(folder);
    for (const char *each : {"data", "upd", "bak", "jpg", "prg", "rpt"})
        if (!folder.mkpath(each)) throw TextError("無法建立資料夾,請檢查寫入權限:\n" + folder.filePath(each));
    return folder;
}

QString dataFile(Presence &presence, const QDir &folder) {
    const QString file = folder.filePath(database);
    if (!presence.arrive([&] { setForeignJournalAside(file); }))
        throw std::runtime_error("其他工作站正在維護資料,請待其完成後再啟動");
    return file;
}
}

// Members are initialised in the order of their declaration in the class, so m_folder and
// m_presence must be declared before those that take them here.
Installation::Installation(const QString &folder, Messages &messages, std::function<void(bool)> waiting,
                           std::span<const schema::Table> tables)
    : m_folder(made(folder))
    , m_presence(m_folder.filePath("data"))
    , m_settings(m_folder.path())
    , m_store(dataFile(m_presence, m_folder), tables, {std::move(waiting), [this] { m_presence.confirm(); }})
    , m_log(m_folder, m_settings, m_session, m_clock)
    , m_devices(realDevices(m_folder))
    , shop{m_folder, m_store, m_settings, m_session, messages, m_clock, m_log, m_devices, m_presence} {
    temporaryFolder(shop); // other programs may expect it to be there
    if (needsFirstAccount(m_store, m_settings)) m_settings.setNamed("oldverno", programVersion);
}

// The relative "shop" is taken from the current directory, as made() makes the path absolute.
QString usualFolder() { return qEnvironmentVariable("ZARADIDO_FOLDER", "shop"); }
