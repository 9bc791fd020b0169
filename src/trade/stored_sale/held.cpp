#include "trade/stored_sale/held.h"
#include "base/temporary_name.h"
#include "core/numbers.h"
#include "trade/sale/discounts.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/sale_record.h"

namespace {
/// Lines of a document as those of an open sale.
std::vector<SaleLine> linesOf(Store &store, const char *view, const QString &number) {
    std::vector<SaleLine> lines;
    for (const Row &stored : store.view(view, number)) {
        Row line = store.blank("opitem");
        line.take(stored);
        line.set("tradeno", "");
        lines.emplace_back(std::move(line), LineGoods(store.find("goods", "goodno", stored["goodno"])));
    }
    return lines;
}
}

QString holdSale(Shop &shop, const Sale &sale) {
    if (const QString refusal = refusalOfLostMoney(sale); !refusal.isEmpty()) throw Refusal(refusal);
    Rows lines;
    for (const SaleLine &line : sale.lines()) {
        if (line.code().isEmpty()) continue;
        Row &held = lines.emplace_back(shop.store.blank("topitem"));
        held.take(line.row());
        held.set("line_no", Decimal(qint64(lines.size())));
    }
    if (lines.empty()) throw Refusal("W無實際貨品明細,不可保留本筆交易");
    Row header = shop.store.blank("toutp");
    header.take(sale.header());
    QString number;
    shop.store.write([&] {
        // The names follow the time, so a clock that is years behind makes the same ones again.
        do number = tempfile(shop.clock.now());
        while (shop.store.find("toutp", "tradeno", number));
        header.set("tradeno", number);
        shop.store.insert("toutp", header);
        for (Row &line : lines) {
            line.set("tradeno", number);
            shop.store.insert("topitem", line);
        }
    });
    return number;
}

Rows heldSales(Store &store) { return store.read("SELECT * FROM toutp ORDER BY tradedate DESC, tradeno"); }

void recallSale(Shop &shop, Sale &sale, const QString &number) {
    Store &store = shop.store;
    Row header = store.blank("outp");
    std::vector<SaleLine> lines;
    store.write([&] {
        const Row held = store.find("toutp", "tradeno", number);
        if (!held) throw Refusal("S 此筆保留資料已被取回,請重新選擇");
        header.take(held);
        // A held sale that was imported may lack these fields.
        for (const char *field : {"taxmark", "chkcode"})
            if (header[field].isBlank()) header.set(field, sale[field]);
        // It may have been held because the shop had set no rate.
        if (header["taxrate"].isBlank()) header.set("taxrate", shop.settings.decimal(Setting::tax_rate));
        stampStart(shop, header);
        header.set("schno", sale["schno"]); // the money goes into the drawer of the shift that recalls it
        const bool typed = numberIsTyped(shop.settings, Document::Sale);
        header.set("tradeno", typed ? sale["tradeno"] : shownNumber(shop, header));
        lines = linesOf(store, "topitem_v", number);
        if (lines.empty()) throw Refusal("W本筆保留資料無貨品明細,不可取回"); // its lines are with a host
        for (SaleLine &line : lines) // a host's buttons give it a name of its own
            if (!line["goodname2"].isBlank()) line.goods.name = line["goodname2"].text();
        store.execute("DELETE FROM toutp WHERE tradeno=?", {number});
        store.execute("DELETE FROM topitem WHERE tradeno=?", {number});
    });
    sale.change([&] {
        sale.start(std::move(header), SaleRules::from(shop.settings));
        for (SaleLine &line : lines) sale.append(std::move(line));
    });
}

void sellAgain(Shop &shop, Sale &sale, const QString &number) {
    std::vector<SaleLine> lines = linesOf(shop.store, "opitem_v", number);
    // Discounts keep their tax class, except those of a zero-rated sale, whose stored lines no longer show
    // it.
    const Row header = shop.store.find("outp", "tradeno", number);
    const bool zeroRated = header && taxKindOf(header) == TaxKind::Zero;
    for (SaleLine &line : lines) {
        if (zeroRated || line.price() >= 0)
            line.set("dtype", "");
        else if (line["dtype"].isBlank())
            line.set("dtype", taxClass::taxable);
    }
    sale.change([&] {
        while (sale.lineCount() > 0) sale.remove(sale.lineCount() - 1);
        for (const SaleLine &line : lines) sale.append(line);
        removePointsDiscount(sale);               // the return gave its points back
        removeServiceCharge(shop.settings, sale); // the checkout adds it anew
    });
}
