#include "receipts/papers.h"
#include "core/attempt.h"
#include "core/lookup.h"
#include "core/shop.h"
#include "store/rows.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/sale.h"

namespace {
/// The book in use, unless the number is from an earlier one, as on a paper printed again.
Row bookFor(Shop &shop, const Row &sale) {
    const Row current =
        recordOrBlank(shop.store, "recpseq", "tradeno", shop.settings.text(Setting::inv_current_roll));
    if (sale["recpno"].isBlank() || isFromBook(sale, current)) return current;
    const Row own = bookOf(shop.store, sale);
    return own ? own : current;
}
}

std::optional<SalePaper> SalePaper::read(Shop &shop, const QString &tradeno) {
    std::optional<SalePaper> paper;
    shop.store.readTogether([&] {
        const Row sale = shop.store.find("outp", "tradeno", tradeno);
        if (!sale) return;
        paper =
            of(shop, sale, shop.store.read("SELECT * FROM opitem WHERE tradeno = ? ORDER BY id", {tradeno}));
        paper->paid = true;
    });
    return paper;
}

SalePaper SalePaper::of(Shop &shop, const Row &sale, const Rows &lines) {
    Store &store = shop.store;
    SalePaper paper;
    paper.sale = sale;
    paper.lines = lines;
    addGoodsFields(store, paper.lines, {"goodname"});
    paper.customer = recordOrBlank(store, "ctm", "ctmno", sale["ctmno"]);
    paper.cashier = recordOrBlank(store, "sales", "salesno", sale["salesno"]);
    paper.book = bookFor(shop, sale);
    paper.seller = recordOrBlank(store, "company", "titleno", paper.book["titleno"]);
    paper.phone = store.readValue("SELECT tel1 FROM company ORDER BY id LIMIT 1").text();
    return paper;
}

bool SalePaper::hasOwnBook() const { return isFromBook(sale, book); }

QString SalePaper::cardDigits() const {
    return sale["crdpay"].isBlank() ? QString() : keptOfCardNumber(sale["crdno"].text());
}

Decimal SalePaper::otherTenders() const {
    return tenderedIn(sale) + sale["ckpay"].number() - sale["cashpay"].number();
}

QString nameOnInvoice(const Row &line) {
    for (const char *field : {"goodname", "goodname2", "rem"})
        if (!line[field].isBlank()) return line[field].text();
    return {};
}

int invoicePriceDecimals(const Settings &settings) {
    return std::max(settings.number(Setting::tax_backcalc_decimals),
                    settings.number(Setting::sys_price_decimals));
}

QString summaryName(const Shop &shop) {
    const QString code = shop.settings.text(Setting::inv_total_goods);
    return shop.store.readValue("SELECT goodname FROM goods WHERE goodno = ?", {code}).text();
}

DeviceResult printPaper(const QString &name, const std::function<void()> &paper, const TryAgain &again) {
    for (;;) {
        try {
            paper();
            return {};
        } catch (const std::runtime_error &error) {
            const QString problem = name + "：" + inWords(error);
            if (!again) return DeviceResult::failed(problem);
            if (!again(problem)) return DeviceResult::failed({});
        }
    }
}
