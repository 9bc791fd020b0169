#include "home/start.h"
#include "base/temporary_name.h"
#include "core/accounts.h"
#include "core/change_log.h"
#include "framework/widgets/form_colour.h"
#include "framework/widgets/theme.h"
#include "home/first_start.h"
#include "home/installation.h"
#include <QFile>

namespace {
/// A maintainer puts this file into the folder to get the console at the next start, once.
bool consoleWanted(const Desk &desk) {
    const QString marker = desk.shop.folder.filePath("sysinit.exe");
    if (!QFile::exists(marker)) return false;
    desk.open("nvtool");
    QFile::remove(marker);
    return true;
}

/// A new version may need new structures, and nobody else in the data while they are made.
bool acceptVersion(const Desk &desk) {
    Settings &settings = desk.shop.settings;
    Messages &messages = desk.shop.messages;
    if (!settings.is(Setting::sys_version_reindex, '0') || settings.named("oldverno") == programVersion)
        return true;
    if (!messages.ask("Y請確認已先作備份及所有使用者已離線,是否繼續")) {
        messages.msgbox("S請重新確認後再執行本系統!");
        return false;
    }
    desk.open("autondx", {"start"});
    settings.setNamed("oldverno", programVersion);
    settings.save();
    messages.msgbox(QString("S版本已更新為") + programVersion);
    return true;
}

/// Without its settings a shop sells without invoices and tax. They are missing after an incomplete restore,
/// or at a second till to which they weren't copied.
bool acceptNewSettings(const Shop &shop) {
    if (shop.folder.exists("sysinit.ovl") || !shop.store.readOne("SELECT id FROM outp LIMIT 1")) return true;
    return shop.messages.ask("N店裡已有銷貨資料,但找不到參數設定檔 sysinit.ovl。\n"
                             "以初始設定營業,不會開立發票,也不會計算稅額。\n"
                             "請先由備份或其他收銀機複製 sysinit.ovl 到 " +
                             shop.folder.path() + "\n仍要以初始設定繼續嗎?");
}

/// After a restore without the key file, this says at once what mail, exchange or e-invoices would fail on
/// later.
void tellLockedSecrets(const Shop &shop) {
    const QStringList names = shop.settings.lockedSecrets();
    if (!names.isEmpty())
        shop.messages.msgbox("W以下密碼或金鑰無法讀取,請還原 sysinit.key 或重新輸入:\n" + names.join(", "));
}
}

bool startShop(const Desk &desk) {
    Shop &shop = desk.shop;
    theme::setGround(formColour(shop.settings));
    if (consoleWanted(desk) || !acceptNewSettings(shop)) return false;
    shop.settings.set(Setting::ui_phrase_lookup_mode, '1');
    if (needsFirstAccount(shop.store, shop.settings) && !setUpFirstAccount(desk)) return false;
    if (!acceptVersion(desk)) return false;
    tellLockedSecrets(shop);
    shop.log.archive(shop.messages);
    if (shop.settings.on(Setting::rights_enabled)) shop.settings.set(Setting::rights_check, '1');
    shop.log.insert("進入系統", tempfile(shop.clock.now()), "REDIZ_TS", "");
    return true;
}
