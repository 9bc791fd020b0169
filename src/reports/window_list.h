#pragma once
#include "framework/widgets/desk.h"

/// The reports and queries of stored sales.
void addSalesReports(WindowTable &windows);
