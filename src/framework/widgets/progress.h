#pragma once
#include "base/going.h"
#include <QString>

class QWidget;

/// Runs long work below a bar that shows its progress and stops it. False when it was stopped.
bool withProgress(QWidget *parent, const QString &what, const std::function<bool(const Going &)> &work);

/// For work that waits below a progress bar with nothing new to report. The function that it gives lets the
/// windows be painted and the user stop the work, and then gives false.
std::function<bool()> keepingAlive(const Going &going, double done = 0);
