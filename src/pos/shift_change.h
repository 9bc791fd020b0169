#pragma once
#include "framework/widgets/desk.h"

class Sale;

/// Offers the report of the shift that ends, and hands the register with the open sale over to the next one.
void changeShift(const Desk &desk, Sale &sale);
