#include "receipts/papers.h"
#include "core/attempt.h"
#include "core/lookup.h"
#include "core/shop.h"
#include "store/rows.h"
#include "trade/invoice_book.h"
#include "trade/sale.h"

namespace {
bool holds(const Row &book, const QString &number, const QString &month) {
    const auto inRange = [&](const char *track, const char *first, const char *last) {
        const QString digits = number.mid(2);
        return number.left(2) == book[track].text() && digits >= book[first].text() &&
               digits <= book[last].text();
    };
    return (month == book["brecpmoth"].text() || month == book["erecpmoth"].text()) &&
           (inRange("rphead2", "init2", "final2") || inRange("rphead3", "init3", "final3"));
}

/// The book in use, unless the number is from an earlier one, as on a paper printed again.
Row bookOf(Shop &shop, const Row &sale) {
    const Row current =
        recordOrBlank(shop.store, "recpseq", "tradeno", shop.settings.text(Setting::inv_current_roll));
    const QString number = sale["recpno"].text(), month = InvoicePeriod::month(sale["tradedate"].date());
    if (number.isEmpty() || holds(current, number, month)) return current;
    const QString track = number.left(2);
    for (const Row &book :
         shop.store.read("SELECT * FROM recpseq WHERE rphead2 = ? OR rphead3 = ?", {track, track}))
        if (holds(book, number, month)) return book;
    return current;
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
    paper.book = bookOf(shop, sale);
    paper.seller = recordOrBlank(store, "company", "titleno", paper.book["titleno"]);
    paper.phone = store.readValue("SELECT tel1 FROM company ORDER BY id LIMIT 1").text();
    return paper;
}

bool SalePaper::hasOwnBook() const {
    return holds(book, sale["recpno"].text(), InvoicePeriod::month(sale["tradedate"].date()));
}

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
