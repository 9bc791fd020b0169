#include "base/big5.h"
#include "core/attempt.h"
#include "devices/server_link.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/background.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include "receipts/reprint.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/sale/sale.h"
#include <QPushButton>
#include <QTableView>

namespace {
/// What the customer has bought in all shops of the chain during the last days.
Rows historyAtHeadOffice(Shop &shop, const QString &customer) {
    std::unique_ptr<Server> server = signOn(shop, uploadLogin(shop.settings));
    if (!server) throw Refusal("S 連線雲端主機異常，請確認設定");
    const QDate since = shop.clock.today().addDays(-shop.settings.number(Setting::ctm_cloud_days));
    Rows lines;
    try {
        inBackground([&] {
            lines = server->read(
                "SELECT i.ctmno, i.rem, i.goodno, i.tradeno, i.tradedate, i.line_no, i.tradeqty, "
                "i.saleprice, o.idno, o.recpno, g.goodname FROM st_opitem i "
                "LEFT JOIN st_outp o ON o.tradeno = i.tradeno "
                "LEFT JOIN st_goods g ON g.goodno = i.goodno "
                "WHERE i.ctmno=? AND i.tradedate >= ? ORDER BY i.tradeno, i.line_no",
                {big5::padded(customer, 10), since});
        });
    } catch (const DeviceError &) {
        throw Refusal("S 無法建立通道,請重新進入系統");
    }
    for (Row &line : lines) line.set("tradedate", serverDate(line["tradedate"]));
    return lines;
}

/// All that this customer has bought, by number of the sale and of the line.
void listHistory(Shop &shop, const QString &customer, RowList &list) {
    if (shop.settings.on(Setting::ctm_cloud_history) && !shop.settings.is(Setting::ctm_history_source, '0'))
        list.setRows(historyAtHeadOffice(shop, customer));
    else
        list.select("opitem", "ctmno = ?", {customer}, "tradeno, line_no");
}

/// A column for a field of another table. Lines from the head office bring the field along; for the shop's
/// own it is looked up.
ListColumn from(const char *caption, int letters, const char *table, const char *field, const char *key) {
    const auto shown = [field, look = lookedUp(table, field, key)](const Shop &shop, const Row &line) {
        return line.has("id") ? look(shop, line) : line[field].text();
    };
    return {caption, {}, letters, ListColumn::Plain, shown};
}

std::vector<ListColumn> columns() {
    return {{"銷貨單號", "tradeno", 11},
            {"銷貨日期", "tradedate", 10},
            from("發票號碼", 11, "outp", "recpno", "tradeno"),
            from("統一編號", 10, "outp", "idno", "tradeno"),
            from("貨品名稱", 18, "goods", "goodname", "goodno"),
            {"備註", "rem", 7},
            {"數量", "tradeqty", 5, ListColumn::Quantity},
            {"單價", "saleprice", 7, ListColumn::Price},
            {"小計", {}, 8, ListColumn::Amount, lineAmountText}};
}

std::optional<Value> showHistory(const Desk &desk, const Values &) {
    Shop &shop = desk.shop;
    Dialog dialog(desk, "lookoutph", "客戶歷史銷售瀏覽視窗", "stdforms");
    auto *list = new RowList(shop, columns(), &dialog);
    listHistory(shop, desk.sale().customer(), *list);
    if (list->size() == 0) throw Refusal("S 目前尚無歷史資料");

    QTableView *view = dialog.add(makeListView(list), 1);
    view->setObjectName("Grid1");
    const auto printing = [&](void (*print)(Shop &, const QString &)) {
        return [&, print] {
            const Row line = list->row(view->currentIndex().row());
            attempt(shop, [&] { print(shop, line ? line["tradeno"].text() : QString()); });
            view->setFocus();
        };
    };
    addPagingButtons(*dialog.buttons, view);
    dialog.buttons->stretch();
    if (printsProofs(shop.settings))
        dialog.buttons->add("發票補列(&I)", "&Invoice again", printing(reprintInvoice))
            ->setObjectName("invoice");
    dialog.buttons->add("補列收據(&R)", "&Receipt again", printing(reprintReceipt))->setObjectName("receipt");
    dialog.buttons->addMain("確定", "OK", [&] { dialog.accept(); });
    QObject::connect(view, &QTableView::doubleClicked, &dialog, &QDialog::accept);
    view->selectRow(0);
    view->setFocus();
    dialog.resize(theme::px(1010), theme::px(700));
    dialog.ask();
    return std::nullopt;
}
}

void addHistory(WindowTable &windows) { windows.add("lookoutph", showHistory); }
