// touch_example [--compact] [--server]: the library's buttons in a restaurant that lasts until the window
// closes. With --server the rows come from the server named by TOUCH_HOST, TOUCH_USER, TOUCH_PASSWORD and
// TOUCH_DATABASE.
#include "all_windows.h"
#include "core/attempt.h"
#include "core/server.h"
#include "framework/widgets/message_box.h"
#include "framework/widgets/theme.h"
#include "home/installation.h"
#include "touch/example/example_window.h"
#include "touch/example/restaurant.h"
#include <QApplication>
#include <QScreen>
#include <QTemporaryDir>

namespace {
int run(const touch::Options &options, Messages &messages) {
    // Declared first and so destroyed last: the installation working in this folder is gone before
    // the folder is removed.
    const QTemporaryDir folder;
    Installation installation(folder.path(), messages, {}, touch::tables(options.set));
    Shop &shop = installation.shop;
    shop.session.user = "waiter";

    // The rows must suit the tables created above, so both calls take the same button set.
    fillRestaurant(shop.store, options.set);
    setUpRestaurant(shop.settings);
    if (options.onServer)
        shop.devices.server = shop.devices.openServer(
            {qEnvironmentVariable("TOUCH_HOST"), qEnvironmentVariable("TOUCH_USER"),
             qEnvironmentVariable("TOUCH_PASSWORD"), qEnvironmentVariable("TOUCH_DATABASE")});

    // Settings, server and this table have to be ready by now, since the constructor of the window
    // already starts a sale and reads the goods.
    const WindowTable windows = allWindows();
    ExampleWindow window({shop, windows}, options);
    window.resize(theme::px(1024), theme::px(740));
    window.show();
    // The event loop runs inside this function because the window and the shop are its locals.
    return QApplication::exec();
}
}

int main(int argc, char **argv) {
    // Has to exist before the screen is asked for its size and before any widget is made.
    QApplication app(argc, argv);
    theme::apply(app, theme::scaleFor(app.primaryScreen()->size()));
    MessageBoxes messages;
    try {
        return run({.set = app.arguments().contains("--compact") ? touch::ButtonSet::Compact
                                                                 : touch::ButtonSet::Full,
                    .onServer = app.arguments().contains("--server"),
                    .assembles = true,
                    .storedLooks = true},
                   messages);
    } catch (const std::exception &problem) {
        // Errors thrown while the restaurant is set up, such as one from openServer, end here as a
        // message and exit code 1.
        tellProblem(messages, nullptr, problem);
        return 1;
    }
}
