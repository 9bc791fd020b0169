#include "core/attempt.h"
#include "core/format.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/invoice/invoice_use.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/refund.h"
#include "trade/stored_sale/void.h"
#include <QPushButton>
#include <QTableView>

using namespace field;

namespace {
constexpr auto noteMissing = "S 列印電子發票須註明作廢原因!";

QTime timeIn(const Row &note) { return QTime::fromString(note["btime"].text().trimmed(), "H:mm"); }

/// Asks when and why an e-invoice is voided. Nothing when that is cancelled.
std::optional<VoidNote> askNote(const Desk &desk, const Row &sale) {
    Dialog dialog(desk, "badrecprem", "備註");
    const QDateTime time = timeOfVoid(desk.shop.clock.now(), sale);
    const QString now = time.toString("HH:mm");
    const std::vector fields{date("作廢日期", "brecpdate").startingWith(time.date()),
                             text("作廢時間", "btime").startingWith(now),
                             text("作廢原因", "badrem").phrases().span(12)};
    dialog.add(theme::label("發票 " + invoiceText(sale) + "　金額 " +
                                amountText(desk.shop.settings, sale["tamount"].number()),
                            "section"));
    auto *form = dialog.add(new Form(dialog.desk, fields, "outp"));
    form->setState(Editing::Changing);
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] {
        if (!form->check()) return;
        const QDate day = form->value("brecpdate").date();
        if (day.isValid() && !attempt(desk.shop, [&] { checkDayOfVoid(sale, day); })) {
            form->focusOn("brecpdate");
            return;
        }
        if (!form->value("btime").isBlank() && !timeIn(form->values()).isValid()) {
            desk.shop.messages.msgbox("S 作廢時間有誤,請輸入如 " + now);
            form->focusOn("btime");
            return;
        }
        for (const char *column : {"badrem", "brecpdate", "btime"})
            if (form->value(column).text().trimmed().isEmpty()) {
                desk.shop.messages.msgbox(noteMissing);
                form->focusOn(column);
                return;
            }
        dialog.accept();
    });
    dialog.setMinimumWidth(theme::px(640));
    form->focusOn("badrem");
    if (!dialog.ask()) return {};

    const Row note = form->values();
    return VoidNote{QDateTime(note["brecpdate"].date(), timeIn(note)), note["badrem"].text().trimmed()};
}

/// Where no proofs are printed, nobody types a reason, and this question stands between a wrong touch and a
/// voided sale.
QString usualQuestion(const Settings &settings, const Row &sale) {
    return "N是否作廢發票 " + invoiceText(sale) + ",金額 " + amountText(settings, sale["tamount"].number()) +
           "?";
}

class VoidWindow : public Dialog {
public:
    explicit VoidWindow(const Desk &opener) : Dialog(opener, "badrecp", "發票作廢處理") {
        form = add(new Form(desk, {date("交易日期", "tradedate").starting(presentBusinessDay),
                                   text("單據單號", "tradeno").width(10).readOnly()}));
        form->setState(Editing::Changing);
        const auto numbers = [](const Shop &, const Row &sale) { return invoiceText(sale); };
        m_sales = new RowList(desk.shop,
                              {{"銷貨單號", "tradeno", 14},
                               {"發票號碼", {}, 14, ListColumn::Plain, numbers},
                               {"發票金額", "tamount", 12, ListColumn::Amount}},
                              this);
        QTableView *view = add(makeListView(m_sales), 1);
        view->setObjectName("Grid1");
        connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this,
                [this](const QItemSelection &chosen) {
                    if (!chosen.isEmpty())
                        form->setValue("tradeno", m_sales->row(chosen.first().top())["tradeno"]);
                });

        // The invoice that somebody voids is nearly always one of the last.
        connect(m_sales, &QAbstractItemModel::modelReset, view, &QTableView::scrollToBottom,
                Qt::QueuedConnection);

        addPagingButtons(*buttons, view);
        buttons->stretch();
        QPushButton *danger = buttons->add("作　廢", "Void", [this] { voidChosen(); });
        danger->setObjectName("void");
        danger->setProperty("kind", "danger");
        buttons->addLeave("離　開", "Close");
        buttons->addMain("查　詢", "Find", [this] { list(); })->setObjectName("find");
        resize(theme::px(820), theme::px(680));
        list();
    }

    Form *form;

private:
    void list() {
        if (!form->check()) return;
        form->setValue("tradeno", ""); // what was chosen is chosen no more
        const QDate day = form->value("tradedate").date();
        attempt(desk.shop,
                [&] { m_sales->setRows(salesWithInvoice(desk.shop.store, day, day, InvoiceState::Valid)); });
    }

    void voidChosen() {
        Shop &shop = desk.shop;
        const QString number = form->value("tradeno").text();
        if (number.isEmpty()) {
            shop.messages.msgbox("S未選擇銷貨單據!");
            return;
        }
        const Row sale = shop.store.find("outp", "tradeno", number);
        const bool asksNote = sale && printsProofs(shop.settings);
        std::optional<QString> question = sale ? lateVoidQuestion(shop, sale) : std::nullopt;
        if (sale && !question && !asksNote) question = usualQuestion(shop.settings, sale);
        if (question && !shop.messages.ask(*question)) return;
        const std::optional<VoidNote> note = asksNote ? askNote(desk, sale) : VoidNote();
        if (!note) {
            shop.messages.msgbox(noteMissing);
            return;
        }
        Row voided;
        if (attempt(
                shop, [&] { voided = voidSale(shop, number, *note); }, "S作廢不成功,請重存!")) {
            const QString refund = refundText(shop.settings, {refundOf(voided)});
            shop.messages.msgbox(refund.isEmpty() ? "S作廢成功!" : "S作廢成功!\n本次退還:" + refund);
        }
        list();
    }

    RowList *m_sales;
};
}

/// 發票作廢處理: the invoices of one day, of which one is chosen and voided with its sale.
void addVoidWindow(WindowTable &windows) {
    windows.add("badrecp", [](const Desk &desk, const Values &) -> std::optional<Value> {
        VoidWindow window(desk);
        window.ask(window.form);
        return std::nullopt;
    });
}
