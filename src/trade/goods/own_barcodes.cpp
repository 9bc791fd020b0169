#include "trade/goods/own_barcodes.h"
#include "base/digits.h"
#include "core/messages.h"
#include "store/store.h"

static bool isBase(const QString &text) { return text.size() == 12 && areDigits(text); }

QChar eanCheckDigit(QStringView digits) {
    int sum = 0, weight = 3;
    for (auto digit = digits.rbegin(); digit != digits.rend(); ++digit, weight = 4 - weight)
        sum += digit->digitValue() * weight;
    return QChar(u'0' + (10 - sum % 10) % 10);
}

QString takeOwnBarcode(Store &store, const QString &typed) {
    QString base = typed.trimmed();
    if (!base.isEmpty() && !isBase(base)) throw Refusal("W請輸入12碼流水號!");
    store.write([&] {
        if (base.isEmpty()) {
            const QString last = store.readValue("SELECT eanno FROM gean13 ORDER BY id LIMIT 1").text();
            base = QString::number(last.toLongLong() + 1).rightJustified(12, u'0');
            if (!isBase(last) || !isBase(base)) throw Refusal("W請輸入啟始12碼流水號!");
        }
        if (store.execute("UPDATE gean13 SET eanno=?", {base}) == 0)
            store.insert("gean13", {{"eanno", base}});
    });
    return base + eanCheckDigit(base);
}
