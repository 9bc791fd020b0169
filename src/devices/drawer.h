#pragma once
#include "core/devices.h"

struct Shop;

/// Who asks for the cash drawer. Only its button also tries a drawer on the e-invoice printer: at a payment
/// such a drawer opens after the receipts, which press the button.
enum class DrawerFor { Button, Payment, Prepayment };

/// Opens the drawer the way it is wired. Never throws; without a drawer nothing is wanted.
DeviceResult openDrawer(Shop &shop, DrawerFor caller);
/// The same for somebody who pressed a key for it, and is told why nothing opens.
void openDrawerByKey(Shop &shop);
