#pragma once
#include "framework/widgets/desk.h"

/// What follows a sale: returns, history and reprints, receivables, repairs and commissions.
void addAftercareWindows(WindowTable &windows);
