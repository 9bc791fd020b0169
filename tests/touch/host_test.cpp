#include "all_windows.h"
#include "core/maintenance.h"
#include "framework/printing/report_window.h"
#include "home/installation.h"
#include "receipts/receipt.h"
#include "touch/example/example_window.h"
#include "touch/test_restaurant.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/returns.h"
#include "trade/stored_sale/save.h"
#include <QTabWidget>

namespace {
/// Every value of the shop's and the host's tables, whatever the order of the columns.
QStringList allIn(Store &store, ButtonSet set) {
    QStringList all;
    for (const schema::Table &table : tables(set))
        for (const Row &row : store.readPlain(QString("SELECT * FROM %1 ORDER BY id").arg(table.name))) {
            QStringList values;
            for (int at = 0; at < row.size(); ++at)
                values << QString::fromStdString(row.name(at)) + '=' + row.at(at).text();
            values.sort();
            all << table.name + (": " + values.join(", "));
        }
    return all;
}

void upgradeKeepsAll(Shop &shop, ButtonSet set) {
    const QStringList before = allIn(shop.store, set);
    EXPECT_TRUE(maintenance::upgrade(shop, "BAK\\", [] {}));
    const QStringList after = allIn(shop.store, set);
    ASSERT_EQ(after.size(), before.size());
    for (qsizetype at = 0; at < after.size(); ++at) ASSERT_EQ(after[at], before[at]);
}

/// Takes orders in the example's window, pays each, and expects it to be stored as it was shown.
void sellInTheHost(const QString &folder, TestMessages &messages, ButtonSet set) {
    Installation installation(folder, messages, {}, tables(set));
    Shop &shop = installation.shop;
    fillRestaurant(shop.store, set);
    setUpRestaurant(shop.settings);
    shop.settings.save();
    WindowTable windows;
    windows.add("lookpgood", [](const Desk &, const Values &) { return Value("CAKE12"); });
    ExampleWindow window({shop, windows}, {.set = set, .assembles = true});
    show(window);

    const QStringList menu = set == ButtonSet::Full ? QStringList{"全日菜單", "主食", "滷肉飯", "滷肉飯"}
                                                    : QStringList{"飲料點心", "拿鐵咖啡", "主食", "超值套餐"};
    const std::pair<int, QStringList> orders[]{
        {1, menu}, {2, {"thobjps", "thobjpst", "thobjpst_2", "thobj", "thobjmp", "thobjmt"}}};
    for (const auto &[page, touches] : orders) {
        window.findChild<QTabWidget *>()->setCurrentIndex(page);
        messages.answers = {Answer::Yes}; // to the promotion
        for (const QString &each : touches) tap(window, each);
        const Decimal shown = window.sale.total();
        EXPECT_TRUE(std::ranges::any_of(window.sale.lines(), [](const SaleLine &line) {
            return line["addonmk"].on();
        })) << linesOf(window.sale).toStdString();
        tap(window, "結帳");
        const Row stored = shop.store.readOne("SELECT * FROM outp ORDER BY id DESC");
        const Decimal lines =
            shop.store.readValue("SELECT sum(gamount) FROM opitem WHERE tradeno=?", {stored["tradeno"]})
                .number();
        EXPECT_EQ(stored["tamount"].number(), shown);
        EXPECT_EQ(stored["cashpay"].number(), shown);
        EXPECT_EQ(lines, shown);
        EXPECT_EQ(window.sale.lineCount(), 0);
    }
}
/// Sells, prints and takes back in the program, the host's sales included.
void sellInTheProgram(Shop &shop) {
    TestDevices devices;
    shop.devices.openPort = devices.openPort;
    shop.settings.set(S::prt_receipt1_port, 1);
    shop.settings.set(S::prt_receipt1_enabled, true);
    shop.settings.set(S::prt_receipt1_copies, 1);
    Sale sale(shop.store.blank("outp"), shop.store.blank("opitem"), {});
    startSale(shop, sale);
    addGoods(shop, sale, "TEA", {}, {});
    addGoods(shop, sale, "CUP", {}, {});
    sale.set("usepoint", 50);
    saveSale(shop, sale, false);
    const Rows sales = shop.store.read("SELECT tradeno FROM outp");
    EXPECT_EQ(sales.size(), 3u);
    for (const Row &sold : sales) {
        EXPECT_TRUE(printReceipts(shop, *SalePaper::read(shop, sold["tradeno"].text())).ok());
        EXPECT_GT(devices.takeSent(1).size(), 50);
    }
    const Rows returned = returnLines(shop, {}, {returnableOfGoods(shop, "CUP").back()});
    EXPECT_EQ(returned.front()["usepoint"].number(), -50);

    const WindowTable windows = allWindows();
    inDialog([](QWidget &report) {
        EXPECT_FALSE(static_cast<ReportWindow &>(report).sample().rows.empty());
        press(report, Qt::Key_Escape);
    });
    Desk{shop, windows}.open("ptotgoodsm");
}
}

TEST(HostAndProgram, shareAShopAndLoseNothing) {
    theme::apply(*qApp, 1.0);
    for (const ButtonSet set : {ButtonSet::Full, ButtonSet::Compact}) {
        const QTemporaryDir folder;
        TestMessages messages;
        sellInTheHost(folder.path(), messages, set);
        {
            Installation program(folder.path(), messages);
            sellInTheProgram(program.shop);
            upgradeKeepsAll(program.shop, set);
        }
        Installation host(folder.path(), messages, {}, tables(set));
        upgradeKeepsAll(host.shop, set);
    }
}
