#include "core/attempt.h"
#include "core/devices.h"
#include "support/test_shop.h"
#include <gtest/gtest-spi.h>

TEST(AttemptTest, TellsInTheUsersWordsAndLogsTheRest) {
    TestShop shop;
    shop.settings.set(Setting::log_change_log, true);
    shop.add("outp", {{"tradeno", "A"}});
    const struct {
        std::function<void()> steps;
        QString told, logged;
    } cases[] = {
        {[] { throw Refusal("S 請輸入數字"); }, "S 請輸入數字", ""},
        {[] { throw DeviceError("印表機沒有回應"); }, "W存檔不成功\n印表機沒有回應", "印表機"},
        {[&] {
             shop.add("outp", {{"tradeno", "A"}});
         },
         "W存檔不成功\n資料重複或不完整,請檢查", "UNIQUE"},
        {[] { throw std::range_error("amount is too wide"); }, "W存檔不成功\n數字太大,請檢查", "amount"},
    };
    for (const auto &c : cases) {
        EXPECT_FALSE(attempt(shop, c.steps, "W存檔不成功"));
        EXPECT_EQ(shop.messages.last(), c.told);
        const Rows log = shop.log.entries();
        EXPECT_TRUE(c.logged.isEmpty() ? log.empty() : log.back()["rem"].text().contains(c.logged))
            << c.told.toStdString();
    }
    EXPECT_TRUE(attempt(shop, [] {}));
}

TEST(AttemptTest, AMistakeInTheProgramFailsATestButIsNotShown) {
    TestShop shop;
    EXPECT_NONFATAL_FAILURE(attempt(shop, [&] { shop.store.blank("goods").set("quantiy", 1); }), "quantiy");
    EXPECT_NONFATAL_FAILURE(attempt(shop, [&] { shop.store.read("SELECT quantiy FROM goods"); }), "quantiy");
    EXPECT_FALSE(shop.messages.asked.join("").contains("quantiy"));
    EXPECT_NONFATAL_FAILURE(shop.messages.msgbox("存檔完成"), "kind letter");
}
