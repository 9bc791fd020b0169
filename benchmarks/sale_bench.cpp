#include "bench.h"
#include "home/installation.h"
#include "trade/add_goods.h"

namespace {
/// An installation with the goods of this database, and its open sale.
struct Till {
    QTemporaryDir folder;
    SilentMessages messages;
    Installation installation;
    Shop &shop = installation.shop;
    std::unique_ptr<Sale> sale;
    int scanned = 0;

    explicit Till(const QString &database) : installation(with(database), messages) {
        for (Setting on : {Setting::tax_per_item, Setting::goods_unit_conv, Setting::pos_accumulate_same})
            shop.settings.set(on, true);
        begin();
    }
    QString with(const QString &database) const {
        QDir(folder.path()).mkdir("data");
        QFile::copy(database, folder.filePath("data/zaradido.db"));
        return folder.path();
    }
    void begin() {
        sale = std::make_unique<Sale>(shop.store.blank("outp"), shop.store.blank("opitem"),
                                      SaleRules::from(shop.settings));
    }
    void scan() {
        const int goods = scanned++ % 1000;
        addGoods(shop, *sale, QString("471%1").arg(goods, 10, 10, QChar('0')), EntryRules::typed());
    }
};

void scanning(Bench &bench) {
    Till busy(bench.database(300000, 0)), quiet(bench.database(1000, 0));
    const auto fill = [&] {
        while (busy.sale->lineCount() < 500) busy.scan();
    };
    bench.compare(
        "A scan: 300,000 goods, 500 lines / 1,000 goods, new sale", 3,
        [&] {
            fill();
            busy.scan();
            busy.sale->remove(busy.sale->lineCount() - 1);
        },
        [&] {
            quiet.begin();
            quiet.scan();
        });
}

const Benchmark benchmark(scanning);
}
