/*
 * Takes payment for a sale in up to nine tenders and closes once the amounts pass the checks. The
 * fields are the way in: typing, banknote keys, points and 現金 all change a field's text, whose
 * textChanged runs take(), which writes the tender into the sale, and count(), which shows the
 * sums anew. The customer's display follows after a pause, or at once when the window closes.
 * confirm() asks problem() before it accepts, while reject() empties the fields and so takes the
 * money out of the sale again.
 */
#include "pos/payment.h"
#include "core/accounts.h"
#include "core/change_log.h"
#include "core/format.h"
#include "devices/drawer.h"
#include "framework/widgets/hot_key.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_care.h"
#include "framework/widgets/window_script.h"
#include "pos/checkout.h"
#include "pos/missed_scans.h"
#include "trade/customers/balances.h"
#include "trade/customers/ledger.h"
#include "trade/invoice/invoice_plan.h"
#include "trade/sale/new_sale.h"
#include <QButtonGroup>
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QRegularExpressionValidator>

using namespace theme;

/// One way to pay: its key, its field and the switch that takes it away.
struct PaymentWindow::TenderRow {
    Tender tender;
    // The object names of the key and of the field, then the hot key.
    const char *button, *field, *key;
    Setting off;
};

namespace {
using S = Setting;

// The tender switches count only while pos_pay_off_enabled is on; then a value other than '0'
// takes the tender away.
bool isSwitchedOff(const Settings &settings, Setting tender) {
    return settings.on(S::pos_pay_off_enabled) && !settings.is(tender, '0');
}
}

PaymentWindow::PaymentWindow(const Desk &desk, Sale &sale, CustomerDisplay &display, Decimal serviceCharge,
                             bool printsInvoice, bool proposes)
    : QDialog(desk.parent)
    , m_desk(desk.under(this))
    , m_sale(sale)
    , m_display(display)
    , m_shown(sale.total(), 0)
    , m_serviceCharge(serviceCharge)
    , m_printsInvoice(printsInvoice)
    , m_printedAtFirst(printsInvoice) {
    m_pause.setSingleShot(true);
    m_pause.setInterval(300);
    connect(&m_pause, &QTimer::timeout, this, &PaymentWindow::showCustomer);
    // Has to come before makeTenders(), which fills the fields from the sale.
    if (proposes) offsetPrepayment();
    setObjectName("payform");
    setWindowTitle("結帳");
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(px(12), px(12), px(12), px(12));
    row->setSpacing(px(12));
    auto *left = new QVBoxLayout, *right = new QVBoxLayout;
    left->setSpacing(px(10));
    right->setSpacing(px(10));
    left->addWidget(makeAmounts());
    left->addWidget(m_missed = label({}, "alarm"));
    m_missed->hide();
    left->addWidget(makeTenders(), 1);
    right->addWidget(makeCard());
    right->addWidget(makePad(), 1);
    row->addLayout(left, 1);
    row->addLayout(right, 1);
    resize(desk.parent->window()->size());
    // Needs the labels from makeAmounts(). It also starts the pause, after which a prepayment
    // already in the sale reaches the customer.
    count();
    runWindowScript(desk.shop, *this);
    // Looked at after the window script, so that its effect on the cash field counts. Where cash
    // is off, no amount is put in front.
    for (const auto &[tender, field] : m_fields)
        if (tender == Tender::Cash && field->isEnabled()) enterAnew(field);
}

/// What the customer has paid in advance is taken first, where the shop wants it so. A sale that is open
/// again after a refused save keeps what was paid.
void PaymentWindow::offsetPrepayment() {
    const Settings &settings = m_desk.shop.settings;
    if (!settings.on(S::pre_enabled) || !settings.on(S::pre_offset_autofill)) return;
    if (isSwitchedOff(settings, S::pos_pay_off_other2) || !m_sale.tendered().isZero()) return;
    const Decimal balance = balanceOf(m_desk.shop.store, Balance::Prepaid, m_sale.customer());
    // Never more than the sale costs and never below zero: of a balance of 500, a sale of 320
    // takes 320 and one of 800 takes 500. A negative total takes nothing.
    m_sale.setTender(Tender::Other2, std::max(Decimal(), std::min(balance, m_sale.total())));
}

