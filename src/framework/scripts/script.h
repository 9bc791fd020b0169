#pragma once
#include "base/text_error.h"
#include "store/row.h"
#include <QJSValue>
#include <chrono>
#include <functional>

class QJSEngine;
struct Shop;

// Running an installation's own scripts. share/prg/README.md describes them for their writers.

/// What is wrong with a script of the installation, with its file and line.
class ScriptError : public TextError {
public:
    explicit ScriptError(const QString &text, int line = 0) : TextError(text), line(line) {}
    int line; ///< from 1; 0 where there is none
};

/// Runs JavaScript and gives its last value. A script knows only what the caller puts into the engine: no
/// files, no programs, no network. One that doesn't end is stopped. Throws ScriptError.
QJSValue runScript(QJSEngine &engine, const QString &text, const QString &file,
                   std::chrono::milliseconds limit = std::chrono::seconds(5));
/// Reads the script to its end without running it. Throws ScriptError.
void checkScript(const QString &text, const QString &file);

/// Makes each Q_INVOKABLE function of the object one of the script's. The object needs a parent.
void addFunctions(QJSEngine &engine, QObject *object);
/// Runs the steps of a function that a script has called. An exception must not pass through the engine, so
/// it becomes an error of the script.
void guarded(QJSEngine &engine, const std::function<void()> &steps);
/// Runs steps that wait for the user or a printer. Their time doesn't count towards the script's time limit.
void offTheClock(QJSEngine &engine, const std::function<void()> &steps);

/// The file NAME.js in the installation's folder prg, in any letter case, or on its search path; empty when
/// there is none.
QString findScript(const Shop &shop, const QString &name);
/// The path as messages show it: relative to the installation's folder.
QString shownPath(const Shop &shop, const QString &file);
/// Throws ScriptError.
QString readScript(const QString &file);

/// The error of a script that names a table or a field which there isn't.
ScriptError noSuchField(const QString &table, const QString &field);

/// Numbers become numbers, dates and texts become texts; a row becomes an object with a property for each
/// field.
QJSValue toScript(const Value &value);
QJSValue toScript(QJSEngine &engine, const Row &row);
QJSValue toScript(QJSEngine &engine, const Rows &rows);
/// Turns a script's value back into ours. Only the caller can know that a text is a date.
Value fromScript(const QJSValue &value, bool isDate = false);
