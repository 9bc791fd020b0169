/*
 * Times the way from a folder on disk to a drawn sign-in window, with a million stored sales and
 * with none; each run builds the installation anew, and grab() draws the window without showing
 * it.
 */
#include "all_windows.h"
#include "bench.h"
#include "home/installation.h"
#include "home/sign_in.h"
#include "home/start.h"

namespace {
void start(const QString &folder) {
    SilentMessages messages;
    Installation installation(folder, messages);
    const WindowTable windows = allWindows();
    const Desk desk{installation.shop, windows};
    if (!startShop(desk)) std::abort();
    SignInWindow(desk).grab();
}

void starting(Bench &bench) {
    const QString full = bench.installation(0, 1000000), empty = bench.installation(0, 0);
    bench.compare(
        "From the start to the sign-in: 1,000,000 stored sales / none", 1.2, [&] { start(full); },
        [&] { start(empty); });
}

const Benchmark benchmark("start", starting);
}
