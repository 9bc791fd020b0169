#pragma once
#include "touch/host.h"

namespace touch {
/// The touch of the full set's goods button, gmenubtn: asks for size and flavours or for the items of a set
/// meal, adds one unit, and tries the promotions. What goes wrong is shown, and leaves the sale as it was.
void orderMenuGoods(Host &host, const MenuGoods &goods);
}
