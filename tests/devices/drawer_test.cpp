#include "devices/drawer.h"
#include "support/test_shop.h"

namespace {
const QByteArray standard("\x1Bp\0\x32\xFA", 5), own("\x1Bp0 \x32\xFA", 6);

struct DrawerTest : testing::Test {
    TestShop shop;
    DrawerTest() {
        shop.settings.set(Setting::drawer_enabled, true);
        shop.settings.set(Setting::drawer_via_printer, '0');
        shop.settings.set(Setting::drawer_port, 0);
        shop.settings.set(Setting::einv_printer, "發票機");
        shop.settings.set(Setting::einv_printer_model, '0');
        shop.settings.set(Setting::prt_receipt1_enabled, true);
        shop.settings.set(Setting::prt_receipt1_name, "結帳單");
    }
    DeviceResult::State open(DrawerFor caller) { return openDrawer(shop, caller).state; }
};
}

TEST_F(DrawerTest, opensTheWayItIsWired) {
    EXPECT_EQ(open(DrawerFor::Sale), DeviceResult::Done);
    EXPECT_EQ(shop.devices.takeSent(1), own);

    shop.settings.set(Setting::drawer_via_printer, '1');
    EXPECT_EQ(open(DrawerFor::Sale), DeviceResult::Done);
    EXPECT_EQ(shop.devices.printed["結帳單"], own);

    shop.settings.set(Setting::einv_print_format, true);
    shop.settings.set(Setting::drawer_on_einv_printer, true);
    EXPECT_EQ(open(DrawerFor::Sale), DeviceResult::Done);
    EXPECT_EQ(shop.devices.printed["發票機"], standard);
    shop.settings.set(Setting::einv_printer_model, '1');
    open(DrawerFor::Sale);
    EXPECT_EQ(shop.devices.printed["發票機"], standard + own);
    EXPECT_EQ(open(DrawerFor::Prepayment), DeviceResult::Done);
    EXPECT_EQ(shop.devices.printed["發票機"], standard + own + own);
}

TEST_F(DrawerTest, aFailureIsToldAndNothingElseHappens) {
    shop.devices.deadPorts = {1};
    const DeviceResult result = openDrawer(shop, DrawerFor::Sale);
    EXPECT_EQ(result.state, DeviceResult::Failed);
    EXPECT_TRUE(result.problem.contains("port 1 is dead"));

    shop.settings.set(Setting::inv_printer_model, '2');
    EXPECT_EQ(open(DrawerFor::Sale), DeviceResult::NotWanted);
    shop.settings.set(Setting::inv_printer_two_part, true);
    EXPECT_EQ(open(DrawerFor::Sale), DeviceResult::Failed);
    shop.settings.set(Setting::drawer_enabled, false);
    EXPECT_EQ(open(DrawerFor::Sale), DeviceResult::NotWanted);
}