QWidget *PaymentWindow::makeAmounts() {
    auto *block = panel();
    block->setProperty("panel", "dark");
    auto *grid = new QGridLayout(block);
    grid->setContentsMargins(px(16), px(10), px(16), px(10));
    const auto amount = [&](int row, const QString &caption, int size) {
        grid->addWidget(label(caption), row, 0);
        auto *number = label({});
        number->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        number->setStyleSheet(QString("font-size: %1px; font-weight: bold").arg(px(size)));
        grid->addWidget(number, row, 1);
        return number;
    };
    m_sums = label({});
    m_sums->setObjectName("sums");
    grid->addWidget(m_sums, 0, 0, 1, 2);
    m_due = amount(1, "應收總計", 40);
    m_due->setObjectName("Getkey3");
    m_paid = amount(2, "已收金額", 20);
    m_change = amount(3, "找零金額", 32);
    m_change->setObjectName("Getkey6");
    // amount() returns only the number, so its caption is fetched from row 3 of the grid. The row
    // must stay the one given for 找零金額 above, as count() rewrites this caption.
    m_changeCaption = static_cast<QLabel *>(grid->itemAtPosition(3, 0)->widget());
    return block;
}

QWidget *PaymentWindow::makeTenders() {
    static const TenderRow rows[] = {
        {Tender::Cash, "Scmdbtn16", "Getkey4", "F4", S::pos_pay_off_cash},
        {Tender::Card, "Scmdbtn5", "Getkey8", "F7", S::pos_pay_off_card},
        {Tender::Voucher, "Scmdbtn1", "Getkey9", "F5", S::pos_pay_off_voucher},
        {Tender::PrepaidCard, "Scmdbtn4", "Getkey10", "F6", S::pos_pay_off_prepaid_card},
        {Tender::Account, "Scmdbtn14", "Getkey11", "Alt+4", S::pos_pay_off_charge},
        {Tender::Discount, "Scmdbtn10", "Getkey14", "F9", S::pos_pay_off_allowance},
        {Tender::Other1, "Scmdbtn9", "Getkey12", "F11", S::pos_pay_off_other1},
        {Tender::Other2, "Scmdbtn2", "Getkey15", "F12", S::pos_pay_off_other2},
        {Tender::Other3, "Scmdbtn3", "Getkey1", "F8", S::pos_pay_off_other3},
    };
    const Settings &settings = m_desk.shop.settings;
    auto *block = panel();
    auto *grid = new QGridLayout(block);
    grid->setContentsMargins(px(12), px(10), px(12), px(10));
    grid->setVerticalSpacing(px(6));
    const int decimals = settings.number(S::sys_amount_decimals);
    // With two decimals this takes "12", "12.", ".5" and "12.34", but neither "12.345" nor a minus
    // sign. A lone point at the end has to pass, because QLineEdit emits returnPressed only for
    // acceptable text.
    const QRegularExpression typed(decimals > 0 ? QString("\\d*(\\.\\d{0,%1})?").arg(decimals) : "\\d*");
    int line = 0;
    for (const TenderRow &row : rows) {
        auto *field =
            new QLineEdit(m_sale.tender(row.tender).isZero() ? QString() : m_sale.tender(row.tender).text());
        field->setObjectName(row.field);
        field->setAlignment(Qt::AlignRight);
        field->setMaxLength(13);
        field->setInputMethodHints(Qt::ImhLatinOnly);
        field->setValidator(new QRegularExpressionValidator(typed, field));
        field->setProperty("pays", true);
        field->setStyleSheet(QString("font-size: %1px; font-weight: bold").arg(px(26)));
        field->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
        // Connected after the field got its first text, so filling it from the sale doesn't run
        // take().
        connect(field, &QLineEdit::textChanged, this,
                [this, tender = row.tender](const QString &typed) { take(tender, typed); });
        // Moving or dropping the selection means the amount is being edited, so a banknote key
        // adds to it from then on.
        connect(field, &QLineEdit::selectionChanged, this, [this] { m_entersAnew = false; });
        connect(field, &QLineEdit::returnPressed, this, [this, tender = row.tender] {
            // An amount by card without a number leads to the number first. Enter in that field
            // confirms, even if it is still empty.
            const bool wantsNumber = tender == Tender::Card && !m_sale.tender(Tender::Card).isZero() &&
                                     m_cardNumber->text().isEmpty();
            wantsNumber ? m_cardNumber->setFocus() : confirm();
        });
        // F11 then belongs to the shortcut made in makePad(). Two shortcuts on the same key are
        // ambiguous to Qt, and neither would be activated.
        const bool keyTaken = row.tender == Tender::Other1 && settings.on(S::pos_f11_carrier);
        const bool points = row.tender == Tender::Other3 && settings.on(S::pts_enabled);
        Key *key = makeKey(row.button, tenderName(settings, row.tender), keyTaken ? "" : row.key, Key::Plain,
                           [=, this] {
                               if (points) return redeemPoints(field);
                               enterAnew(field);
                           });
        key->setFixedWidth(px(150));
        grid->addWidget(key, line, 0);
        grid->addWidget(field, line, 1);
        const bool off = isSwitchedOff(settings, row.off);
        key->setEnabled(!off);
        // With points in use, typing is possible only where pts_redeem_locked is on. Otherwise the
        // amount comes from redeemPoints(), whose setText() works on a disabled field too.
        field->setEnabled(!off && (!points || settings.on(S::pts_redeem_locked)));
        m_fields.emplace_back(row.tender, field);
        ++line;
    }
    return block;
}

