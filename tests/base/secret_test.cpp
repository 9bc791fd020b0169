#include "base/secret.h"
#include <gtest/gtest.h>

TEST(Secret, PasswordsAreHashedWithSalt) {
    const QString hash = secret::hashPassword("密碼1234");
    EXPECT_TRUE(secret::passwordMatches("密碼1234", hash));
    EXPECT_FALSE(secret::passwordMatches("密碼1235", hash));
    EXPECT_FALSE(secret::passwordMatches("密碼1234", "密碼1234"));
    EXPECT_FALSE(secret::passwordMatches("", "scrypt$15$8$1$$"));
    EXPECT_NE(hash, secret::hashPassword("密碼1234"));
}

TEST(Secret, ASealedTextOpensOnlyUnderItsNameAndUnchanged) {
    const QByteArray key(32, 'k');
    QString sealed = secret::seal(key, "smtppwd", "機密");
    EXPECT_EQ(secret::open(key, "smtppwd", sealed), "機密");
    EXPECT_FALSE(secret::open(key, "cpyaeskey", sealed));
    EXPECT_FALSE(secret::open(QByteArray(32, 'x'), "smtppwd", sealed));
    sealed[20] = sealed[20] == u'A' ? u'B' : u'A';
    EXPECT_FALSE(secret::open(key, "smtppwd", sealed));
    EXPECT_FALSE(secret::open(key, "smtppwd", ""));
}

// Compared with `openssl enc -aes-128-cbc -base64`.
TEST(Secret, InvoiceFieldEqualsTheStandardTool) {
    const QByteArray key = QByteArray::fromHex("000102030405060708090a0b0c0d0e0f");
    const QByteArray start = QByteArray::fromHex("0f0e0d0c0b0a09080706050403020100");
    EXPECT_EQ(secret::aes128("AB123456781234", key, start), "pj25yl0KpFArVMfFeZTCKw==");
    EXPECT_EQ(secret::aes128("AB123456781234", "short", start), "");
}
