#pragma once
#include <QString>
#include <stdexcept>

/// An error whose reason is given and read as a QString.
class TextError : public std::runtime_error {
public:
    explicit TextError(const QString &text) : std::runtime_error(text.toStdString()) {}
    QString text() const { return QString::fromUtf8(what()); }
};
