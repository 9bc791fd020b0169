#include "core/accounts.h"
#include "pos/line_editor.h"
#include "pos/saleswindow.h"
#include "trade/add_goods.h"
#include "trade/discounts.h"
#include "trade/line_changes.h"
#include "trade/sale_customer.h"
#include <QLineEdit>

void SalesWindow::say(const QString &message) { m_desk.shop.messages.msgbox(message); }

bool SalesWindow::attempt(const std::function<void()> &steps) {
    try {
        steps();
        return true;
    } catch (const Refusal &refusal) {
        say(refusal.text());
    } catch (const StoreError &error) {
        say("W" + QString::fromUtf8(error.what()));
    }
    return false;
}

/// What an entry means under each status word. A handler that gives false keeps entry and status for another
/// try.
void SalesWindow::enter() {
    static const struct {
        const char *status;
        bool (SalesWindow::*take)(const QString &entry);
    } meanings[] = {
        {"新增項目", &SalesWindow::enterGoods},        {"輸入折扣", &SalesWindow::enterSaleDiscount},
        {"輸入折扣%", &SalesWindow::enterSalePercent}, {"單品折扣%", &SalesWindow::enterLinePercent},
        {"折讓", &SalesWindow::enterAllowance},        {"修改統編", &SalesWindow::enterBuyer},
        {"客戶修改", &SalesWindow::enterCustomer},     {"修改項次", &SalesWindow::enterLineToChange},
        {"刪除項次", &SalesWindow::enterLineToRemove}, {quickPrice, &SalesWindow::enterQuickPrice},
    };
    const QString entry = m_input->text().trimmed();
    for (const auto &meaning : meanings) {
        if (m_status != QString::fromUtf8(meaning.status)) continue;
        bool taken = false;
        const bool went = attempt([&] { taken = (this->*meaning.take)(entry); });
        if (went && taken) {
            m_input->clear();
            setStatus(restStatus());
        } else {
            m_input->selectAll();
        }
        break;
    }
    m_input->setFocus();
}

void SalesWindow::takeWaitingEntry() {
    if (m_status == "新增項目" && !m_input->text().trimmed().isEmpty()) enter();
}

/// Shops that sell mostly one goods by its price type only prices.
QString SalesWindow::restStatus() const {
    return m_desk.shop.settings.is(Setting::pos_quick_input, '2') ? quickPrice : "新增項目";
}

/// An entry longer than any price is a scanned code.
bool SalesWindow::enterQuickPrice(const QString &entry) {
    if (entry.isEmpty()) return true;
    if (entry.size() > 7) return enterGoods(entry);
    return sell(specialGoods(m_desk.shop.settings, Setting::pos_quick_goods),
                EntryRules::quick(Decimal::from(entry)));
}

bool SalesWindow::enterGoods(const QString &entry) { return sell(entry, EntryRules::typed()); }

/// Sells a code, shows what there is to say, and asks for what only the cashier knows.
bool SalesWindow::sell(const QString &code, const EntryRules &rules) {
    EntryQuestions questions;
    questions.chooseUnit = [this](const QString &goods) {
        return m_desk.open("lookpgood", {goods}).value_or(Value()).text();
    };
    EntryResult result;
    if (!attempt([&] { result = addGoods(m_desk.shop, m_sale, code, rules, questions); })) return false;
    for (const QString &problem : result.problems) say(problem);
    if (result.opensChange) editLine(m_desk, m_sale, result.line);
    return !result.keepsEntry;
}

bool SalesWindow::enterSaleDiscount(const QString &entry) {
    discountSale(m_desk.shop, m_sale, Decimal::from(entry));
    return true;
}

bool SalesWindow::enterSalePercent(const QString &entry) {
    discountSaleTo(m_desk.shop, m_sale, Decimal::from(entry));
    return true;
}

bool SalesWindow::enterLinePercent(const QString &entry) {
    discountLineTo(m_sale, Decimal::from(entry));
    return true;
}

bool SalesWindow::enterAllowance(const QString &entry) {
    allowOnLine(m_sale, Decimal::from(entry));
    return true;
}

bool SalesWindow::enterBuyer(const QString &entry) {
    setBuyer(m_desk.shop.settings, m_sale, entry);
    return true;
}

bool SalesWindow::enterCustomer(const QString &entry) {
    setCustomer(m_desk.shop, m_sale, findCustomer(m_desk.shop.store, entry));
    return true;
}

bool SalesWindow::enterLineToChange(const QString &entry) {
    if (const int number = int(Decimal::from(entry).whole())) {
        m_sale.select(findLine(m_sale, number));
        editLine(m_desk, m_sale, m_sale.current());
    }
    return true;
}

bool SalesWindow::enterLineToRemove(const QString &entry) {
    if (const int number = int(Decimal::from(entry).whole()))
        ::removeLine(m_desk.shop.settings, m_sale, findLine(m_sale, number));
    return true;
}
