#pragma once
#include <QStringList>
#include <QVariant>

class QWidget;
struct Shop;

/// What a window's description, and after it its script, may say of the window as a whole.
struct WindowHabits {
    /// 1 to 4: at the named settings left1 and top1 to left4 and top4. 5: in the middle of the screen.
    int pxytype = 0;
    QStringList pfocus =
        {}; ///< the controls that F5, F6 ... F12 go to; empty ones stay as the window has them
    QStringList pshortcut = {}; ///< up to five entries of the right click, "caption@function of the script"
    QString ptopic = {};        ///< of the help; empty: the window's name
    bool pdelask = true;        ///< a record is deleted only after a question
};

/// Call it before finishWindow(). The habits become properties of the window, named as scripts know them, in
/// lower case: pxytype, pfocus_f5 ..., pshortcut1 ..., ptopic, pdelask.
void setHabits(QWidget &window, const WindowHabits &habits);
bool isHabit(const QString &name);

/// Makes the window follow them, and F1 show its help.
void followHabits(const Shop &shop, QWidget &window);
/// Gives a window that covers the screen a status bar, where the settings ask for one.
void addStatusBar(const Shop &shop, QWidget &window);
