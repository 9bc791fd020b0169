/*
 * Turns stored numbers, font texts and prices into what a tile shows: lookOf joins colours and
 * fonts, and the captions format prices by the settings.
 */
#include "touch/looks.h"

namespace touch {
QColor storedColour(const Value &number) {
    // Red is in the lowest byte: 33023 is 255 + 128 * 256, so red 255, green 128, blue 0.
    const int bits = int(number.integer());
    return bits > 0 ? QColor(bits & 255, (bits >> 8) & 255, (bits >> 16) & 255) : QColor();
}

void applyFont(Tile::Style &look, const QString &fontText) {
    const QStringList parts = fontText.split(',');
    if (parts.size() > 1 && !parts[0].trimmed().isEmpty()) look.font = parts[0].trimmed();
    // The size counts only before a second comma: "Arial,12" sets the name alone, "Arial,12," sets
    // both.
    if (const qint64 points = Decimal::from(parts.value(1)).whole(); parts.size() > 2 && points > 0)
        look.points = int(points);
}

Tile::Style lookOf(const Options &options, const QColor &usualGround, const StoredLook &stored) {
    const QColor ground = storedColour(stored.ground);
    Tile::Style look{.ground = ground.isValid() ? ground : usualGround, .ink = storedColour(stored.ink)};
    // The host's font goes first, so that the row's own name or size replaces it.
    applyFont(look, options.font);
    applyFont(look, stored.font.text());
    return look;
}

QString priceCaption(const Settings &settings, Decimal price) {
    if (price.isZero()) return {};
    const bool own = settings.is(Setting::ui_currency_symbol_on_touch, '!');
    return (own ? settings.text(Setting::ui_currency_symbol_touch) : "NT") + '$' +
           price.text(settings.number(Setting::sys_price_decimals));
}

QString surchargeCaption(const Settings &settings, Decimal price) {
    if (price.isZero()) return {};
    return (price > 0 ? "+" : "") + price.text(settings.number(Setting::sys_price_decimals));
}
}
