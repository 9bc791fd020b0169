#include "pos/test_till.h"
#include "support/test_terminal.h"
#include <QPushButton>
#include <QTableView>

namespace {
struct SaleDialogs : TestTill {
    static void pressButton(QWidget &dialog, const QString &caption) {
        for (QPushButton *button : dialog.findChildren<QPushButton *>())
            if (button->text() == caption) return button->click();
        FAIL() << caption.toStdString();
    }
    void useScale() {
        shop.settings.set(Setting::scale_enabled, true);
        shop.settings.set(Setting::scale_port, 2);
        shop.add("goods", {{"goodno", "TEA"}, {"listprice", 50}, {"weightmk", 1}});
    }
};
}

TEST_F(SaleDialogs, TheRemarkStaysWithItsSale) {
    for (const char *typed : {"to ", "go"}) {
        inDialog([&](QWidget &remark) {
            press(remark, Qt::Key_End);
            type(remark, QString(typed).trimmed());
            picture(remark, "outprem");
            press(remark, Qt::Key_Escape);
        });
        alt(Qt::Key_R);
    }
    type(*window, "A001\r");
    press(*window, Qt::Key_F5);
    EXPECT_EQ(shop.store.readValue("SELECT remark2 FROM outp").text(), "togo");
    EXPECT_EQ(sale()["remark2"].text(), "");
}

TEST_F(SaleDialogs, GoodsScannedIntoTheRemarkAreSoldAndOtherCodesAreText) {
    for (const char *code : {"ORDER77", "A001"}) {
        inDialog([&](QWidget &remark) {
            scan(remark, code);
            if (remark.isVisible()) press(remark, Qt::Key_Escape);
        });
        alt(Qt::Key_R);
    }
    EXPECT_EQ(sale()["remark2"].text(), "ORDER77");
    EXPECT_EQ(lines(), "A001 1x35");
}

TEST_F(SaleDialogs, AScriptSellsWhatCombinationGoodsComeTo) {
    shop.settings.set(Setting::sys_custom_feature, '!');
    shop.add("goods", {{"goodno", "SET"}, {"goodname", "漆彈烤肉一日遊"}, {"listprice", 90}, {"bommark", 1}});
    inDialog([&](QWidget &counts) {
        const auto refused = [&](const QByteArray &script) {
            if (!script.isEmpty()) writeScript("udf_calprice", script);
            pressButton(counts, "確定");
            EXPECT_EQ(sale().lineCount(), 0);
            return shop.messages.last();
        };
        type(counts, "4\r\r1.5\r");
        picture(counts, "bomadd");
        EXPECT_EQ(refused({}), "S程式(prg/udf_calprice.js),不存在");
        EXPECT_TRUE(refused("addLine('A001'); addLine('NONE');").endsWith("NONE"));
        EXPECT_TRUE(refused("addLine('A001'); addLine('A002', 'many');").endsWith("many"));
        writeScript("udf_calprice", "addLine(cGoodno, cQty1, nSaleprice * 1.1, cQty2);\n"
                                    "addLine('A002', cQty4); addLine('A001', nTradeqty + 1);");
        pressButton(counts, "確定");
    });
    type(*window, "SET\r");
    EXPECT_EQ(lines(), "SET 4x991.5 A001 2x35");
    EXPECT_EQ(sale().line(0).key(), 1);

    inDialog([](QWidget &counts) { press(counts, Qt::Key_Escape); });
    type(*window, "SET");
    press(*window, Qt::Key_F5); // nobody pays before the goods are settled
    EXPECT_EQ(lines(), "SET 4x991.5 A001 2x35");
}

