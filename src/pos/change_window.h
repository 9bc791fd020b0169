#pragma once
#include "framework/widgets/desk.h"

/// Shows the change for ten seconds, or until it is closed.
void showChange(const Desk &desk, Decimal change);
