#include "framework/kinds/help_buttons.h"
#include "base/text.h"
#include "framework/widgets/help.h"
#include <QProcess>
#include <QStandardPaths>

/// The calculator of the system, whichever it has.
static void openCalculator(Shop &shop) {
    for (const char *name : {"calc", "gnome-calculator", "kcalc", "galculator", "qalculate-gtk", "xcalc"})
        if (const QString program = QStandardPaths::findExecutable(name);
            !program.isEmpty() && QProcess::startDetached(program, {}))
            return;
    shop.messages.msgbox(text("S找不到計算機程式", "SThere is no calculator program"));
}

std::vector<RecordButton> helpButtons() {
    return {{"Scmdbtn1", text("計算&X", "Calculator&X"),
             [](RecordWindow &window) { openCalculator(window.shop()); }},
            {"Scmdbtn2", text("說明&Z", "Help&Z"),
             [](RecordWindow &window) { showHelp(window.shop(), window); }, RecordButton::Always, hasHelp,
             text("操作說明", "Help")},
            {"Scmdbtn3", text("日曆&Y", "Calendar&Y"),
             [](RecordWindow &window) { window.desk().open("calendar"); }}};
}

RecordButton mailButton(const char *kind, const char *code, const char *name) {
    const auto write = [=](RecordWindow &window) {
        if (const Row &record = window.record())
            window.desk().open("addmail", {kind, record[code], record[name], record["email"]});
    };
    return {"mail", "傳郵件&X", write, RecordButton::Browsing,
            [](const Shop &shop) { return shop.settings.on(Setting::mail_enabled); }};
}

RecordButton messageButton() {
    const auto write = [](RecordWindow &window) {
        if (const Row &record = window.record()) window.desk().open("addmsg2", {record["mobtel"]});
    };
    return {"message", "傳簡訊&Y", write, RecordButton::Browsing,
            [](const Shop &shop) { return shop.settings.on(Setting::sms_enabled); }};
}
