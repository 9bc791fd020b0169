#include "core/lookup.h"
#include "support/test_shop.h"

TEST(LookUp, FindsOneFieldByItsKeys) {
    TestShop shop;
    shop.add("dgoods", {{"goodno", "A01"}, {"stno", "W1"}, {"quantity", 3}});
    shop.add("dgoods", {{"goodno", "A01"}, {"stno", "W2"}, {"quantity", Decimal::from(u"4.5")}});
    const auto quantity = [&](const char *goods, const char *store) {
        return getfldname(shop.store, "dgoods", "quantity", {{"goodno", goods}, {"stno", store}})
            .number()
            .text();
    };
    EXPECT_EQ(quantity("A01  ", "W2"), "4.5");
    EXPECT_EQ(quantity("A0", "W2"), "0");
    EXPECT_THROW(getfldname(shop.store, "dgoods", "quantity FROM dgoods;--", {}), std::invalid_argument);
}
