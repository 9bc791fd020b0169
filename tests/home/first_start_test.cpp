/*
 * Fills in the first account by Enter alone: differing passwords bring a warning only at one more
 * Enter, and after the second one is corrected the account is made and can sign in.
 */
#include "core/accounts.h"
#include "home/first_start.h"
#include "support/test_desk.h"

TEST(FirstStartTest, EnterLeadsToTheEmptyShopAndPressesNothingByItself) {
    TestDesk test;
    TestShop &shop = test.shop;
    inDialog([&](QWidget &window) {
        picture(window, "firststart");
        type(window, "boss\rsecret\rsecrex\r");
        EXPECT_EQ(shop.messages.asked, QStringList());
        type(window, "\r");
        EXPECT_EQ(shop.messages.last(), "W兩次輸入的密碼不同,請重新輸入");
        type(window, "secret\r\r");
    });
    EXPECT_TRUE(setUpFirstAccount(test.desk));
    EXPECT_FALSE(shop.store.readOne("SELECT id FROM goods")) << "nobody asked for the sample";
    EXPECT_EQ(checkSignIn(shop.store, shop.settings, "boss", "secret").result, SignIn::Passed);
}
