/*
 * Gives a finished window its script, log entry and habits, and on request its status bar and full
 * size.
 */
#include "framework/widgets/finish_window.h"
#include "base/text.h"
#include "core/change_log.h"
#include "framework/widgets/desk.h"
#include "framework/widgets/window_habits.h"
#include "framework/widgets/window_script.h"
#include <QWidget>

void finishWindow(const Desk &desk, QWidget &window, WindowSize size) {
    runWindowScript(desk.shop, window);
    desk.shop.log.insert(window.windowTitle(), text("進入處理", "Enter ther form"), "Form1", {});
    followHabits(desk.shop, window);
    if (size != WindowSize::Full) return;
    addStatusBar(desk.shop, window);
    makeFull(window);
}

void makeFull(QWidget &window) {
    const QWidget *first = &window;
    while (first->parentWidget()) first = first->parentWidget();
    // QSize() is -1 by -1, so a window without a parent gets 1024 by 768; otherwise each side is
    // at least that.
    window.resize(QSize(1024, 768).expandedTo(first == &window ? QSize() : first->size()));
}
