/*
 * Edits the quantity, price and remark of one sale line, as a panel or in a window of its own. The
 * editor holds a copy of the line as it was and leaves the sale alone while someone types; apply()
 * finds the line again by its key and writes the three values in one call. confirm() ends with
 * finished(), which the window turns into accept(). A scan in the window also goes through
 * apply(), and editLine() then hands the scanned code to its caller.
 */
#include "pos/line_editor.h"
#include "core/attempt.h"
#include "core/format.h"
#include "framework/forms/dialog.h"
#include "framework/forms/text_rules.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_care.h"
#include "pos/sale_scripts.h"
#include "schema/schema.h"
#include "trade/sale/line_changes.h"
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>

using namespace theme;

LineEditor::LineEditor(const Desk &desk, Sale &sale, int line, bool calculates)
    : SalesPanel("qtyset")
    , m_desk(desk)
    , m_sale(sale)
    , m_line(sale.line(line)) {
    const SaleRules &rules = sale.rules();
    auto *grid = new QGridLayout(this);
    grid->setContentsMargins(px(10), px(6), px(10), px(8));
    grid->setSpacing(px(6));

    auto *goods =
        label(m_line.name() + "  X " + quantityText(desk.shop.settings, m_line.quantity()), "section");
    goods->setObjectName("Stextbox3");
    m_amount = label({});
    m_amount->setObjectName("Stextbox2");
    m_amount->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    grid->addWidget(goods, 0, 0, 1, 4);
    grid->addWidget(m_amount, 0, 4, 1, 2);

    m_quantity = addField("Stextbox4", m_line.quantity().text(rules.quantityDecimals));
    m_price = addField("Stextbox1", m_line.price().text(rules.priceDecimals));
    m_remark = addField("Stextbox7", m_line.remark());
    m_remark->setInputMethodHints({}); // it may be Chinese
    // The limit is the width of the column "rem" in the schema, so a change of the schema reaches
    // this field by itself.
    limitText(*m_remark, desk.shop.messages, schema::tableNamed("opitem").field("rem")->width, false);
    grid->addWidget(label("數量", "caption"), 1, 0);
    grid->addWidget(m_quantity, 1, 1);
    grid->addWidget(label("單價", "caption"), 1, 2);
    grid->addWidget(m_price, 1, 3);
    grid->addWidget(makeKey("Scmdbtn1", "取消", "Alt+S", Key::Plain, [this] { emit finished(); }), 1, 4);
    grid->addWidget(makeKey("Scmdbtn2", "確定", "Alt+R", Key::Second, [this] { confirm(); }), 1, 5);
    if (calculates)
        grid->addWidget(makeKey("Scmdbtn9", "計算", "Alt+T", Key::Plain, [this] { calculate(); }), 2, 5);
    if (desk.shop.settings.on(Setting::pos_line_remark)) {
        grid->addWidget(label("備註", "caption"), 2, 0);
        // The remark spans columns 1 to 3 with the key 計算, which leaves column 4 to the keyboard
        // key. Without it the span is 1 to 4 and the keyboard key moves to column 5.
        grid->addWidget(m_remark, 2, 1, 1, calculates ? 3 : 4);
        grid->addWidget(makeKeyboardKey("keyboard", desk.shop, [this] { m_remark->setFocus(); }), 2,
                        calculates ? 4 : 5);
    } else {
        // Hidden, but still holding the old remark: apply() reads this field in either case and
        // would otherwise wipe the remark.
        m_remark->hide();
    }
    for (const auto &[column, share] : {std::pair{1, 3}, {3, 3}, {4, 2}, {5, 2}})
        grid->setColumnStretch(column, share);
    for (QLineEdit *field : {m_quantity, m_price}) {
        field->setProperty("figure", true);
        connect(field, &QLineEdit::textChanged, this, &LineEditor::showAmount);
    }
    // The texts were set before textChanged was connected, so the first amount has to be asked
    // for.
    showAmount();
}

QLineEdit *LineEditor::addField(const char *name, const QString &text) {
    auto *field = new QLineEdit(text, this);
    field->setObjectName(name);
    field->setProperty("touch", true);
    field->setInputMethodHints(Qt::ImhLatinOnly);
    field->installEventFilter(this);
    return field;
}

