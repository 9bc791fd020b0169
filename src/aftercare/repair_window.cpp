#include "core/accounts.h"
#include "core/attempt.h"
#include "core/change_log.h"
#include "core/server.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/forms/keypad.h"
#include "framework/forms/scrolled_form.h"
#include "framework/widgets/theme.h"
#include "trade/inventory/count.h"
#include "trade/invoice/invoice_book.h"
#include "trade/sale/sale.h"
#include "trade/stored_sale/sale_repair.h"
#include "trade/stored_sale/void.h"
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>

using namespace field;
using theme::px;

namespace {
std::vector<FormField> fields() {
    const auto amount = [](const char *caption, const char *column) {
        return number(caption, column).amount();
    };
    const auto third = [](const char *caption, const char *column) { return text(caption, column).span(4); };
    const auto electronic = [](const FormField &field) { return field.when(Setting::einv_enabled); };
    return {section(""),
            third("銷貨單號", "tradeno"),
            date("銷貨日期", "tradedate").span(5),
            text("銷貨時間", "tradetime").span(3),
            third("發票號碼", "recpno"),
            text("統一編號", "idno").span(5),
            check("作　　廢", "outmark"),
            lookup("客戶代號", "ctmno", "seekctm", "ctm").shows("ctmname").anyCode().span(12),
            options("加值稅別", "taxmark", {"外加", "內含", "免稅"}, 1).span(8),
            amount("稅　　金", "tax"),

            section(""),
            amount("銷貨總計", "tamount").readOnly(),
            amount("收現金額", "cashpay"),
            amount("找零金額", "retcash"),
            amount("禮卷金額", "billpay"),
            amount("預付卡額", "pcardpay"),
            amount("簽帳金額", "debtamt"),
            amount("其  他  一", "othpay1"),
            amount("其  他  二", "othpay2"),
            amount("其  他  三", "othpay3"),
            amount("現金折讓", "discount"),
            amount("刷卡金額", "crdpay"),
            third("信用卡號", "crdno"),
            amount("沖帳折讓", "discount2").width(14),
            amount("沖帳金額", "moneypay"),

            section(""),
            amount("佣金(一)", "comm1").note("元"),
            amount("佣金(二)", "comm2").note("元"),
            amount("佣金(三)", "comm3").note("元"),
            amount("佣金(四)", "comm4").note("元"),
            amount("佣金(五)", "comm5").note("元"),
            memo("發票備註", "rem")
                .note("※如有調整發票號碼時，請一併更新\n發票備註之號碼；有多張發票時，\n"
                      "請使用 \" / \" 區隔發票號碼。\n例：/AB12345678/AB12345679"),

            section("電子發票"),
            electronic(amount("應稅金額", "saleamo")),
            electronic(amount("免稅金額", "freeamo")),
            electronic(amount("零稅金額", "zeroamo")),
            electronic(amount("發票稅金", "tax3")),
            electronic(third("載具號碼", "carryid")),
            electronic(third("愛  心  碼", "loveid")),
            electronic(check("已列印", "prtmark")),
            electronic(check("捐贈", "donamark"))};
}

/// One stored sale at a time, in plain boxes. Its buttons act only on the sale that was last loaded.
class RepairWindow : public Dialog {
public:
    explicit RepairWindow(const Desk &opener)
        : Dialog(opener, "outpadj", "銷貨後檯調整處理")
        , m_form(new Form(desk, fields(), "outp")) {
        m_form->setState(Editing::Changing);
        m_form->editor("tradeno")->installEventFilter(this);
        for (const TenderFacts &each : tenders())
            if (const QString name = ownTenderName(desk.shop.settings, each);
                !name.isEmpty() && m_form->editor(each.field))
                m_form->setCaption(each.field, name);
        for (const char *box : {"outmark", "prtmark", "donamark"})
            if (QWidget *editor = m_form->editor(box)) editor->setToolTip("可由發票作廢處理系統作處理");

        auto *columns = new QHBoxLayout(add(new QWidget, 1));
        columns->setContentsMargins(0, 0, 0, 0);
        columns->setSpacing(px(12));
        columns->addWidget(scrolled(m_form), 1);
        auto *keys = new Keypad(desk, *m_form);
        keys->setFixedWidth(px(250));
        columns->addWidget(keys);
        add(theme::label("※如有啟動預收精靈時，後檯調整後，請執行預收檢核處理；"
                         "如有啟動點數精靈時，後檯調整後，請執行點數檢核處理。",
                         "caption"));
        addButtons();
        clear();
        resize(px(1020), px(theme::wide() ? 860 : 740));
    }

    void run() {
        desk.shop.log.insert(windowTitle(), {}, "Form1", "後臺調整_S");
        ask(m_form);
    }

protected:
    /// Enter in the number's box loads the sale.
    bool eventFilter(QObject *watched, QEvent *event) override {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
        if (watched != m_form->editor("tradeno") || (key != Qt::Key_Return && key != Qt::Key_Enter))
            return Dialog::eventFilter(watched, event);
        attempt(desk.shop, [this] { load(); });
        return true;
    }

private:
    void addButtons() {
        const Shop &shop = desk.shop;
        const auto trying = [this](void (RepairWindow::*steps)(), const char *failure) {
            return [=, this] {
                attempt(
                    desk.shop, [=, this] { (this->*steps)(); }, failure);
            };
        };
        const auto offer = [](QPushButton *button, const char *name, bool offered = true) {
            button->setObjectName(name);
            button->setDefault(false);
            if (!offered) button->hide();
        };
        offer(buttons->add("查詢單號(&Q)", "&Query", trying(&RepairWindow::load, "W")), "load");
        offer(buttons->add("查詢客戶", "Find customer", [this] { findCustomer(); }), "customer");
        offer(buttons->add("發票明細", "Invoice line",
                           trying(&RepairWindow::addLine, "S 修正明細失敗，請重新檢查!")),
              "line", shop.settings.on(Setting::einv_enabled));
        buttons->stretch();
        offer(buttons->add("刪除", "Delete", trying(&RepairWindow::remove, "S刪除不成功,請檢查!")), "delete");
        offer(buttons->add("清除", "Clear", [this] { clear(); }), "clear");
        buttons->addLeave("離開", "Close");
        offer(buttons->addMain("確定(&S)", "&Save", trying(&RepairWindow::save, "S存檔不成功,請重存!")),
              "Scmdbtn1");
    }