QWidget *PaymentWindow::makeCard() {
    auto *block = panel();
    block->setEnabled(!isSwitchedOff(m_desk.shop.settings, S::pos_pay_off_card));
    auto *grid = new QGridLayout(block);
    grid->setContentsMargins(px(12), px(8), px(12), px(8));
    Key *number = makeKey("Scmdbtn7", "卡號", "Alt+7", Key::Plain, [this] { m_cardNumber->setFocus(); });
    grid->addWidget(number, 0, 0);
    m_cardNumber = new QLineEdit(m_sale["crdno"].text());
    m_cardNumber->setObjectName("Getkey7");
    m_cardNumber->setProperty("touch", true);
    m_cardNumber->setProperty("pays", true);
    m_cardNumber->setMaxLength(20);
    m_cardNumber->setInputMethodHints(Qt::ImhLatinOnly);
    // The sale gets only what keptOfCardNumber() returns, and a window that opens again shows that
    // in place of the full number.
    connect(m_cardNumber, &QLineEdit::textChanged, this,
            [this](const QString &number) { m_sale.set("crdno", keptOfCardNumber(number)); });
    connect(m_cardNumber, &QLineEdit::returnPressed, this, &PaymentWindow::confirm);
    grid->addWidget(m_cardNumber, 0, 1, 1, 4);
    m_cardKind = new QButtonGroup(this);
    for (int i = 0; i < cardKinds.size(); ++i) {
        auto *kind = new QRadioButton(cardKinds[i]);
        kind->setFocusPolicy(Qt::TabFocus); // a touch leaves the focus in the amount
        kind->setStyleSheet(QString("min-height: %1px").arg(px(44)));
        // One kind is checked from the start and the group is exclusive, so confirm() finds a
        // checked one. The ids begin at 1, which makes the first kind 1 in "cardtype".
        kind->setChecked(i == 0);
        m_cardKind->addButton(kind, i + 1);
        grid->addWidget(kind, 1, i);
        grid->setColumnStretch(i, 1);
    }
    return block;
}

