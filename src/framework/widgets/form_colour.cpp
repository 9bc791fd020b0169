/*
 * Turns the stored number of the form colour into a QColor and back.
 */
#include "framework/widgets/form_colour.h"
#include "core/settings.h"
#include "framework/widgets/theme.h"

// The setting is red + 256 * green + 65536 * blue.

QColor formColour(const Settings &settings) {
    const int stored = settings.named("formrgb").toInt();
    if (stored <= 0 || stored == Settings::usualFormColour) return theme::usualGround();
    // 33023 gives red 255, green 128 and blue 0, since 33023 = 255 + 256 * 128.
    return {stored & 255, stored >> 8 & 255, stored >> 16 & 255};
}

void setFormColour(Settings &settings, const QColor &colour) {
    const int stored = colour.red() | colour.green() << 8 | colour.blue() << 16;
    settings.setNamed("formrgb",
                      QString::number(colour == theme::usualGround() ? Settings::usualFormColour : stored));
}
