#include "support/test_shop.h"
#include "trade/goods/stock.h"
#include "trade/inventory/purchase.h"
#include "trade/inventory/purchase_line.h"
#include <random>

namespace {
struct Bought {
    QString goods;
    int quantity, price, taxKind;
};
using Slip = std::vector<Bought>; ///< the lines of one purchase

/// A shop that buys and sells. Purchases are stored the way their window does it.
struct Trade {
    TestShop shop;

    Trade(int decimals, bool units, int cost) {
        shop.settings.set(Setting::sys_price_decimals, decimals);
        shop.settings.set(Setting::goods_unit_conv, units);
        shop.settings.set(Setting::pur_avgcost_restore, true);
        shop.add("goods", {{"goodno", "A"}, {"quantity", 30}, {"cost", cost}});
        shop.add("goods", {{"goodno", "BOX"}, {"pgoodno", "A"}, {"pqty", 12}});
        shop.add("goods", {{"goodno", "FREE"}, {"notaxmk", 1}});
    }

    /// Adds the purchase, or puts it in the place of the stored one.
    void buy(const QString &number, const Slip &slip) {
        const Row stored = shop.store.find("inp", "tradeno", number);
        Row header = stored ? stored : shop.store.blank("inp");
        if (!stored) startPurchase(shop, header);
        header.take({{"tradeno", number}, {"taxmark", slip.front().taxKind}, {"stno", "W1"}});
        Rows lines;
        for (const Bought &each : slip) {
            Row &line = lines.emplace_back(shop.store.blank("ipitem"));
            line.take({{"tradeqty", each.quantity}, {"saleprice", each.price}});
            setGoods(shop, header, line, shop.store.find("goods", "goodno", each.goods));
            line.set("saleprice", each.price); // also one of 0
        }
        shop.store.write([&] {
            bookPurchase(shop, stored, header, lines);
            stored ? shop.store.update("inp", stored, header) : void(shop.store.insert("inp", header));
            shop.store.execute("DELETE FROM ipitem WHERE tradeno = ?", {number});
            for (const Row &line : lines) shop.store.insert("ipitem", line);
        });
    }
    void erase(const QString &number) {
        shop.store.write([&] {
            const Row stored = shop.store.find("inp", "tradeno", number);
            takeBackPurchase(shop, stored);
            shop.store.remove("inp", stored);
            shop.store.execute("DELETE FROM ipitem WHERE tradeno = ?", {number});
        });
    }
    /// An empty slip was never one of this shop.
    void correct(const QString &number, const Slip &slip) {
        slip.empty() ? erase(number) : buy(number, slip);
    }
    void sell(int quantity) {
        shop.store.write([&] { addToStock(shop.store, "W1", {"A", -quantity}); });
    }
    std::string stockAndCosts() {
        QStringList all;
        for (const Row &row : shop.store.read("SELECT * FROM goods ORDER BY goodno"))
            all << row["goodno"].text() + " " + row["quantity"].text() + " at " + row["cost"].text();
        return all.join(", ").toStdString();
    }
};

struct Chance {
    std::mt19937 random;

    int upTo(int highest) { return int(random() % unsigned(highest)) + 1; }
    Slip slip() {
        Slip all;
        const int taxKind = upTo(3);
        for (int lines = upTo(3); lines > 0; --lines) {
            const char *goods[] = {"A", "A", "BOX", "FREE"};
            const int quantity = upTo(8) == 1 ? -upTo(5) : upTo(40);
            all.push_back({goods[upTo(4) - 1], quantity, upTo(40), taxKind});
        }
        return all;
    }
    Slip mistyped(Slip slip) {
        Bought &line = slip[size_t(upTo(int(slip.size()))) - 1];
        const int taxKind = upTo(3);
        switch (upTo(4)) {
        case 1: line.price *= 10; break;
        case 2: line.price = 0; break;
        case 3: line.quantity *= 10; break;
        default:
            for (Bought &each : slip) each.taxKind = taxKind;
        }
        return slip;
    }
};
}

/// Two shops do the same, but in one of them purchases are mistyped, or entered by mistake, and put right at
/// some time later.
TEST(CorrectedSlips, LeaveNoTraceInStockAndCost) {
    for (quint32 seed = 0; seed < 40; ++seed) {
        SCOPED_TRACE(seed);
        Chance chance{std::mt19937(seed)};
        const int decimals = seed % 2 * 2, cost = seed % 5 ? 10 + chance.upTo(20) : 0;
        const bool units = seed / 2 % 2;
        Trade careful(decimals, units, cost), hasty(decimals, units, cost);
        std::map<QString, Slip> open; ///< what is still to be put right
        const auto correctOne = [&] {
            if (open.empty()) return;
            const auto any = std::next(open.begin(), chance.upTo(int(open.size())) - 1);
            hasty.correct(any->first, any->second);
            open.erase(any);
        };
        for (int step = 100; step < 125; ++step) {
            const QString number = QString("P%1").arg(step);
            switch (chance.upTo(5)) {
            case 1:
                open[number] = chance.slip();
                careful.buy(number, open[number]);
                hasty.buy(number, chance.mistyped(open[number]));
                break;
            case 2:
                open[number] = {};
                hasty.buy(number, chance.slip());
                break;
            case 3: correctOne(); break;
            default:
                const int sold = chance.upTo(20);
                for (Trade *shop : {&careful, &hasty}) shop->sell(sold);
            }
        }
        while (!open.empty()) correctOne();
        EXPECT_EQ(hasty.stockAndCosts(), careful.stockAndCosts());
    }
}
