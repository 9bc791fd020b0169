#pragma once
#include <QString>

/// A shop of real proportions and with records as full as real ones: 100,000 goods, 50,000 members, 500,000
/// sales with some 2,000,000 lines in three years, serial numbers, a count of all goods. It is the sample
/// shop, repeated. Gives its folder.
///
/// Making it takes minutes. When LARGE_SHOP names a folder, it stays there for the next run.
QString largeShop();
