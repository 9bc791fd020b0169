#pragma once
#include <QJSValue>
#include <chrono>
#include <stdexcept>

class QJSEngine;

/// What is wrong with a script of the installation, with its file and line.
class ScriptError : public std::runtime_error {
public:
    explicit ScriptError(const QString &text) : std::runtime_error(text.toStdString()) {}
    QString text() const { return QString::fromUtf8(what()); }
};

/// Runs JavaScript and gives its last value. A script knows only what the caller puts into the engine: no
/// files, no programs, no network. One that doesn't end is stopped. Throws ScriptError.
QJSValue runScript(QJSEngine &engine, const QString &text, const QString &file,
                   std::chrono::milliseconds limit = std::chrono::seconds(5));
/// Reads the script to its end without running it. Throws ScriptError.
void checkScript(const QString &text, const QString &file);
