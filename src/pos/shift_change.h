#pragma once
#include "framework/widgets/desk.h"

class Sale;

/// Offers the report of the shift that ends, and hands the till with the open sale over to the next one. Who
/// takes over is signed in from then on, with their own rights.
void changeShift(const Desk &desk, Sale &sale);
