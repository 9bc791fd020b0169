#include "framework/kinds/module_menu.h"
#include "support/test_desk.h"
#include <QPushButton>

namespace {
bool byOurselves(const Settings &settings) { return settings.is(Setting::einv_upload_channel, '0'); }

struct ModuleMenuTest : testing::Test, TestDesk {
    QStringList opened;

    ModuleMenuTest() {
        for (const char *name : {"advmark", "list", "platform", "blank"})
            windows.add(name, [this, name](const Desk &, const Values &arguments) {
                opened << name + (arguments.empty() ? "" : ' ' + arguments[0].text());
                if (!arguments.empty()) shop.settings.set(Setting::einv_upload_channel, '1');
                return std::nullopt;
            });
        addModuleMenu(windows,
                      {.name = "module",
                       .title = "電子發票功能選擇視窗",
                       .entries = {settingsEntry("電子發票傳輸參數", "電子發票"),
                                   MenuEntry{"電子發票傳輸作業", "list"}.when(byOurselves),
                                   MenuEntry{"電子發票傳輸作業", "platform"}.when(std::not_fn(byOurselves)),
                                   MenuEntry{"空白發票匯出", "blank"}.needs(byOurselves, "S請至平台")}});
    }
};
}

TEST_F(ModuleMenuTest, StaysOpenAndFollowsTheSettingsThatItsOwnButtonChanged) {
    shop.settings.set(Setting::einv_upload_channel, '0');
    inDialog([](QWidget &menu) {
        picture(menu, "module_menu");
        for (Qt::Key key : {Qt::Key_Return, Qt::Key_Down, Qt::Key_Return, Qt::Key_Up, Qt::Key_Up,
                            Qt::Key_Return, Qt::Key_Down, Qt::Key_Return, Qt::Key_Down, Qt::Key_Return})
            press(menu, key);
        press(menu, Qt::Key_F9);
    });
    desk.open("module");
    EXPECT_EQ(opened, QStringList({"list", "blank", "advmark 電子發票", "platform"}));
    EXPECT_EQ(shop.messages.last(), "S請至平台");
}
