#include "trade/weight.h"

std::optional<Weight> netWeight(int tries, Decimal tare, const std::function<std::optional<Weight>()> &read) {
    constexpr int storedDecimals = 3;
    for (int i = 0; i < std::max(1, tries) && read; ++i) {
        std::optional<Weight> weight = read();
        if (!weight || weight->silent) return weight;
        if (weight->quantity.isZero()) continue;
        weight->quantity = (weight->quantity - tare).rounded(storedDecimals);
        if (weight->quantity > 0) return weight;
    }
    return Weight();
}

QString cattyText(const QString &catties) {
    if (catties.isEmpty()) return {};
    const QString catty = catties.section('.', 0, 0).trimmed();
    const QString taels = catties.section('.', 1, 1) + "兩" + catties.section('.', 2);
    return catty == "0" ? taels : catty + "斤" + taels;
}
