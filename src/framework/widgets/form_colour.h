#pragma once
#include <QColor>

class Settings;

/// The ground of all windows. A shop that chose none has the theme's own.
QColor formColour(const Settings &settings);
void setFormColour(Settings &settings, const QColor &colour);
