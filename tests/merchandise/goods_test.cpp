#include "framework/recordwindow.h"
#include "merchandise/windows.h"
#include "support/windows.h"
#include "trade/sample.h"
#include "windows.h"

namespace {
struct GoodsTest : testing::Test, TestDesk {
    GoodsTest() { windows = allWindows(); }
};
}

TEST_F(GoodsTest, Pictures) {
    loadSample(shop);
    for (const char *name : {"goods", "ctm"}) {
        inDialog([&](QWidget &dialog) {
            dialog.resize(1024, 768);
            press(dialog, Qt::Key_E, Qt::AltModifier);
            picture(dialog, name);
            press(dialog, Qt::Key_F4);
            press(dialog, Qt::Key_Escape);
        });
        desk.open(name);
    }
    theme::apply(*qApp, 1.125);
    for (const char *name : {"goods", "ctm"}) {
        inDialog([&](QWidget &dialog) {
            dialog.resize(1920, 1080);
            press(dialog, Qt::Key_E, Qt::AltModifier);
            picture(dialog, QString(name) + "-wide");
            press(dialog, Qt::Key_F4);
            press(dialog, Qt::Key_Escape);
        });
        desk.open(name);
    }
}
