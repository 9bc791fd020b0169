#pragma once
#include <QString>

/// Traditional characters become the simplified ones of the mainland: 發票 gives 发票.
QString big2gb(const QString &text);
/// Simplified characters become traditional ones.
QString gb2big(const QString &text);
