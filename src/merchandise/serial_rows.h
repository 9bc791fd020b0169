#pragma once
#include "framework/forms/criteria.h"

/// Serial records in their order, each with `goodname`, `ctmname` and `supname`. The condition calls the
/// record `s` and may test these names too.
Rows serialsWithNames(Store &store, const Condition &where = {});
