#pragma once
#include <QPixmap>
#include <QString>
#include <vector>

class QWidget;
struct Shop;

/// Runs the installation's script prg/Scr_NAME.js, if there is one, on a window that has all its controls.
/// NAME is the window's object name; a window without one has no script. The script knows the controls as
/// ooKey.NAME, in any letter case, with `caption`, `value`, `visible` and `enabled`. It may also set the
/// window's habits, and stays for the entries of the right click, which call its functions. What is wrong
/// with it is told to the user, and the window goes on.
void runWindowScript(Shop &shop, QWidget &window);
/// Any script file, with the controls of this window as ooKey. Throws std::runtime_error.
void runScriptOn(const Shop &shop, QWidget &window, const QString &file);
/// Makes a window run the script of that name instead of its own. An empty name changes nothing.
void shareScript(QWidget &window, const QString &owner);
struct ScriptName {
    QString name, caption;
};
/// The controls with a caption, fields first.
std::vector<ScriptName> scriptNames(const QWidget &window);
/// The window as this script would make it; the window itself stays as it is. Throws ScriptError.
QPixmap previewScript(const Shop &shop, QWidget &window, const QString &script, const QString &file);
