#include "receipts/reprint.h"
#include "receipts/invoice_paper.h"
#include "receipts/receipt.h"
#include "store/rows.h"
#include "trade/invoice/invoice_plan.h"

namespace {
SalePaper paperOf(Shop &shop, const QString &tradeno) {
    std::optional<SalePaper> paper = SalePaper::read(shop, tradeno);
    if (!paper) throw Refusal("S 本店沒有此筆銷貨,無法補列");
    paper->reprint = true;
    return *paper;
}

void requirePrinted(const DeviceResult &result, const QString &notWanted) {
    if (result.state == DeviceResult::NotWanted) throw Refusal(notWanted);
    if (result.state == DeviceResult::Failed) throw Refusal("W" + result.problem);
}
}

void reprintInvoice(Shop &shop, const QString &tradeno) {
    SalePaper paper = paperOf(shop, tradeno);
    if (paper.sale["recpno"].isBlank()) throw Refusal("S 這筆銷貨沒有開立發票,無法補列");
    if (!paper.hasOwnBook()) throw Refusal("S 找不到此發票號碼所屬的發票本,無法補列");
    if (paper.sale["outmark"].on()) throw Refusal("S 這張發票已經作廢,不可補列");
    if (paper.sale["donamark"].on()) throw Refusal("S 這張發票已經捐贈,不可補列");
    const QString carrier = paper.sale["carryid"].text();
    const bool printed = paper.sale["prtmark"].on(), reported = paper.sale["transmk"].on();
    if (!carrier.isEmpty() && !printed &&
        !shop.messages.ask("N這張發票在載具 " + carrier + " 內,列印之後就不再歸入載具。\n" +
                           "是否改為列印紙本?"))
        return;
    if (printed && !shop.messages.ask("Y已列印過發票,是否繼續?")) return;
    sortRows(paper.lines, {"goodno"});
    requirePrinted(printInvoice(shop, paper), "S 尚未設定發票的列印方式");
    if (reported && !printed && printsProofs(shop.settings))
        shop.messages.msgbox("S 這張發票的檔案已經轉出,裡面寫的是未列印,請重新轉檔");
}

void reprintReceipt(Shop &shop, const QString &tradeno) {
    const SalePaper paper = paperOf(shop, tradeno);
    if (paper.lines.empty()) throw Refusal("S 這筆銷貨沒有明細,無法補列");
    requirePrinted(printReceipts(shop, paper), "S 尚未啟用結帳單印表機");
}
