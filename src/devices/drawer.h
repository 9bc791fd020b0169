#pragma once
#include "core/devices.h"

struct Shop;

/// Who asks for the cash drawer: a sale or the key, or a prepayment, which never goes through a TP-7688.
enum class DrawerFor { Sale, Prepayment };

/// Opens the drawer the way it is wired. Never throws; without a drawer the result is NotWanted.
DeviceResult openDrawer(Shop &shop, DrawerFor caller);
/// The same for somebody who pressed a key for it, and is told why nothing opens.
void openDrawerByKey(Shop &shop);
