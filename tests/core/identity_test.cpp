#include "core/identity.h"
#include <QString>
#include <gtest/gtest.h>

TEST(Identity, CheckDigitsOfBusinessNumbers) {
    for (QStringView good : {u"04595257", u" 12345675 ", u"10458570"})
        EXPECT_TRUE(isBusinessNumber(good)) << good.toString().toStdString();
    for (QStringView bad : {u"04595258", u"0459525", u"045952570", u"ABCDEFGH", u""})
        EXPECT_FALSE(isBusinessNumber(bad)) << bad.toString().toStdString();
}

TEST(Identity, CheckDigitsOfPeople) {
    for (QStringView good : {u"A123456789", u"a123456789"}) EXPECT_TRUE(isNationalIdentity(good));
    for (QStringView bad : {u"A123456788", u"B123456789", u"1123456789", u"A12345678", u""})
        EXPECT_FALSE(isNationalIdentity(bad));
}
