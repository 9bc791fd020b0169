#pragma once
#include "touch/tile_rules.h"

namespace touch {
/// The touch of a tile that sells: finds the goods, adds them to the host's sale by the rules of its class,
/// and tells host and customer. What goes wrong is shown, and leaves the sale as it was.
void sellTile(Host &host, TileClass tile, const QString &code);
}