QWidget *PaymentWindow::makePad() {
    const Settings &settings = m_desk.shop.settings;
    auto *block = new QWidget;
    auto *column = new QVBoxLayout(block);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(px(8));
    auto *notes = new QHBoxLayout;
    notes->setSpacing(px(6));
    const std::pair<Setting, int> amounts[] = {{S::kbd_keypad_key1, 1000}, {S::kbd_keypad_key2, 500},
                                               {S::kbd_keypad_key3, 100},  {S::kbd_keypad_key4, 50},
                                               {S::kbd_keypad_key5, 10},   {S::kbd_keypad_key6, 5}};
    const int decimals = settings.number(S::sys_amount_decimals);
    for (const auto &[setting, usual] : amounts) {
        const Decimal own = settings.decimal(setting);
        // A setting of zero or less gives the usual note: kbd_keypad_key1 at 0 makes the key
        // +1000.
        const Decimal amount = own > Decimal(0) ? own.rounded(decimals) : Decimal(usual);
        auto *key = new Key("+" + (own > Decimal(0) ? own : amount).text(), {}, Key::Digit);
        key->setObjectName("add" + amount.text());
        key->setMinimumHeight(px(54));
        connect(key, &Key::clicked, this, [this, amount] {
            auto *field = qobject_cast<QLineEdit *>(focusWidget());
            // A banknote must not be added to the digits of a card number.
            if (!field || field == m_cardNumber) return;
            // Say 500 has just been put in front by enterAnew(). The key +100 replaces it with
            // 100, and that change clears the flag through take(), so a second press gives 200.
            const Decimal before = m_entersAnew ? Decimal(0) : Decimal::from(field->text());
            field->setText((before + amount).text());
        });
        notes->addWidget(key);
    }
    column->addLayout(notes);
    column->addWidget(new NumberPad, 1);

    auto *side = new QHBoxLayout;
    side->setSpacing(px(6));
    side->addWidget(makeKey("Scmdbtn12", "錢櫃", "Alt+1", Key::Plain, [this] { openDrawer(); }));
    side->addWidget(makeKey("Scmdbtn8", "歸零", "Alt+2", Key::Danger, [this] { clear(); }));
    m_printKey = makeKey("Scmdbtn15", m_printsInvoice ? "要印發票" : "不印發票", "Alt+3", Key::Plain,
                         [this] { togglePrinting(); });
    side->addWidget(m_printKey);
    if (settings.on(S::einv_enabled)) side->addWidget(makeCarrierKey());
    if (settings.on(S::pos_f11_carrier))
        connect(new QShortcut(Qt::Key_F11, this), &QShortcut::activated, this, &PaymentWindow::enterCarrier);
    column->addLayout(side);

    auto *foot = new QHBoxLayout;
    foot->setSpacing(px(8));
    foot->addWidget(makeKey("Scmdbtn11", "取消", "F10", Key::Plain, [this] { reject(); }), 2);
    foot->addWidget(makeKey("Scmdbtn6", "現金", "Alt+5", Key::Second, [this] { payCash(); }), 3);
    foot->addWidget(makeKey("Scmdbtn13", "結帳", "F3", Key::Main, [this] { confirm(); }), 4);
    // Counts the three keys added above.
    for (int i = 0; i < 3; ++i) foot->itemAt(i)->widget()->setFixedHeight(px(72));
    column->addLayout(foot);
    return block;
}

/// The key shows the sale's carrier or donation code, because with one of them no invoice is printed.
Key *PaymentWindow::makeCarrierKey() {
    Key *key = makeKey("Scmdbtn19", {}, "Alt+6", Key::Plain, [this] { enterCarrier(); });
    // Changes the hint alone; the hot key Alt+6 set by makeKey() stays.
    if (m_desk.shop.settings.on(S::pos_f11_carrier)) key->setHint("F11");
    const auto show = [this, key] {
        // A donation goes before a carrier, should the sale have both.
        key->setText(m_sale["donamark"].on()       ? "捐 " + m_sale["loveid"].text()
                     : m_sale["carryid"].isBlank() ? "載具"
                                                   : m_sale["carryid"].text());
    };
    // With the key as context the connection ends when the key is deleted, while the sale lives on
    // beyond this window.
    connect(&m_sale, &Sale::headerChanged, key, show);
    show();
    return key;
}

Key *PaymentWindow::makeKey(const char *name, const QString &caption, const char *key, Key::Look look,
                            const std::function<void()> &press) {
    auto *button = new Key(caption, QString(key).replace("Alt+", "Alt "), look);
    button->setObjectName(name);
    button->setMinimumHeight(px(44));
    // An empty string means no hot key, as for the tender that gives up F11.
    if (*key) setHotKey(button, QKeySequence(key));
    connect(button, &Key::clicked, this, press);
    return button;
}

void PaymentWindow::log(const char *control, const QString &action, const QString &detail) {
    m_desk.shop.log.insert({}, m_sale["tradeno"].text(), control, action, detail);
}

void PaymentWindow::enterAnew(QLineEdit *field) {
    field->setFocus();
    field->selectAll();
    // Must come last: selectAll() emits selectionChanged, whose handler sets the flag to false.
    m_entersAnew = true;
}

void PaymentWindow::take(Tender tender, const QString &typed) {
    const Decimal amount = Decimal::from(typed);
    m_entersAnew = false;
    // The validator keeps a minus from being typed, but setText() passes it by, so a negative
    // amount is taken as zero here.
    m_sale.setTender(tender, amount < Decimal(0) ? Decimal(0) : amount);
    // Points come back with their money.
    if (tender == Tender::Other3 && amount.isZero()) m_sale.set("usepoint", Decimal());
    count();
}

