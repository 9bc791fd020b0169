#pragma once
class QWidget;
struct Desk;

enum class WindowSize { Own, Full };

/// The last step of every window, when all its controls exist: the installation's script changes it, the
/// change log hears of it, and with WindowSize::Full it becomes as large as the program's first window.
void finishWindow(const Desk &desk, QWidget &window, WindowSize size = WindowSize::Own);
/// Makes a window as large as the program's first one, without running a script or writing to the log.
void makeFull(QWidget &window);
