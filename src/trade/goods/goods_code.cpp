#include "trade/goods/goods_code.h"
#include "trade/goods/serials.h"
#include "trade/goods/stock.h"

namespace {
/// Cuts a part out of a barcode. Positions count from 1.
QString cut(const QString &code, const Settings &settings, Setting start, Setting length) {
    return code.mid(std::max(0, settings.number(start) - 1), settings.number(length)).trimmed();
}

bool hasParts(const Settings &settings) {
    return settings.on(Setting::goods_varcode_enabled) && settings.on(Setting::goods_varcode_mode);
}

/// A barcode that carries quantity, price or remark beside the goods code, as scales print them.
GoodsCode findParts(Shop &shop, const QString &code) {
    const Settings &settings = shop.settings;
    GoodsCode found;
    if (!hasParts(settings)) return found;
    found.goods = goodsByCode(
        shop.store, cut(code, settings, Setting::goods_varcode_code_start, Setting::goods_varcode_code_len));
    if (!found.goods) return found;
    const auto part = [&](Setting chosen, Setting start, Setting length) {
        return settings.on(chosen) ? cut(code, settings, start, length) : QString();
    };
    found.quantity = Decimal::from(part(Setting::goods_varcode_qty_sel, Setting::goods_varcode_qty_start,
                                        Setting::goods_varcode_qty_len));
    found.price = Decimal::from(part(Setting::goods_varcode_price_sel, Setting::goods_varcode_price_start,
                                     Setting::goods_varcode_price_len));
    found.remark = part(Setting::goods_varcode_rem_sel, Setting::goods_varcode_rem_start,
                        Setting::goods_varcode_rem_len);
    return found;
}

GoodsCode findUnit(Shop &shop, const QString &code) {
    GoodsCode found;
    const Row unit = findSerial(shop, code);
    if (!unit) return found;
    if (const auto sold = soldAlready(shop.store, unit)) {
        found.problem = *sold;
        return found;
    }
    found.goods = shop.store.find("goods", "goodno", unit["goodno"]);
    found.serial = unit["sno"].text();
    return found;
}
}

Rows unitsOf(Store &store, const QString &goods) {
    Rows units = store.read("SELECT goodno, goodname, unit, pqty, "
                            "(SELECT unit FROM goods WHERE goodno=?) AS ounit "
                            "FROM goods WHERE goodno=? OR pgoodno=? ORDER BY goodno, id",
                            {goods, goods, goods});
    for (Row &unit : units) unit.set("pqty", stockUnitsIn(unit["pqty"]));
    return units;
}

bool sellsBySerial(const Settings &settings) {
    return settings.on(Setting::goods_serial_enabled) && settings.on(Setting::goods_serial_at_pos);
}

Row goodsByCode(Store &store, const QString &code) {
    if (code.isEmpty()) return {};
    if (const Row goods = store.find("goods", "goodno", code)) return goods;
    return store.find("goods", "gbarcode", code);
}

Row findSerial(Shop &shop, const QString &code) {
    const int start = std::max(1, shop.settings.number(Setting::goods_serial_cut_start));
    const int length = shop.settings.number(Setting::goods_serial_cut_len);
    if (length <= 0) return shop.store.find("pdsn", "sno", code);
    const QString part = code.mid(start - 1, length);
    if (part.isEmpty()) return {};
    return shop.store.readOne("SELECT * FROM pdsn WHERE substr(sno, ?, ?) = ? ORDER BY sno LIMIT 1",
                              {start, length, part});
}

GoodsCode findCode(Shop &shop, const QString &code) {
    GoodsCode found;
    found.goods = goodsByCode(shop.store, code);
    if (!found.goods) found = findParts(shop, code);
    if (found.goods) return found;
    if (sellsBySerial(shop.settings)) return findUnit(shop, code);
    found.goods =
        shop.store.readOne("SELECT * FROM goods WHERE sgoodno=? ORDER BY gbarcode, id LIMIT 1", {code});
    return found;
}
