#include "customers/prepayment_papers.h"
#include "base/big5.h"
#include "core/format.h"
#include "framework/printing/report_output.h"
#include "trade/new_sale.h"
#include "trade/prepayment.h"
#include <QPrinter>

Row receiptValues(Store &store, const Row &prepayment) {
    Row customer = prepayment["ctmno"].isBlank() ? Row() : store.find("ctm", "ctmno", prepayment["ctmno"]);
    if (!customer) customer = store.blank("ctm");
    return {{"lccashino", prepayment["cashino"]},       {"lddatadate", prepayment["datadate"]},
            {"lctradetime", prepayment["tradetime"]},   {"lcctmno", prepayment["ctmno"]},
            {"lcctmname", customer["ctmname"]},         {"lctel1", customer["tel1"]},
            {"lcmobtel", customer["mobtel"]},           {"lncashpay", prepayment["cashpay"]},
            {"lnsubpay", prepayment["subpay"]},         {"lnpreamt", prepayment["preamt"]},
            {"lncprepay", customer["prepay"].number()}, {"lcrecpno", prepayment["recpno"]},
            {"lcschno", prepayment["schno"]},           {"lcsalesno", prepayment["salesno"]},
            {"lcremark", prepayment["remark"]}};
}

DeviceResult printPrepaymentReceipt(Shop &shop, const Row &prepayment, const TryAgain &again) {
    const QString number = prepayment["cashino"].text();
    const auto print = [&] {
        const auto report = makeReport(
            shop,
            {.layout = "rppreout", .rows = {prepayment}, .values = receiptValues(shop.store, prepayment)});
        printReport(*report, *shop.devices.openPrinter({}, number));
    };
    return printPaper("收據 " + number, print, again);
}

DeviceResult printPrepaymentInvoice(Shop &, const Row &, const TryAgain &) {
    return DeviceResult::failed("紙本統一發票的列印功能尚未提供");
}
