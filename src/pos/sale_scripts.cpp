#include "pos/sale_scripts.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/price.h"
#include <QJSEngine>
#include <cmath>

namespace {
QJSValue run(QJSEngine &engine, const Shop &shop, const QString &name, const QString &afterwards = {}) {
    const QString file = findScript(shop, name);
    if (file.isEmpty()) throw Refusal("S程式(prg/" + name + ".js),不存在");
    addLibrary(engine, shop);
    return runScript(engine, readScript(file) + "\n;" + afterwards, file);
}

Decimal numberOf(const QJSValue &value, int decimals, const QString &script) {
    const double number = value.toNumber();
    const auto exact = std::isfinite(number) ? Decimal::parse(QString::number(number, 'f', 8)) : std::nullopt;
    if (!exact) throw ScriptError(QString("程式 %1 算出的不是數字:%2").arg(script, value.toString()));
    return exact->rounded(decimals);
}

/// `line`: the arguments of one call of addLine.
void addLine(Shop &shop, Sale &sale, const QJSValue &line) {
    const QString code = line.property(0).toString();
    const Row goods = shop.store.find("goods", "goodno", code);
    if (!goods) throw ScriptError("程式 udf_calprice 加入的貨品不存在:" + code);
    const PriceTerms terms(shop.store.find("ctm", "ctmno", sale.customer()));
    const Decimal quantity = numberOf(line.property(1), 3, "udf_calprice"),
                  price = line.property(2).isUndefined() ? priceOf(shop, goods, terms)
                                                         : numberOf(line.property(2), 4, "udf_calprice");
    if (quantity.isZero()) return;
    const EntryResult added = addGoods(shop, sale, code, EntryRules::quick(price));
    if (added.line < 0) throw Refusal(added.problems.value(0));
    sale.edit(added.line, [&](SaleLine &sold) {
        sold.setQuantity(quantity);
        sold.set("rem", line.property(3).toString());
    });
}
}

void addCombination(Shop &shop, Sale &sale, const Row &entry) {
    const int key = int(sale["imaxno"].integer());
    const std::pair<const char *, Value> values[]{
        {"cGoodno", entry["goodno"]},
        {"nSaleprice", entry["saleprice"]},
        {"nTradeqty", entry["tradeqty"]},
        {"cQty1", entry["qty1"]},
        {"cQty2", entry["qty2"]},
        {"cQty3", entry["qty3"]},
        {"cQty4", entry["qty4"]},
        {"nPkno", key},
        {"nLine_no", sale.lineCount() ? sale.lines().back().number() : 0}};
    QJSEngine engine;
    for (const auto &[name, value] : values) engine.globalObject().setProperty(name, toScript(value));
    const QJSValue lines = engine.newArray();
    const QJSValue collect = engine.evaluate("lines => (goods, quantity = 1, price, remark = '') => { "
                                             "lines.push([goods, quantity, price, remark]); }");
    engine.globalObject().setProperty("addLine", collect.call({lines}));
    run(engine, shop, "udf_calprice");

    sale.change([&] {
        sale.set("imaxno", key - 1);
        for (quint32 i = 0; i < lines.property("length").toUInt(); ++i)
            addLine(shop, sale, lines.property(i));
        if (sale["imaxno"].integer() < key) sale.set("imaxno", key);
    });
}

RemarkCalculation getremcalc(const Shop &shop, const QString &remark, const QString &goods) {
    QJSEngine engine;
    engine.globalObject().setProperty("lcNrem", "");
    engine.globalObject().setProperty("asked", toScript(engine, Row{{"remark", remark}, {"goods", goods}}));
    const QJSValue answer =
        run(engine, shop, "getremcalc", "[getremcalc(asked.remark, asked.goods), lcNrem]");
    return {numberOf(answer.property(0), shop.settings.number(Setting::sys_qty_decimals), "getremcalc"),
            answer.property(1).toString()};
}
