#include "core/format.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include "pos/sales_window.h"
#include "trade/held.h"
#include <QLabel>
#include <QTableView>

using namespace theme;

namespace {
QString nameOf(const Shop &shop, const char *table, const char *key, const char *name, const Value &code) {
    const Row record = shop.store.find(table, key, code);
    return record ? record[name].text() : QString();
}
QString customer(const Shop &shop, const Row &sale) {
    return nameOf(shop, "ctm", "ctmno", "ctmname", sale["ctmno"]);
}
QString goods(const Shop &shop, const Row &line) {
    return nameOf(shop, "goods", "goodno", "goodname", line["goodno"]) + line["rem"].text();
}
QString amount(const Shop &shop, const Row &line) {
    return amountText(shop.settings, SaleLine(line).amount(SaleRules::from(shop.settings)));
}

/// The sales that wait, and the lines of the one that is marked.
class HeldList : public Dialog {
public:
    explicit HeldList(const Desk &opener) : Dialog(opener, "lookoutpstatus", "保留資料瀏覽視窗") {
        Store &store = desk.shop.store;
        m_sales = new RowList(desk.shop,
                              {{"單號", "tradeno", 12},
                               {"銷售日期", "tradedate", 10},
                               {"時間", "tradetime", 6},
                               {"客戶名稱", "ctmno", 18, ListColumn::Plain, customer},
                               {"庫別", "stno", 8},
                               {"班別", "schno", 8},
                               {"金額", "tamount", 10, ListColumn::Amount}},
                              this);
        auto *lines = new RowList(desk.shop,
                                  {{"項次", "line_no", 5},
                                   {"貨品名稱", "goodno", 30, ListColumn::Plain, goods},
                                   {"數量", "tradeqty", 8, ListColumn::Quantity},
                                   {"附", "okind", 8},
                                   {"單價", "saleprice", 10, ListColumn::Price},
                                   {"小計", "", 10, ListColumn::Amount, amount}},
                                  this);
        m_view = add(makeListView(m_sales), 1);
        m_view->setObjectName("Grid1");
        add(makeListView(lines), 1)->setFocusPolicy(Qt::NoFocus);
        buttons->stretch();
        buttons->add("取消", "Cancel", [this] { reject(); });
        buttons->addMain("取回", "Recall", [this] { accept(); });
        connect(m_view, &QTableView::doubleClicked, this, &QDialog::accept);

        m_sales->setRows(heldSales(store));
        connect(m_view->selectionModel(), &QItemSelectionModel::currentRowChanged, this,
                [this, lines, &store](const QModelIndex &row) {
                    lines->setRows(store.view("topitem_v", m_sales->row(row.row())["tradeno"]));
                });
        m_view->selectRow(0);
        m_view->setFocus();
        resize(px(820), px(660));
    }
    Value chosen() const { return m_sales->row(m_view->currentIndex().row())["tradeno"]; }

private:
    RowList *m_sales;
    QTableView *m_view;
};
}

void addHeldList(WindowTable &windows) {
    windows.add("lookoutpstatus", [](const Desk &desk, const Values &) -> std::optional<Value> {
        HeldList list(desk);
        return list.ask() ? std::optional(list.chosen()) : std::nullopt;
    });
}
