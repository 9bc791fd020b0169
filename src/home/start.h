#pragma once
#include "framework/widgets/desk.h"

/// The steps between the opened shop and the sign-in: maintenance console, version, first account, change
/// log. False when the program has to end.
bool startShop(const Desk &desk);