void PaymentWindow::count() {
    const Settings &settings = m_desk.shop.settings;
    // Change is negative as long as money is missing. With a total of 320, 100 paid gives -220,
    // shown as 尚欠金額 220; 500 paid gives 180, shown as 找零金額 180.
    const Decimal paid = m_sale.tendered(), change = paid - m_sale.total();
    m_sums->setText(
        "銷貨總計 " + amountText(settings, m_sale.amount()) + "　稅金 " + amountText(settings, m_sale.tax()) +
        (m_serviceCharge.isZero() ? QString() : "　服務費用 " + amountText(settings, m_serviceCharge)));
    m_sale.set("retcash", change);
    m_due->setText(amountText(settings, m_sale.total()));
    m_paid->setText(amountText(settings, paid));
    m_changeCaption->setText(change < Decimal(0) ? "尚欠金額" : "找零金額");
    m_change->setText(amountText(settings, change.abs()));
    // Each call starts the 300 ms over, so digits typed quickly reach the customer as one amount.
    m_pause.start();
}

void PaymentWindow::showCustomer() {
    const std::pair shown{m_sale.total(), m_sale.tendered()};
    // Spares the display a repeat, for example when the timer runs out after done() has already
    // sent the amounts.
    if (shown == m_shown) return;
    m_shown = shown;
    m_display.paid(shown.first, shown.second);
}

void PaymentWindow::done(int result) {
    // accept() and reject() both end here. The pause may still be running, and the customer should
    // see the final amounts.
    showCustomer();
    QDialog::done(result);
}

/// A scanned carrier is meant for this sale. Other scans are missed, and only counted here.
void PaymentWindow::customEvent(QEvent *event) {
    if (event->type() == ScanEvent::type) {
        const auto *scan = static_cast<ScanEvent *>(event);
        // Another code is left without accept() and takeBack(). The count rises only when a
        // MissedScanEvent comes.
        if (!m_desk.shop.settings.on(S::einv_enabled) || !isCarrier(scan->code)) return;
        event->accept();
        scan->takeBack();
        m_sale.set("carryid", scan->code);
        invoiceForCarrier();
    }
    if (event->type() != MissedScanEvent::type) return;
    m_missed->setText(missedScansText(++m_missedScans));
    m_missed->show();
}

void PaymentWindow::clear() {
    // Each field that had text runs take() and so sets its tender to zero in the sale.
    for (const auto &[tender, field] : m_fields) field->clear();
    m_cardNumber->clear();
    // Set here as well, because a field that is already empty emits no textChanged and take()
    // wouldn't give the points back.
    m_sale.set("usepoint", Decimal());
}

/// The customer pays with points. Their window tells what they are worth.
void PaymentWindow::redeemPoints(QLineEdit *field) {
    if (!m_desk.shop.settings.is(S::pts_redeem_mode, '1')) {
        m_desk.shop.messages.msgbox("S 扣點方式不為結帳點數換算，故無法使用此功能");
    } else if (const auto worth = m_desk.with(m_sale).open("getusepoint")) {
        field->setText(worth->number().text());
    }
}

/// The buyer's carrier or a donation code, in place of the invoice on paper.
void PaymentWindow::enterCarrier() {
    // The answer of the window isn't looked at: what it left in the sale decides in
    // invoiceForCarrier().
    m_desk.with(m_sale).open("loveadd");
    invoiceForCarrier();
}

void PaymentWindow::invoiceForCarrier() {
    // Only ever turns printing on. togglePrinting() asks for the permission, so without it the
    // choice stays as it was.
    if (!m_printsInvoice && (m_sale["donamark"].on() || !m_sale["carryid"].isBlank())) togglePrinting();
}

