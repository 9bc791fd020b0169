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
