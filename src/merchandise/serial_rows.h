#pragma once
#include "framework/forms/criteria.h"

/// Serial records in their order, each with `goodname`, `ctmname` and `supname`. The condition calls the
/// record `s` and may test these names too. Incomplete when `going` stopped it.
Rows serialsWithNames(Store &store, const Condition &where, const Going &going = {});
