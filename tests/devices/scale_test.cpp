#include "devices/scale.h"
#include "support/test_shop.h"

TEST(Scale, readsTheNewestStableLineInTheShopsUnit) {
    const QByteArray kilograms = "ST,GS,+  1.250kg\r\n";
    const struct {
        char unit, model;
        QByteArray sent;
        const char *quantity, *catties = "";
    } cases[] = {
        {'0', '0', QByteArray("ST,GS,+  0.900kg\r\n").repeated(3) + kilograms.repeated(2) + "ST,GS,+  1.2",
         "1.25"},
        {'0', '0', kilograms.repeated(2) + QByteArray("US,GS,+ 13.880kg\r\n").repeated(3), "1.25"},
        {'0', '0', QByteArray("ST,GS,+  1.250kg\rST,GS,+  1.255kg\n").repeated(3), "0"},
        {'0', '0', QByteArray("ST,GS,-  1.250kg\r\n").repeated(5), "0"},
        {'1', '0', QByteArray("ST,GS,+  2. 4.0tl\r\n").repeated(5), "2.25", "2.4.0"},
        {'2', '0', kilograms.repeated(5), "1250"},
        {'2', '1', QByteArray("ST,GS,+  12509 g\r\n").repeated(5), "1250"},
        {'3', '0', kilograms.repeated(5), "12.5"},
        {'3', '1', QByteArray("ST,GS,+  1250  g\r\n").repeated(5), "12.5"},
        {'4', '1', kilograms.repeated(5), "1.25"},
        {'5', '0', kilograms.repeated(5), "0"},
    };
    TestShop shop;
    shop.settings.set(Setting::scale_show_catty, true);
    for (const auto &each : cases) {
        shop.settings.set(Setting::scale_unit, each.unit);
        shop.settings.set(Setting::scale_model, each.model);
        shop.devices.answers[3] = each.sent;
        const Weight weight = readweight(shop, 3).value();
        EXPECT_EQ(weight.quantity.text(), each.quantity) << each.sent.constData();
        EXPECT_EQ(weight.catties, each.catties);
    }
}

TEST(Scale, theCashierEndsTheWait) {
    TestShop shop;
    shop.settings.set(Setting::scale_wait_seconds, 99);
    EXPECT_FALSE(readweight(shop, 3, [] { return Patience::GivesUp; }));

    shop.devices.answers[3] = QByteArray("ST,GS,+  1.250kg\r\n").repeated(5);
    int looks = 0;
    const auto weight =
        readweight(shop, 3, [&] { return ++looks < 5 ? Patience::Waits : Patience::ReadNow; });
    EXPECT_EQ(weight.value().quantity.text(), "1.25");
    EXPECT_EQ(looks, 5);
}

TEST(Scale, aSilentOneIsGivenUp) {
    TestShop shop;
    EXPECT_TRUE(readweight(shop, 0).value().silent);
    EXPECT_TRUE(shop.devices.opened.empty());
    EXPECT_TRUE(readweight(shop, 3).value().silent);
}
