#include "core/accounts.h"
#include "support/test_shop.h"

namespace {
struct AccountsTest : testing::Test {
    TestShop shop;

    SignIn check(const char *account, const char *password) {
        return checkSignIn(shop.store, shop.settings, account, password);
    }
};
}

TEST_F(AccountsTest, FirstRunAccountServesUntilThereAreOthers) {
    EXPECT_TRUE(needsFirstAccount(shop.store, shop.settings));
    EXPECT_EQ(check("", "").result, SignIn::UnknownAccount);
    EXPECT_THROW(createFirstAccount(shop.settings, "boss", " "), Refusal);

    createFirstAccount(shop.settings, "boss", "secret1");
    Settings again(shop.folder.path());
    EXPECT_FALSE(needsFirstAccount(shop.store, again));
    EXPECT_EQ(checkSignIn(shop.store, again, "boss", "secret1").result, SignIn::Passed);

    EXPECT_EQ(check("boss", "secret2").result, SignIn::WrongPassword);
    EXPECT_TRUE(check(" boss ", "secret1").session.manager);
    shop.add("usermark", {{"logno", "001"}, {"logid", storedPassword("x")}});
    EXPECT_EQ(check("boss", "secret1").result, SignIn::UnknownAccount);
}

TEST_F(AccountsTest, AnAccountBringsItsRights) {
    shop.add("sales", {{"salesno", "A01"}, {"salesname", "王小明"}});
    shop.add("usermark", {{"logno", "A01"}, {"logid", storedPassword("1234")}, {"ok2", 1}, {"funchk20", 1}});
    shop.add("usermark", {{"logno", ""}, {"logid", storedPassword("")}});
    EXPECT_EQ(check("a01", "1234").result, SignIn::UnknownAccount);
    EXPECT_EQ(check("", "").result, SignIn::UnknownAccount);
    EXPECT_EQ(check("A01", "").result, SignIn::WrongPassword);

    const SignIn signIn = check("A01", "1234 ");
    ASSERT_EQ(signIn.result, SignIn::Passed);
    EXPECT_EQ(signIn.session.userName, "王小明");
    EXPECT_EQ(signIn.session.rights, "1101111111");
    EXPECT_FALSE(signIn.session.may(Session::Query));
    EXPECT_FALSE(signIn.session.manager);
    EXPECT_FALSE(signIn.session.seesCost);
    EXPECT_FALSE(mayUse(signIn.session, shop.messages, Guarded::Cash));
    EXPECT_EQ(shop.messages.last(), "S 目前帳號無使用此功能的權限,請洽系統管理員");
    EXPECT_TRUE(mayUse(signIn.session, shop.messages, Guarded::Checkout));
    EXPECT_EQ(getfunchk(signIn.session, "[20]現   金"), "");
}

TEST_F(AccountsTest, PasswordsInClearAreHashedAndStillGood) {
    shop.add("usermark", {{"logno", "A01"}, {"logid", "1234"}});
    EXPECT_EQ(check("A01", "1234").result, SignIn::Passed);
    hashClearPasswords(shop.store);
    const QString stored = shop.store.find("usermark", "logno", "A01")["logid"].text();
    EXPECT_NE(stored, "1234");
    EXPECT_EQ(check("A01", "1234").result, SignIn::Passed);
    EXPECT_EQ(checkSignIn(shop.store, shop.settings, "A01", stored).result, SignIn::WrongPassword);
}
