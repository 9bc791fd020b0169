#pragma once
#include <QColor>
#include <QIcon>
#include <QSize>

class QApplication;
class QFrame;
class QLabel;
class QWidget;

/// Colours, sizes and icons of the whole program. Sizes are pixels at 1024 x 768 and grow on large screens.
namespace theme {
/// "ink", "soft", "line", "edge", "desk", "paper", "quiet", "jade", "jadedk", "jadelt", "red", "redlt",
/// "amber"
QColor colour(const char *name);
double scaleFor(QSize screen);
int px(double size);
bool wide(); ///< room for two columns of panels

void apply(QApplication &app, double scale);
/// The colour "desk" behind the panels of all windows, which a shop may choose.
void setGround(const QColor &ground);
QColor usualGround();
/// A line icon: "add", "find", "edit", "delete", "save", "undo", "print", "adjust", "exit", "first", "prev",
/// "next", "last", "list", "date", "back", "down", "keyboard", "picture", "less", "look", "file", "folder",
/// "mail", "setup", "export"
QIcon icon(const char *name, const char *colour = "ink");

QFrame *panel();
/// role: "title", "section", "caption", "state" or "" for plain text
QLabel *label(const QString &text, const char *role = "");
/// Sets a property that the style sheet looks at, and redraws.
void mark(QWidget *widget, const char *property, const QVariant &value);
}
