/*
 * Shows the stock of goods per warehouse in a list under a small search form. The list is filtered
 * by one field at a time: a code narrows it to those goods in all warehouses, and the button for
 * the warehouse narrows it to that warehouse with all its goods. Typing and scanning end in
 * search(), which turns the text into a goods number before it asks for the stock.
 */
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include "pos/sale_dialogs.h"
#include "trade/goods/goods_code.h"
#include <QLineEdit>
#include <QPushButton>
#include <QTableView>

namespace {
std::vector<FormField> fields() {
    using field::lookup;
    return {lookup("庫別代號", "stno", "seekstock", "stock").shows("stname").anyCode(),
            lookup("貨品代號", "code", "seekgood", "goods", "goodno").width(40).anyCode()};
}

std::vector<ListColumn> columns() {
    return {{"貨品代號", "goodno", 16},
            {.caption = "貨品名稱", .characters = 30, .text = lookedUp("goods", "goodname", "goodno")},
            {"庫別代號", "stno", 10},
            {.caption = "庫別名稱", .characters = 14, .text = lookedUp("stock", "stname", "stno")},
            {"目前庫存", "quantity", 10, ListColumn::Quantity}};
}

class StockLookUp : public Dialog {
public:
    StockLookUp(const Desk &opener, const Value &warehouse)
        : Dialog(opener, "lookgqty", "貨品庫存瀏覽視窗", "stdforms")
        , m_form(add(new Form(desk, fields())))
        , m_list(new RowList(desk.shop, columns(), this))
        , m_code(static_cast<QLineEdit *>(m_form->editor("code"))) {
        m_form->setValue("stno", warehouse);
        m_form->setState(Editing::Changing);
        connect(m_form, &Form::left, this, [this](const QString &column) {
            if (column == "code") search();
        });
        // Return searches at once while the focus stays in the field; leaving the field searches
        // too, through the form's signal above.
        connect(m_code, &QLineEdit::returnPressed, this, [this] {
            search();
            m_code->selectAll(); // for the next scan
        });
        const auto *view = add(makeListView(m_list), 1);
        connect(view, &QTableView::doubleClicked, this, &QDialog::accept);
        connect(view, &QTableView::activated, this, &QDialog::accept);

        buttons->add("代入庫存資料", "Load stock", [this] { list("stno", m_form->value("stno")); });
        setHotKey(buttons->add("修改數量<F3>", "Next goods <F3>", [this] { startAgain(); }), Qt::Key_F3);
        buttons->stretch();
        buttons->addLeave("結束", "Close");
        // In a dialog, Return in a line edit also presses an auto-default button. Without this, a
        // code that ends in Return would set off one of the buttons besides the search.
        for (QPushButton *button : buttons->findChildren<QPushButton *>()) button->setAutoDefault(false);
        // The first view is the whole stock, even when a warehouse was handed in: that one only
        // fills its field until the button applies it.
        list("stno", {});
        resize(theme::px(900), theme::px(680));
        startAgain();
    }

private:
    /// Lists the stock with this value in the field; all stock for a blank value.
    void list(const QString &field, const Value &value) {
        // The field name becomes part of the condition, so it has to be a column of dgoods; the
        // value travels separately for the question mark.
        if (value.isBlank()) return m_list->select("dgoods", {}, {}, "goodno");
        m_list->select("dgoods", field + " = ?", {value}, "goodno");
    }

    /// Finds goods by all that the till takes for their code, and by the maker's number. The list stays as it
    /// is for any other text.
    void search() {
        Store &store = desk.shop.store;
        const QString code = m_code->text().trimmed();
        if (code.isEmpty()) return;
        Row goods = findCode(desk.shop, code).goods;
        // The maker's number is tried only after findCode() has found nothing, so a code the till
        // knows wins over an equal number of a maker.
        if (!goods) goods = store.find("goods", "sgoodno", code);
        if (goods) list("goodno", goods["goodno"]);
    }

    void startAgain() {
        m_form->setValue("code", "");
        m_code->setFocus();
    }

    // Has to stay declared before m_code: members are initialised in this order, and m_code is
    // fetched from the form.
    Form *m_form;
    RowList *m_list;
    QLineEdit *m_code;
};
}

void addStockLookUp(WindowTable &windows) {
    // The first argument, if there is one, is the warehouse to start with. The opener gets no
    // value back, however the window was closed.
    windows.add("lookgqty", [](const Desk &desk, const Values &arguments) -> std::optional<Value> {
        StockLookUp(desk, arguments.empty() ? Value() : arguments.front()).ask();
        return std::nullopt;
    });
}
