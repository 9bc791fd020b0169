/*
 * Times the import of postal codes on 78,000 invented records: one table file is converted into a
 * second, the second is imported into a store, and a district of it is listed.
 */
#include "bench.h"
#include "store/formats/table_file.h"
#include "trade/customers/addresses.h"

namespace {
void addresses(Bench &bench) {
    using schema::C;
    QTemporaryDir folder;
    const QString source = folder.filePath("rall1.dbf"), tree = folder.filePath("oaddr.dbf");
    Rows ranges;
    // Integer division nests the places: record 4000 lies in 縣1 (4000/3600), 鄉鎮19 (4000/210) and
    // 和平東路1333段 (4000/3).
    for (int i = 0; i < 78000; ++i)
        ranges.push_back({{"city", QString("縣%1").arg(i / 3600)},
                          {"area", QString("鄉鎮%1").arg(i / 210)},
                          {"road", QString("和平東路%1段").arg(i / 3)},
                          {"zipcode", QString::number(100000 + i)},
                          {"zip3a", QString::number(100 + i / 210)},
                          {"scoop", "單　 1號至　 99號"}});
    writeTableFile(
        source, {C("city", 6), C("area", 8), C("road", 30), C("zipcode", 6), C("zip3a", 3), C("scoop", 40)},
        ranges);
    Store store(folder.filePath("shop.db"));
    // Each step needs the one before it. within() repeats each many times, so conversion and
    // import also run over their own earlier results.
    bench.within("Converting 78,000 postal codes", 5000, [&] { convertPostCodes(source, tree, {}); });
    bench.within("Importing them", 5000, [&] { importAddresses(store, tree, {}); });
    bench.within("Listing the streets of a district", 20, [&] { addressesBelow(store, "200100"); });
}

const Benchmark benchmark("addresses", addresses);
}
