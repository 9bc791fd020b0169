#pragma once
#include "base/decimal.h"

class Settings;

/// What a sale of this amount is charged for service; 0 where the shop charges none.
Decimal serviceCharge(const Settings &settings, Decimal amount);
