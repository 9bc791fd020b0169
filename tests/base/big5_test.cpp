#include "base/big5.h"
#include <gtest/gtest.h>

TEST(Big5, CutsBetweenCharacters) {
    EXPECT_EQ(big5::fit(u"鳳梨酥禮盒", 5), "鳳梨");
    EXPECT_EQ(big5::fit(u"A鳳梨  ", 10), "A鳳梨");
    EXPECT_EQ(big5::padded(u"茶A", 5), "茶A  ");
    EXPECT_EQ(big5::padded(u"茶葉", 3), "茶 ");
}

TEST(Big5, KeepsBytesBothWays) {
    EXPECT_EQ(big5::encode(u"中文 許功蓋"), QByteArray("\xa4\xa4\xa4\xe5 \xb3\x5c\xa5\x5c\xbb\x5c"));
    EXPECT_EQ(big5::decode(big5::encode(u"中文 許功蓋")), "中文 許功蓋");
    EXPECT_EQ(big5::encode(u"犇a"), "?a") << "a character outside Big5 doesn't lose the rest";
}

TEST(Big5, OrdersLikeItsBytes) {
    const char *ordered[] = {"", "A0", "A01", "B01", "a01", "中班", "早班", "夜班", "晚班"};
    for (int i = 1; i < int(std::size(ordered)); ++i)
        EXPECT_LT(big5::compareUtf8(ordered[i - 1], ordered[i]), 0) << ordered[i];
    EXPECT_EQ(big5::compareUtf8("A01", "A01   "), 0);
}