    QString number() const { return m_form->value("tradeno").text().trimmed(); }

    void showSale(Row sale) {
        sale.set("crdno", keptOfCardNumber(sale["crdno"].text()));
        m_form->show(sale);
        m_form->setValue("discount2", sale["discount"]);
    }

    void clear() {
        m_loaded = {};
        showSale(desk.shop.store.blank("outp"));
        m_form->focusFirst();
    }

    void load() {
        const Row sale = desk.shop.store.find("outp", "tradeno", number());
        if (!sale) {
            m_form->setValue("tradeno", "");
            m_form->focusFirst();
            throw Refusal("S 無此銷貨單號,請確認");
        }
        showSale(m_loaded = sale);
    }

    void requireLoaded(Session::Right right) const {
        requireRight(desk.shop, right);
        if (!m_loaded || m_loaded["tradeno"].text() != number()) throw Refusal("S 請先查詢此銷貨單號");
    }

    /// The customer that the sale has may be gone from the records; a new one must be there.
    Row typed() const {
        Row sale = m_loaded;
        m_form->takeInto(sale);
        sale.set("tradeno", m_loaded["tradeno"]);
        const Value &customer = sale["ctmno"];
        if (customer != m_loaded["ctmno"] && !customer.isBlank() &&
            !desk.shop.store.find("ctm", "ctmno", customer))
            throw Refusal("W此資料不在檔內");
        return sale;
    }

    void findCustomer() {
        const Value code = desk.open("ctmsfmt2").value_or(Value());
        if (!code.isBlank()) m_form->setValue("ctmno", code);
    }

    void log(const char *control, const QString &action, const Row &sale) const {
        QStringList amounts;
        for (const char *field : {"tamount", "cashpay", "discount", "crdpay", "billpay", "pcardpay",
                                  "othpay1", "othpay2", "othpay3", "debtamt"})
            amounts << sale[field].number().text(0);
        desk.shop.log.insert(windowTitle(), sale["tradeno"].text(), control, action, amounts.join(u'/'));
    }

    /// `recount` names goods to count again. It is told now, because the repair could have been refused.
    void finish(const std::optional<QString> &recount) {
        if (recount) desk.shop.messages.msgbox(*recount);
        if (desk.shop.messages.ask("Y 更新完成，是否做庫存檢核?(有管理庫存的需要處理)")) desk.open("chkqty");
        clear();
    }

    void save() {
        requireLoaded(Session::Edit);
        if (!m_form->check()) return;
        const Row sale = typed();
        const bool voids = sale["outmark"].on() && !m_loaded["outmark"].on();
        for (const auto &question : {droppedPaymentQuestion(desk.shop.settings, m_loaded, sale),
                                     wrongInvoiceQuestion(desk.shop.store, m_loaded, sale),
                                     InvoiceBooks(desk.shop).skipQuestion(sale),
                                     voids ? lateVoidQuestion(desk.shop, sale) : std::nullopt})
            if (question && !desk.shop.messages.ask(*question)) return;
        repairSale(desk.shop, m_loaded, sale, m_form->value("discount2").number());
        log("Scmdbtn1", "後臺調整_E", sale);
        Store &store = desk.shop.store;
        const Value &number = m_loaded["tradeno"];
        finish(recountNotice(desk.shop, Document::Sale, m_loaded, store.find("outp", "tradeno", number),
                             store.read("SELECT * FROM opitem WHERE tradeno = ?", {number})));
    }

    void remove() {
        requireLoaded(Session::Delete);
        const char *question = !m_loaded["recpno"].isBlank()
                                   ? "Y 此張銷貨單已開發票，建議改採作廢方式,是否刪除(Y/N)?"
                               : receivesDocuments(desk.shop.settings)
                                   ? "N 傳過的銷貨單刪除後會再傳回來，建議改採作廢方式,是否刪除(Y/N)?"
                                   : nullptr;
        if (question && !desk.shop.messages.ask(question)) return clear();
        const auto recount = recountNotice(desk.shop, Document::Sale, m_loaded, {}, {});
        deleteSale(desk.shop, m_loaded);
        log("delete", "後臺刪除", m_loaded);
        finish(recount);
    }

    void addLine() {
        requireLoaded(Session::Edit);
        if (!m_form->check()) return;
        const Value goods = desk.open("chogood").value_or(Value());
        if (goods.isBlank()) return;
        addInvoiceLine(desk.shop, m_loaded, typed(), goods.text());
        desk.shop.messages.msgbox("S 修正明細完畢!");
    }

    Form *const m_form;
    Row m_loaded;
};
}

void addRepairWindow(WindowTable &windows) {
    windows.add("outpadj", [](const Desk &desk, const Values &) -> std::optional<Value> {
        RepairWindow(desk).run();
        return std::nullopt;
    });
}
