#include "core/accounts.h"
#include "devices/caller_box.h"
#include "pos/caller_panels.h"
#include "pos/catalogue.h"
#include "pos/customer_search.h"
#include "pos/line_editor.h"
#include "pos/quick_input.h"
#include "pos/sale_head.h"
#include "pos/sales_window.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/discounts.h"
#include "trade/sale/sale_customer.h"
#include <QBoxLayout>
#include <QCheckBox>
#include <QLineEdit>
#include <QStackedWidget>

// The panels that come and go on the sales screen, one at a time.

void SalesWindow::showPanel(SalesPanel *panel) {
    closePanel();
    m_panel = panel;
    connect(panel, &SalesPanel::finished, this, &SalesWindow::closePanel);
    if (m_quickInput) m_quickInput->hide();
    if (editor())
        placeBelowLines(panel);
    else
        placeOverKeys(panel);
    panel->show();
    panel->focusFirst();
}

void SalesWindow::placeBelowLines(SalesPanel *panel) {
    m_saleColumn->insertWidget(m_saleColumn->indexOf(m_totals), panel);
}

/// A large panel would leave no room for the lines. It covers the tiles, or else the function keys.
void SalesWindow::placeOverKeys(SalesPanel *panel) {
    m_covered = m_catalogue && !m_catalogue->isHidden() ? static_cast<QWidget *>(m_catalogue) : m_functions;
    const int place = m_keyColumn->indexOf(m_covered);
    m_keyColumn->insertWidget(place, panel, m_keyColumn->stretch(place));
    m_covered->hide();
}

void SalesWindow::closePanel() {
    if (!m_panel) return;
    m_panel->hide();
    std::exchange(m_panel, nullptr)->deleteLater();
    if (m_covered) std::exchange(m_covered, nullptr)->show();
    if (m_quickInput) m_quickInput->show();
    ask(Asked::Goods);
    m_input->setFocus();
}

LineEditor *SalesWindow::editor() const { return qobject_cast<LineEditor *>(m_panel); }

void SalesWindow::editLine(int line) {
    if (!m_desk.shop.settings.is(Setting::pos_qty_window_mode, '0')) {
        const QString scanned = ::editLine(m_desk, m_sale, line, m_calculates->isChecked());
        if (!scanned.isEmpty()) enterGoods(scanned);
        return;
    }
    auto *editor = new LineEditor(m_desk, m_sale, line, m_calculates->isChecked());
    connect(editor, &LineEditor::entered, this, [this](const QString &word) { showStatus(word); });
    showPanel(editor);
}

bool SalesWindow::closeEditor(bool apply) {
    if (!editor()) return true;
    if (apply && !editor()->apply()) return false;
    closePanel();
    return true;
}

CustomerSearch *SalesWindow::openSearch() {
    if (auto *open = dynamic_cast<CustomerSearch *>(m_panel)) return open;
    auto *search = new CustomerSearch(m_desk, m_sale);
    connect(search, &SalesPanel::finished, this, [this] {
        m_input->clear();
        m_head->readAgain();
    });
    showPanel(search);
    return search;
}

void SalesWindow::searchCustomer() { openSearch()->focusFirst(); }

/// Opens the quick input. While another panel shows, it waits behind that with what was typed into it.
void SalesWindow::quickInput() {
    const QString goods = specialGoods(m_desk.shop.settings, Setting::pos_quick_goods);
    if (goods.isEmpty()) return say("W預設貨品未設定，請確認!");
    closePanel();
    if (m_quickInput) return m_quickInput->focusFirst();
    m_quickInput = new QuickInput(m_desk.shop, goods);
    connect(m_quickInput, &QuickInput::priced, this, [this, goods](Decimal price) {
        if (settleBeforeGoods()) sell(goods, EntryRules::quick(price));
        if (!entry().isSaleDiscount()) reject();
        m_input->setFocus();
    });
    connect(m_quickInput, &QuickInput::finished, this, &SalesWindow::closeQuickInput);
    placeBelowLines(m_quickInput);
    m_quickInput->show();
    m_quickInput->focusFirst();
}

void SalesWindow::closeQuickInput() {
    if (!m_quickInput) return;
    m_quickInput->hide();
    std::exchange(m_quickInput, nullptr)->deleteLater();
    m_input->setFocus();
}

QWidget *SalesWindow::makeCallerPanels() {
    auto box = caller_box::library(m_desk.shop);
    if (!box) return nullptr;
    auto *panels = new CallerPanels(m_desk.shop, std::move(box));
    connect(panels, &CallerPanels::taken, this, &SalesWindow::takeCall);
    return panels;
}

void SalesWindow::takeCall(const Call &call) {
    Shop &shop = m_desk.shop;
    attempt([&] { answerCall(shop, call, m_sale["salesno"].text()); });
    if (call.customer) return giveSaleTo(shop, m_sale, call.customer);
    if (!closeEditor(true) || !mayUse(shop.session, shop.messages, Guarded::SearchCustomer)) return;
    openSearch()->startWith(call.telephone);
}