TEST_F(SaleDialogs, StockIsListedByGoodsOrByWarehouse) {
    shop.store.write([&] { shop.store.execute("DELETE FROM dgoods"); });
    shop.add("goods", {{"goodno", "X"}, {"goodname", "醬油"}, {"gbarcode", "Y"}, {"sgoodno", "MAKER"}});
    shop.add("goods", {{"goodno", "Y"}, {"goodname", "白醋"}});
    for (const auto &[goods, warehouse] : {std::pair{"Y", "W01"}, {"X", "W01"}, {"X", "W02"}})
        shop.add("dgoods", {{"goodno", goods}, {"stno", warehouse}, {"quantity", 3}});
    for (const Setting on : {Setting::goods_varcode_enabled, Setting::goods_varcode_mode})
        shop.settings.set(on, true); // labels such as Y0035
    shop.settings.set(Setting::goods_varcode_code_start, 1);
    shop.settings.set(Setting::goods_varcode_code_len, 1);
    inDialog([&](QWidget &stock) {
        const auto listed = [model = stock.findChild<QTableView *>()->model()] {
            QStringList rows;
            for (int row = 0; row < model->rowCount(); ++row)
                rows << model->index(row, 0).data().toString() + model->index(row, 2).data().toString();
            return rows.join(' ');
        };
        EXPECT_EQ(listed(), "XW01 XW02 YW01");
        picture(stock, "lookgqty");
        for (const auto &[typed, rows] :
             {std::pair{"Y", "YW01"}, {"MAKER", "XW01 XW02"}, {"Y0035", "YW01"}, {"NONE", "YW01"}}) {
            type(stock, typed + QString("\r"));
            EXPECT_EQ(listed(), rows) << typed;
        }
        pressButton(stock, "代入庫存資料");
        EXPECT_EQ(listed(), "XW01 YW01");
        press(stock, Qt::Key_Escape);
    });
    alt(Qt::Key_2);
    EXPECT_EQ(shop.messages.asked, QStringList());
}

TEST_F(SaleDialogs, GoodsAreWeighedOverTheCable) {
    useScale();
    shop.settings.set(Setting::scale_unit, '1');
    shop.settings.set(Setting::scale_show_catty, true);
    const TestTerminal scale;
    shop.devices.openPort = [&](int port, const LineSettings &line) {
        EXPECT_EQ(port, 2);
        auto opened = scale.open(line);
        scale.send("US,GS,+  1. 9.0tl\r\n" + QByteArray("ST,GS,+  2. 4.5tl\r\n").repeated(5));
        return opened;
    };
    type(*window, "TEA\r");
    EXPECT_EQ(lines(), "TEA 2.281x502斤4兩5");
}

TEST_F(SaleDialogs, NothingIsSoldFromAScaleThatIsSilentOrMissing) {
    useScale();
    shop.settings.set(Setting::scale_retries, 9);
    type(*window, "TEA\r");
    EXPECT_EQ(shop.messages.asked, QStringList("S 讀取重量為0,請重試!"));
    EXPECT_EQ(shop.devices.opened[2], 1);

    shop.settings.set(Setting::scale_wait_seconds, 99);
    inDialog([](QWidget &wait) {
        picture(wait, "weighing");
        press(wait, Qt::Key_Escape);
    });
    type(*window, "TEA\r");
    shop.devices.deadPorts = {2};
    type(*window, "TEA\r");
    EXPECT_EQ(shop.messages.asked.mid(1), QStringList("Wport 2 is dead"));
    EXPECT_EQ(sale().lineCount(), 0);
}

TEST_F(SaleDialogs, TheProbeGivesThePrintersStatusByte) {
    const auto probe = [&](int port) {
        inDialog([](QWidget &check) {
            picture(check, "checkrecp");
            press(check, Qt::Key_Return);
            if (check.isVisible()) press(check, Qt::Key_Escape);
        });
        return desk.under(window.get()).open("checkrecp", {port}).value().text();
    };
    shop.devices.answers[1] = "\x12\x16";
    shop.devices.deadPorts = {3};
    EXPECT_EQ(QStringList({probe(1), probe(2), probe(0), probe(3)}).join(' '), "18 0 0 0");
    EXPECT_EQ(shop.messages.asked,
              QStringList({"S 發票連接埠未設定", "S機器偵測有錯誤,請檢查機器連接是否正常"}));
}
