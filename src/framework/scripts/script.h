#pragma once
#include "store/row.h"
#include <QJSValue>
#include <chrono>
#include <stdexcept>

class QJSEngine;
struct Shop;

/// What is wrong with a script of the installation, with its file and line.
class ScriptError : public std::runtime_error {
public:
    explicit ScriptError(const QString &text, int line = 0)
        : std::runtime_error(text.toStdString())
        , line(line) {}
    QString text() const { return QString::fromUtf8(what()); }
    int line; ///< from 1; 0 where there is none
};

/// Runs JavaScript and gives its last value. A script knows only what the caller puts into the engine: no
/// files, no programs, no network. One that doesn't end is stopped. Throws ScriptError.
QJSValue runScript(QJSEngine &engine, const QString &text, const QString &file,
                   std::chrono::milliseconds limit = std::chrono::seconds(5));
/// Reads the script to its end without running it. Throws ScriptError.
void checkScript(const QString &text, const QString &file);

/// The file prg/NAME.js of the installation, in any letter case; empty when there is none.
QString findScript(const Shop &shop, const QString &name);
/// As messages name it: without the way to the installation.
QString shownPath(const Shop &shop, const QString &file);
/// Throws std::runtime_error.
QString readScript(const QString &file);

/// Numbers become numbers, dates and texts become texts; a row becomes an object with a property for each
/// field.
QJSValue toScript(const Value &value);
QJSValue toScript(QJSEngine &engine, const Row &row);
QJSValue toScript(QJSEngine &engine, const Rows &rows);
