#pragma once
#include "core/devices.h"

struct Shop;

/// Who asks for the cash drawer. Only Button also tries a drawer on the e-invoice printer. At a payment that
/// drawer opens after the receipts, when the checkout asks again as Button.
enum class DrawerFor { Button, Payment, Prepayment };

/// Opens the drawer the way it is wired. Never throws; without a drawer the result is NotWanted.
DeviceResult openDrawer(Shop &shop, DrawerFor caller);
/// The same for somebody who pressed a key for it, and is told why nothing opens.
void openDrawerByKey(Shop &shop);
