#include "pos/points_script.h"
#include "core/lookup.h"
#include "framework/scripts/script.h"
#include "framework/scripts/script_library.h"
#include <QJSEngine>

namespace {
/// Other tills wait while the script runs.
constexpr std::chrono::seconds limit(3);

std::vector<std::pair<QString, Value>> valuesOf(Store &store, const Row &sale) {
    const Row customer = recordOrBlank(store, "ctm", "ctmno", sale["ctmno"]),
              referrer = recordOrBlank(store, "ctm", "ctmno", customer["rctmno"]);
    return {{"nAmount", sale["amount"]},          {"cCtmno", sale["ctmno"]},
            {"cTradeno", sale["tradeno"]},        {"dTradedate", sale["tradedate"]},
            {"cCtmkname", customer["ctmkname"]},  {"cRctmno", customer["rctmno"]},
            {"cRctmkname", referrer["ctmkname"]}, {"lnFinalpoint", -sale["usepoint"].number()}};
}

Decimal pointsIn(const QJSValue &object, const char *name) {
    const QJSValue value = object.property(name);
    if (value.isUndefined()) return {};
    if (!(std::abs(value.toNumber()) < 1e9)) // also what is no number
        throw ScriptError(QString("%1 不是可用的點數: %2").arg(name, value.toString()));
    return Decimal::from(QString::number(value.toNumber(), 'f', 3));
}

Rows adjustmentsIn(Store &store, const QJSValue &list, const Row &sale) {
    Rows adjustments;
    for (quint32 i = 0; i < list.property("length").toUInt(); ++i) {
        const QJSValue given = list.property(i);
        const auto textOr = [&](const char *name, const QString &usual) {
            return given.hasProperty(name) ? given.property(name).toString().trimmed() : usual;
        };
        adjustments.emplace_back(store.blank("adpoint"))
            .take({{"ctmno", textOr("ctmno", sale["ctmno"].text())},
                   {"addpoint", pointsIn(given, "addpoint")},
                   {"usepoint", pointsIn(given, "usepoint")},
                   {"remark", textOr("remark", "銷貨單 " + sale["tradeno"].text())}});
    }
    return adjustments;
}
}

PointsScript pointsScript(Shop &shop) {
    return [&shop](Row &header, const Rows &lines) {
        const QString file = findScript(shop, "set_point");
        if (file.isEmpty()) throw ScriptError("找不到 prg/set_point.js");
        QJSEngine engine;
        addLibrary(engine, shop);
        QJSValue known = engine.globalObject();
        for (const auto &[name, value] : valuesOf(shop.store, header))
            known.setProperty(name, toScript(value));
        known.setProperty("sale", toScript(engine, header));
        known.setProperty("lines", toScript(engine, lines));
        known.setProperty("adjustments", engine.newArray());
        runScript(engine, readScript(file), shownPath(shop, file), limit);
        header.set("addpoint", pointsIn(known.property("sale"), "addpoint"));
        return adjustmentsIn(shop.store, known.property("adjustments"), header);
    };
}