/// What nobody touched, or emptied, keeps its old value with the decimals that aren't shown.
static Decimal typed(const QLineEdit *field, Decimal old, int decimals) {
    // With two decimals, 1.234 stands in the field as 1.23. Left like that it stays 1.234; typed
    // as 1.24 it becomes 1.24.
    const QString text = field->text().trimmed();
    return text.isEmpty() || text == old.text(decimals) ? old : typedNumber(text, decimals);
}

bool LineEditor::apply() {
    const SaleRules &rules = m_sale.rules();
    // The index given at the start may have moved since, but the key still finds the line. A line
    // that is gone leaves nothing to change, and true lets the editor close.
    const int line = m_sale.lineWithKey(m_line.key());
    if (line < 0) return true;
    return attempt(m_desk.shop, [&] {
        changeLine(m_sale, line, typed(m_quantity, m_line.quantity(), rules.quantityDecimals),
                   typed(m_price, m_line.price(), rules.priceDecimals), m_remark->text().trimmed());
    });
}

void LineEditor::confirm() {
    if (apply())
        emit finished();
    else
        focusFirst();
}

// Fills the fields only; the sale changes when the line is confirmed. Both are set after the
// script has returned, so an exception from it leaves them as they were. The new quantity also
// refreshes the amount through textChanged.
void LineEditor::calculate() {
    attempt(m_desk.shop, [this] {
        const RemarkCalculation result = getremcalc(m_desk.shop, m_remark->text(), m_line.code());
        m_quantity->setText(result.quantity.text());
        m_remark->setText(result.remark);
    });
}

void LineEditor::focusFirst() {
    m_quantity->setFocus();
    m_quantity->selectAll();
}

// Runs at each change of the text, so a field that doesn't parse at the moment counts with its old
// value. The overflow is caught here because an exception must not leave a slot that Qt calls.
void LineEditor::showAmount() try {
    const auto value = [](const QLineEdit *field, Decimal old) {
        return Decimal::parse(field->text()).value_or(old);
    };
    const Decimal amount = value(m_quantity, m_line.quantity()) * value(m_price, m_line.price());
    m_amount->setText("總價 " + amountText(m_desk.shop.settings, amount));
} catch (const std::overflow_error &) { // told when it is entered
    m_amount->clear();
}

void LineEditor::pressEnter() {
    if (m_quantity->hasFocus()) {
        m_price->setFocus();
        // The selection lets the first digit typed replace the old price.
        m_price->selectAll();
    } else if (m_price->hasFocus() && m_remark->isVisible()) {
        m_remark->setFocus();
    } else {
        // Reached from the remark, and from the price when the remark is hidden.
        confirm();
    }
}

bool LineEditor::eventFilter(QObject *watched, QEvent *event) {
    QLineEdit *figure = watched == m_quantity ? m_quantity : watched == m_price ? m_price : nullptr;
    if (figure && event->type() == QEvent::FocusIn)
        emit entered(figure == m_quantity ? "修改數量" : "修改單價");
    // The event is only watched: the field must still get its focus.
    return QFrame::eventFilter(watched, event);
}

namespace {
class LineWindow : public Dialog {
public:
    LineWindow(const Desk &opener, Sale &sale, int line, bool calculates)
        : Dialog(opener, "qtyset2", "修改項次")
        , m_editor(add(new LineEditor(desk, sale, line, calculates))) {
        add(new NumberPad, 1);
        connect(m_editor, &LineEditor::finished, this, &QDialog::accept);
        m_editor->ownHotKeys();
        m_editor->focusFirst();
    }
    QString scanned;

protected:
    void customEvent(QEvent *event) override {
        if (event->type() != ScanEvent::type) return;
        const auto *scan = static_cast<ScanEvent *>(event);
        event->accept();
        scan->takeBack();
        // A refused change keeps the window open with the scan reported as missed, so the code
        // isn't handed on.
        if (!m_editor->apply()) return tellMissedScan(this, scan->code);
        scanned = scan->code;
        accept();
    }

private:
    LineEditor *m_editor;
};
}

QString editLine(const Desk &desk, Sale &sale, int line, bool calculates) {
    LineWindow window(desk, sale, line, calculates);
    window.ask();
    // Empty when the window closed without a scan.
    return window.scanned;
}
