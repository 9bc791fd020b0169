#include "bench.h"
#include "core/accounts.h"
#include "core/settings.h"
#include "store/store.h"

namespace {
/// What the program does with the stored data until somebody can sign in.
void start(const QString &file) {
    const QTemporaryDir folder;
    const Settings settings(folder.path());
    Store store(file);
    needsFirstAccount(store, settings);
    store.view("possch_bv");
}

void starting(Bench &bench) {
    const QString full = bench.database(0, 1000000), empty = bench.database(0, 0);
    bench.compare(
        "The start: with 1,000,000 stored sales / with none", 1.2, [&] { start(full); },
        [&] { start(empty); });
}

const Benchmark benchmark(starting);
}
