#include "trade/goods/weight.h"
#include <QRegularExpression>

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

QString remarkOfSum(const QString &remark, Decimal quantity, Decimal total) {
    static const QRegularExpression weight("(?:(\\d+)斤)?(\\d+)兩(\\d*)$");
    const auto found = weight.match(remark);
    if (!found.hasMatch()) return remark;
    const Decimal taels = Decimal::from(found.captured(2) + '.' + found.captured(3));
    const Decimal rounding = Decimal::fromUnits(Decimal::one / 100); // a tenth of a tael is less
    if ((inCatties(Decimal::from(found.captured(1)), taels) - quantity).abs() >= rounding) return remark;
    const qint64 tenths = (total * (taelsInCatty * 10)).rounded(0).whole();
    const QString rest = tenths % 10 ? QString::number(tenths % 10) : QString();
    return remark.left(found.capturedStart()) +
           cattyText(QString("%1.%2.%3").arg(tenths / 160).arg(tenths / 10 % taelsInCatty).arg(rest));
}
