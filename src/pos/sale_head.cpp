#include "pos/sale_head.h"
#include "core/format.h"
#include "core/lookup.h"
#include "framework/widgets/theme.h"
#include "trade/customers/points.h"
#include "trade/customers/unpaid.h"
#include "trade/invoice/invoice_plan.h"
#include <QLabel>
#include <QTimer>

using namespace theme;

namespace {
/// The fields of the head, in the order of their importance to the cashier.
const struct Field {
    const char *control, *caption;
    enum { Plain, Strong } look = Plain;
    bool beginsLine = false;
} fields[] = {
    {"Fgetkey1", "", Field::Strong},
    {"Getkey1", ""},
    {"Getkey2", ""},
    {"Getkey9", "收銀"},
    {"Getkey13", ""},
    {"Getkey12", "庫別"},
    {"Fgetkey2", "客戶", Field::Strong, true},
    {"Getkey4", "", Field::Strong},
    {"Getkey5", "統編"},
    {"carrier", "", Field::Strong},
    {"Getkey15", "序號"},
    {"Getkey18", "發票"},
    {"Getkey14", "目前未收"},
    {"Getkey19", "點數"},
    {"Getkey16", "聯絡人"},
    {"Getkey3", "電話"},
    {"Getkey8", "行動"},
    {"Getkey17", "送貨"},
};
}

SaleHead::SaleHead(Shop &shop, const Sale &sale) : m_shop(shop), m_sale(sale) {
    for (const Field &field : fields) {
        auto *text = new QLabel(this);
        text->setObjectName(field.control);
        text->setTextFormat(Qt::RichText);
        text->setStyleSheet(QString("font-size: %1px").arg(px(15)));
        m_labels[field.control] = text;
    }
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);
    m_clock = label({}, "caption");
    m_clock->setObjectName("Stextbox7");
    m_clock->setAlignment(Qt::AlignRight);
    m_clock->setParent(this);
    const auto showTime = [this] { m_clock->setText(m_shop.clock.now().toString("HH:mm:ss")); };
    auto *second = new QTimer(this);
    connect(second, &QTimer::timeout, this, showTime);
    second->setProperty("runsWhileWaiting", true);
    second->start(1000);
    showTime();
    connect(&sale, &Sale::headerChanged, this, &SaleHead::follow);
    follow();
}

void SaleHead::readAgain() {
    m_hasShifts = bool(m_shop.store.readOne("SELECT id FROM possch LIMIT 1"));
    m_customer.reset();
    m_taxKind.reset();
    follow();
}

/// Every amount typed at the payment changes the header, so the customer and the next invoice number are read
/// again only when customer or tax kind differ.
void SaleHead::follow() {
    const std::pair<const char *, const char *> texts[] = {
        {"Fgetkey1", "tradeno"}, {"Getkey2", "tradetime"}, {"Getkey9", "salesno"}, {"Getkey13", "schno"},
        {"Getkey12", "stno"},    {"Getkey5", "idno"},      {"Getkey15", "useno"},  {"Getkey17", "addresss"}};
    for (const auto &[control, column] : texts) put(control, m_sale[column].text());
    if (m_hasShifts && m_sale["schno"].isBlank()) put("Getkey13", "無班別");
    // It goes with the sale, also when its payment is cancelled and its lines are deleted.
    if (m_sale["donamark"].on())
        put("carrier", m_sale["loveid"].text(), "發票捐贈");
    else
        put("carrier", m_sale["carryid"].text(), "載具");
    put("Getkey1", dateText(m_shop.settings, m_sale["tradedate"].date()));
    if (m_customer != m_sale.customer()) showCustomer();
    if (m_taxKind != m_sale.taxKind()) showNextInvoice();
    arrange();
}

void SaleHead::showCustomer() {
    m_customer = m_sale.customer();
    const Settings &settings = m_shop.settings;
    const Row customer = recordOrBlank(m_shop.store, "ctm", "ctmno", *m_customer);
    const auto amount = [&](Decimal value) {
        return value.isZero() ? QString() : amountText(settings, value);
    };
    const bool nobody = QString(*m_customer).remove(u'0').isEmpty(); // the shop has no walk-in customer
    put("Fgetkey2", nobody ? QString() : *m_customer);
    put("Getkey4", customer["ctmname"].text());
    put("Getkey3", customer["tel1"].text());
    put("Getkey8", customer["mobtel"].text());
    const Decimal points = ownPoints(m_shop, *m_customer).whole();
    put("Getkey19", amount(points)); // no more than can be spent
    put("Getkey14", amount(getunpay(m_shop, *m_customer)));
    if (settings.on(Setting::pre_enabled))
        put("Getkey16", amount(customer["prepay"].number()), "預收餘額");
    else
        put("Getkey16", customer["attention"].text());
}

void SaleHead::showNextInvoice() {
    m_taxKind = m_sale.taxKind();
    const InvoicePlan plan(m_shop.settings, invoiceOutput(m_shop.settings, true), *m_taxKind, 1);
    put("Getkey18", InvoiceBooks(m_shop).next(plan.kind));
}

void SaleHead::put(const char *control, const QString &value, const QString &ownCaption) {
    const Field &field =
        *std::ranges::find(fields, QString(control), [](const Field &f) { return f.control; });
    const QString caption = ownCaption.isEmpty() ? QString::fromUtf8(field.caption) : ownCaption;
    QString text = value.toHtmlEscaped();
    if (field.look == Field::Strong) text = "<b>" + text + "</b>";
    if (!caption.isEmpty())
        text = QString("<span style='color: %1'>%2</span> %3").arg(colour("soft").name(), caption, text);
    m_labels[control]->setText(value.isEmpty() ? QString() : text);
}

void SaleHead::resizeEvent(QResizeEvent *event) {
    QWidget::resizeEvent(event);
    arrange();
}

void SaleHead::arrange() {
    const int lineHeight = px(21), clockWidth = px(70);
    m_clock->setGeometry(width() - clockWidth, 0, clockWidth, lineHeight);
    int x = 0, y = 0, bottom = lineHeight;
    for (const Field &field : fields) {
        QLabel *label = m_labels[field.control];
        label->hide();
        if (label->text().isEmpty()) continue;
        label->setWordWrap(false);
        const int natural = label->sizeHint().width(), wanted = std::min(natural, width());
        if (x > 0 && (field.beginsLine || x + wanted > width() - (y == 0 ? clockWidth : 0))) {
            x = 0;
            y += lineHeight;
        }
        label->setWordWrap(natural > width());
        const int rows = label->wordWrap() ? qRound(double(label->heightForWidth(wanted)) / lineHeight) : 1;
        if (y + rows * lineHeight > maximumHeight()) continue;
        label->setGeometry(x, y, wanted, rows * lineHeight);
        label->show();
        x += wanted + px(9);
        y += (rows - 1) * lineHeight;
        bottom = y + lineHeight;
    }
    if (std::exchange(m_height, bottom) != bottom) updateGeometry();
}
