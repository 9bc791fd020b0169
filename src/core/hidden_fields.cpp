#include "core/hidden_fields.h"
#include "core/accounts.h"
#include "store/rows.h"

QStringList hiddenFields(const Shop &shop) {
    if (seesCost(shop)) return {"logid"};
    return {"logid", "cost", "scost", "gcost", "oldcost", "newcost", "profit"};
}

bool isHiddenField(const Shop &shop, const QString &field) {
    return hiddenFields(shop).contains(field.trimmed(), Qt::CaseInsensitive);
}

Rows withoutHiddenFields(const Shop &shop, Rows rows) {
    Names names;
    for (const QString &field : hiddenFields(shop)) names.push_back(field.toStdString());
    removeFields(rows, names);
    return rows;
}
