#include "core/large_write.h"
#include "base/text.h"
#include "core/shop.h"
#include "store/presence.h"

QString othersWillWait(const Shop &shop, size_t records) {
    constexpr size_t quick = 10000;
    if (records < quick || !shop.presence.othersAreHere()) return {};
    return text("共有 %1 筆資料要處理,期間其他工作站須等候。",
                "%1 records are to be written. Other stations will have to wait. ")
        .arg(records);
}

QString withNote(const QString &question, const QString &note) {
    return question.left(1) + note + question.mid(1);
}
