#include "framework/forms/dialog.h"
#include "framework/widgets/list_with_details.h"
#include "framework/widgets/theme.h"
#include "pos/sales_window.h"
#include "trade/stored_sale/held.h"
#include <QLabel>
#include <QTableView>

using namespace theme;

namespace {
QString goods(const Shop &shop, const Row &line) {
    return lookedUp("goods", "goodname", "goodno")(shop, line) + line["rem"].text();
}

/// The sales that wait, and the lines of the one that is marked.
std::optional<Value> chooseHeldSale(const Desk &desk, const Values &) {
    Store &store = desk.shop.store;
    Dialog dialog(desk, "lookoutpstatus", "保留資料瀏覽視窗", "stdforms");
    const std::vector<ListColumn> heads{
        {"單號", "tradeno", 12},
        {"銷售日期", "tradedate", 10},
        {"銷售時間", "tradetime", 8},
        {"客戶名稱", "ctmno", 18, ListColumn::Plain, lookedUp("ctm", "ctmname", "ctmno")},
        {"庫別", "stno", 8},
        {"班別", "schno", 8},
        {"金額", "tamount", 10, ListColumn::Amount}};
    const std::vector<ListColumn> lines{{"項次", "line_no", 5},
                                        {"貨品名稱", "goodno", 30, ListColumn::Plain, goods},
                                        {"數量", "tradeqty", 8, ListColumn::Quantity},
                                        {"附", "okind", 8},
                                        {"單價", "saleprice", 10, ListColumn::Price},
                                        {"小計", "", 10, ListColumn::Amount, lineAmountText}};
    const auto linesOf = [&](const Row &sale) { return store.view("topitem_v", sale["tradeno"]); };
    auto *sales = dialog.add(new ListWithDetails(desk.shop, heads, lines, linesOf), 1);
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("取回", "Recall", [&] { dialog.accept(); });
    QObject::connect(sales->view(), &QTableView::doubleClicked, &dialog, &QDialog::accept);

    sales->setRows(heldSales(store));
    sales->setFocus();
    dialog.resize(px(820), px(660));
    return dialog.ask() && sales->marked() ? std::optional(sales->marked()["tradeno"]) : std::nullopt;
}
}

void addHeldList(WindowTable &windows) { windows.add("lookoutpstatus", chooseHeldSale); }
