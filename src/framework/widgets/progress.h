#pragma once
#include "base/going.h"
#include <QString>

class QWidget;

/// Runs long work below a bar that shows its progress and stops it. False when it was stopped.
bool withProgress(QWidget *parent, const QString &what, const std::function<bool(const Going &)> &work);
