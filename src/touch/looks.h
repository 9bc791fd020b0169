#pragma once
#include "touch/host.h"

namespace touch {
/// Tables keep a colour as red + 256 green + 65536 blue. 0 and less are none.
QColor storedColour(const Value &number);

/// Takes name and size from a text "name,size,style". Without a comma nothing changes; with one, the size
/// stays.
void applyFont(Tile::Style &look, const QString &fontText);

/// A look as a row has it. What is blank leaves the button as it would be without.
struct StoredLook {
    Value ink = {}, ground = {}, font = {};
};
Tile::Style lookOf(const Options &options, const QColor &usualGround, const StoredLook &stored = {});

/// "NT$85", and "+5" or "-5". Both are empty for 0.
QString priceCaption(const Settings &settings, Decimal price);
QString surchargeCaption(const Settings &settings, Decimal price);
}
