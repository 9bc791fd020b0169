#pragma once
#include "store/row.h"
#include <QStringList>

struct Shop;

/// The fields that reports and scripts keep from whoever is signed in, in any table: passwords always, costs
/// and profit unless the account sees them.
QStringList hiddenFields(const Shop &shop);
bool isHiddenField(const Shop &shop, const QString &field);
Rows withoutHiddenFields(const Shop &shop, Rows rows);
