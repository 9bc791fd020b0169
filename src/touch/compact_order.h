#pragma once
#include "touch/choices.h"

/// The touches of the compact set. What goes wrong is shown, and leaves the sale as it was.
namespace touch {
/// An item on a button of the compact set.
struct MenuItem {
    QString menu;
    int number = 0;
    QString name = {};
    bool marked = false; ///< with a picture mark: the quantity pad may open
};

/// tgmenubtn: adds the item with its flavours, set items and pairing.
void orderMenuItem(Host &host, const MenuItem &item);

/// tamenubtn: gives the current line this row of taste, or takes it away, and prices the line anew.
void toggleTaste(Host &host, const Row &taste);

/// qtyadd, the quantity pad. 0 for an entry that is no quantity.
Decimal askQuantity(const Desk &desk, Decimal start = 1, Decimal ifCancelled = 1);
}