// Gives the first reason against closing the sale, or an empty string. The order matters: a
// shortfall is told before paymentRefusal() is asked, and the limit on change is tested on a sum
// that covers the total.
QString PaymentWindow::problem() const {
    const QString tooMuch = "S 數量或金額太大,請重新輸入";
    if (m_sale.tendered() >= 100'000'000) return tooMuch;
    if (m_sale.tendered() < m_sale.total()) return "S 結帳金額小於應收總計";
    if (const auto refused = paymentRefusal(m_desk.shop, m_sale.header())) return *refused;
    // Nobody gets so much change: a barcode has landed among the digits.
    if (m_sale.tendered() >= std::max(Decimal(), m_sale.total()) + 10'000) return tooMuch;
    // The sale was already checked for the first choice, so only a different one needs the check;
    // switching twice leads back to it.
    if (m_printsInvoice != m_printedAtFirst)
        if (const auto refused = checkoutRefusal(m_desk.shop, m_sale, m_printsInvoice)) return *refused;
    return {};
}

void PaymentWindow::confirm() {
    log("Scmdbtn13", "payf結帳_S");
    if (const QString refused = problem(); !refused.isEmpty()) {
        m_desk.shop.messages.msgbox(refused);
        // The next amount typed replaces the wrong one. A banknote is added to what was too little.
        if (auto *field = qobject_cast<QLineEdit *>(focusWidget())) enterAnew(field);
        // Overrides the flag that enterAnew() has just set. With 300 typed for a total of 320, the
        // key +50 makes 350; after an amount that was too large it starts from zero. Typed digits
        // replace the selected text in both cases.
        m_entersAnew = m_sale.tendered() >= m_sale.total();
        return;
    }
    // The total comes first, then the tenders in this fixed order, which isn't that of the rows on
    // screen. A total of 320 paid with a note of 500 is logged as 320/500/0/0/0/0/0/0/0/0.
    QStringList amounts{m_sale.total().text(0)};
    for (Tender each : {Tender::Cash, Tender::Discount, Tender::Card, Tender::Voucher, Tender::PrepaidCard,
                        Tender::Other1, Tender::Other2, Tender::Other3, Tender::Account})
        amounts << m_sale.tender(each).text(0);
    log("Scmdbtn13", "payf結帳_E", amounts.join(u'/'));
    m_sale.set("cardtype", m_cardKind->checkedId());
    if (m_sale.tender(Tender::Card).isZero()) m_sale.set("crdno", ""); // of a card that wasn't used after all
    accept();
}

void PaymentWindow::payCash() {
    if (!mayUse(m_desk.shop.session, m_desk.shop.messages, Guarded::Cash)) return;
    log("Scmdbtn6", "payf點現金");
    for (const auto &[tender, field] : m_fields) {
        if (tender != Tender::Cash) continue;
        // What the other tenders leave open, whatever is in the cash field: a total of 1000 with
        // 600 by card gives 400.
        const Decimal due = m_sale.total() - m_sale.tendered() + m_sale.tender(Tender::Cash);
        // Cash that is switched off matters only if something is left to pay; otherwise the sale
        // goes on to confirm().
        if (due > 0 && !field->isEnabled()) {
            m_desk.shop.messages.msgbox("S 不收現金,請選擇其它付款方式");
            return;
        }
        // The banknote that was typed before stays, so that its change is told.
        if (due <= 0 || m_sale.tender(Tender::Cash) < due) field->setText(due > 0 ? due.text() : QString());
    }
    confirm();
}

void PaymentWindow::reject() {
    clear();
    // Comes after clear(), during which count() puts the whole total into "retcash" as a negative
    // change.
    m_sale.set("retcash", Decimal(0));
    QDialog::reject();
}

/// A sale without invoice is zero-rated where the installation says so.
void PaymentWindow::togglePrinting() {
    if (!mayUse(m_desk.shop.session, m_desk.shop.messages, Guarded::PrintInvoice)) return;
    m_printsInvoice = !m_printsInvoice;
    m_printKey->setText(m_printsInvoice ? "要印發票" : "不印發票");
    if (!m_desk.shop.settings.is(S::pos_noinvoice_tax, '0')) return;
    // Printing again doesn't restore a remembered tax kind but derives it anew: Included if the
    // sale lists its tax, else the shop's default.
    m_sale.setTaxKind(!m_printsInvoice    ? TaxKind::Zero
                      : m_sale.listsTax() ? TaxKind::Included
                                          : defaultTaxKind(m_desk.shop.settings));
    // The tax kind can change the total, and with it what is due and the change. The amounts typed
    // so far stay.
    count();
}

void PaymentWindow::openDrawer() {
    if (!mayUse(m_desk.shop.session, m_desk.shop.messages, Guarded::Drawer)) return;
    // Logged before the drawer is asked to open, so an attempt that fails is on record too.
    log("Scmdbtn12", "payf開錢櫃");
    openDrawerByKey(m_desk.shop);
}
