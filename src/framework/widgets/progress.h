#pragma once
#include "base/going.h"
#include <QString>

class QWidget;

/// Runs long work below a bar that shows its progress and stops it. False when it was stopped.
bool withProgress(QWidget *parent, const QString &what, const std::function<bool(const Going &)> &work);

/// For work that waits below such a bar with nothing new to tell: lets the windows be painted and the bar be
/// stopped meanwhile, and gives false once it was.
std::function<bool()> keepingAlive(const Going &going, double done = 0);
