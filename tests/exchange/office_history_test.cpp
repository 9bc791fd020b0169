#include "aftercare/window_list.h"
#include "exchange/exchange.h"
#include "framework/widgets/row_list.h"
#include "support/test_desk.h"
#include "trade/sale/sale.h"

namespace {
struct OfficeHistoryTest : testing::Test, TestDesk {
    TestServer &office = shop.devices.headOffice;
    Sale sale{shop.store.blank("outp"), shop.store.blank("opitem"), SaleRules::from(shop.settings)};

    OfficeHistoryTest() {
        addAftercareWindows(windows);
        sale.set("ctmno", "C1");
        shop.settings.set(Setting::ctm_cloud_history, true);
        shop.settings.set(Setting::ctm_history_source, '1');
        shop.settings.set(Setting::ctm_cloud_days, 30);
    }
    QString refusal() {
        desk.with(sale).open("lookoutph");
        return shop.messages.last();
    }
};
}

TEST_F(OfficeHistoryTest, ListsWhatAnotherShopHasUploadedLately) {
    office.down = true;
    EXPECT_EQ(refusal(), "S 連線雲端主機異常，請確認設定");
    office.down = false;
    EXPECT_EQ(refusal(), "S 無法建立通道,請重新進入系統");
    createOfficeTables(office, 0);
    EXPECT_EQ(refusal(), "S 目前尚無歷史資料");

    TestShop other;
    other.devices.openServer = shop.devices.openServer;
    other.add("goods", {{"goodno", "A"}, {"goodname", "紅茶"}});
    for (const auto &[number, customer, goods, age] : {std::tuple("1", "C1", "A", 31),
                                                       {"2", "C1", "A", 30},
                                                       {"3", "C2", "A", 0},
                                                       {"4", "C1", "GONE", 0}}) {
        addSale(other, number, {}, {{"recpno", QString("AB") + number}});
        other.add("opitem", {{"tradeno", number},
                             {"ctmno", customer},
                             {"goodno", goods},
                             {"tradedate", today.addDays(-age)},
                             {"tradeqty", 2},
                             {"saleprice", 35}});
    }
    for (int kind : {kinds::Sales, kinds::Goods}) moved(*uploadToOffice(other), kind, {});

    QStringList cells;
    inDialog([&](QWidget &window) {
        const RowList &list = *window.findChild<RowList *>();
        for (int row = 0; row < list.size(); ++row)
            for (int column : {1, 2, 4, 8}) cells << list.index(row, column).data().toString();
        press(window, Qt::Key_Escape);
    });
    desk.with(sale).open("lookoutph");
    EXPECT_EQ(cells.join('|'), "115.02.14|AB2|紅茶|70|115.03.16|AB4||70");
}
