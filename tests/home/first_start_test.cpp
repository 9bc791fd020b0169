#include "core/accounts.h"
#include "home/first_start.h"
#include "support/test_desk.h"
#include <QCheckBox>

TEST(FirstStartTest, EnterGoesFromFieldToFieldAndStartsBehindTheLast) {
    TestDesk test;
    TestShop &shop = test.shop;
    inDialog([&](QWidget &window) {
        picture(window, "firststart");
        window.findChild<QCheckBox *>()->setChecked(false); // no sample shop
        type(window, "boss\rsecret\rsecrex\r");
        EXPECT_EQ(shop.messages.last(), "W兩次輸入的密碼不同,請重新輸入");
        type(window, "secret\r");
    });
    EXPECT_TRUE(setUpFirstAccount(test.desk));
    EXPECT_EQ(checkSignIn(shop.store, shop.settings, "boss", "secret").result, SignIn::Passed);
}
