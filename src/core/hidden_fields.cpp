#include "core/hidden_fields.h"
#include "core/accounts.h"

QStringList hiddenFields(const Shop &shop) {
    if (seesCost(shop)) return {"logid"};
    return {"logid", "cost", "scost", "gcost", "profit"};
}

bool isHiddenField(const Shop &shop, const QString &field) {
    return hiddenFields(shop).contains(field.trimmed(), Qt::CaseInsensitive);
}
