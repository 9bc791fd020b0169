#pragma once
#include "core/shop.h"
#include <QWidget>

class QToolButton;

/// A button of the command bar: icon above text. A caption "存檔&S" answers to Alt+S. accent: "main",
/// "danger" or "".
QToolButton *barButton(const QString &name, const QString &caption, const char *icon,
                       const char *accent = "");

/// A flatter button without an icon, for the title line or below a list.
QToolButton *wordButton(const QString &name, const QString &caption);

/// The nine buttons of every window that keeps records: add, query, edit, delete, save, undo, print, adjust,
/// quit. Buttons that the user has no right to are not there; `everybody` may do all but adjust.
class CommandBar : public QWidget {
    Q_OBJECT
public:
    explicit CommandBar(Shop &shop, bool everybody = false, QWidget *parent = nullptr);

    /// Editing leaves only save and undo.
    void setEditing(bool editing);
    QToolButton *button(const char *name) const; ///< "newbtn", "seabtn", "editbtn", "delbtn", "savebtn" ...

signals:
    void pressed(const QString &button);
};

/// First, previous, next, last and browse.
class Navigator : public QWidget {
    Q_OBJECT
public:
    explicit Navigator(Shop &shop, QWidget *parent = nullptr);
    void setPlace(bool first, bool last);

signals:
    void pressed(const QString &button); ///< "topbtn", "backbtn", "nextbtn", "endbtn", "browbtn"
};

/// Whether the user gets the buttons that lead to the scripts and layouts.
bool mayAdjust(const Shop &shop);
