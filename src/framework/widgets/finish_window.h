#pragma once
class QWidget;
struct Desk;

enum class WindowSize { Own, Full };

/// The last step of every window, when all its controls exist: the installation's script changes it, the
/// change log hears of it, and a full window becomes as large as the program's first one.
void finishWindow(const Desk &desk, QWidget &window, WindowSize size = WindowSize::Own);
/// Only the last of these, for a window that has neither script nor entry in the log.
void makeFull(QWidget &window);
