#include "pos/customer_search.h"
#include "base/dates.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "core/format.h"
#include "framework/forms/form.h"
#include "framework/widgets/theme.h"
#include "trade/sale/sale_customer.h"
#include <QBoxLayout>

using theme::px;

static std::vector<FormField> fields() {
    using namespace field;
    return {lookup("客戶代號", "ctmno", "seekctm", "ctm").anyCode(),
            text("客戶名稱", "ctmname"),
            text("電話", "tel1"),
            text("手機", "mobtel"),
            text("聯絡人", "attention"),
            text("送貨地址", "addressc").span(12)};
}

CustomerSearch::CustomerSearch(const Desk &desk, Sale &sale)
    : SalesPanel("ctmsfmt")
    , m_desk(desk)
    , m_sale(sale)
    , m_form(new Form(desk, fields(), "ctm")) {
    setProperty("panel", QVariant()); // the form draws its own panel
    m_form->setState(Editing::Changing);
    Key *keyboard = makeKeyboardKey("Scmdbtn4", desk.shop, [this] { m_form->focusOn("mobtel"); });

    auto *keys = new QHBoxLayout;
    keys->setSpacing(px(6));
    for (Key *key : {keyboard, makeKey("Scmdbtn8", "客戶檔", "Alt+A", Key::Plain, [this] { openRecords(); }),
                     makeKey("Scmdbtn6", "重置", "Alt+U", Key::Plain, [this] { reset(); }),
                     makeKey("Scmdbtn3", "新增", "Alt+T", Key::Plain, [this] { add(); }),
                     makeKey("Scmdbtn7", "代入", "Alt+R", Key::Plain, [this] { fillIn(); }),
                     makeKey("Scmdbtn1", "取消", "Alt+W", Key::Plain, [this] { emit finished(); }),
                     makeKey("Scmdbtn2", "確定", "Alt+V", Key::Second, [this] { confirm(); })})
        keys->addWidget(key);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(6));
    column->addWidget(m_form);
    column->addLayout(keys);
    column->addStretch(1);
}

void CustomerSearch::focusFirst() { m_form->focusOn("ctmno"); }

void CustomerSearch::startWith(const QString &telephone) {
    reset();
    m_form->setValue("tel1", telephone);
}

void CustomerSearch::pressEnter() { confirm(); }

void CustomerSearch::reset() {
    m_form->show(m_desk.shop.store.blank("ctm"));
    focusFirst();
}

Row CustomerSearch::find(bool bySecondTelephone) {
    const Row customer = searchCustomer(m_desk.shop.store, m_form->values(), bySecondTelephone);
    if (!customer) {
        m_desk.shop.messages.msgbox("S 查無此客戶");
        reset();
    }
    return customer;
}

void CustomerSearch::fillIn() {
    if (const Row customer = find(true)) m_form->show(customer);
    focusFirst();
}

void CustomerSearch::confirm() {
    const Row customer = find(false);
    if (!customer || !attempt(m_desk.shop, [&] { checkMembership(m_desk.shop, customer); })) return;
    attach(customer);
}

/// What was typed stays when it can't be stored.
void CustomerSearch::add() {
    Row customer;
    const auto store = [&] { customer = addCustomer(m_desk.shop, m_form->values()); };
    if (!attempt(m_desk.shop, store, "S轉入失敗,請重存!")) return;
    m_desk.shop.messages.msgbox("S新增客戶基本資料成功");
    attach(customer);
}

void CustomerSearch::openRecords() {
    if (mayUse(m_desk.shop.session, m_desk.shop.messages, Guarded::Customer))
        m_desk.open("ctm", {m_form->value("ctmno")});
}

void CustomerSearch::attach(const Row &customer) {
    const Shop &shop = m_desk.shop;
    giveSaleTo(shop, m_sale, customer);
    m_sale.set("monthsec", billingMonth(m_sale["tradedate"].date(), 0, usesRepublicYears(shop.settings)));
    m_sale.set("sendtype", "");
    m_sale.set("addresss", m_form->value("addressc").text().trimmed());
    emit finished();
}
