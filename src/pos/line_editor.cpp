#include "pos/line_editor.h"
#include "core/attempt.h"
#include "core/format.h"
#include "framework/forms/dialog.h"
#include "framework/widgets/key.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "framework/widgets/window_care.h"
#include "trade/line_changes.h"
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>

using namespace theme;

LineEditor::LineEditor(const Desk &desk, Sale &sale, int line)
    : m_desk(desk)
    , m_sale(sale)
    , m_line(sale.line(line)) {
    setObjectName("qtyset");
    setProperty("panel", true);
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
    m_remark->setMaxLength(40);
    grid->addWidget(label("數量", "caption"), 1, 0);
    grid->addWidget(m_quantity, 1, 1);
    grid->addWidget(label("單價", "caption"), 1, 2);
    grid->addWidget(m_price, 1, 3);
    const auto addKey = [&](const char *name, const char *caption, Key::Look look, int column) {
        auto *key = new Key(QString::fromUtf8(caption), {}, look);
        key->setObjectName(name);
        key->setFixedSize(px(72), px(46));
        grid->addWidget(key, 1, column);
        return key;
    };
    connect(addKey("Scmdbtn1", "取消", Key::Plain, 4), &Key::clicked, this, &LineEditor::finished);
    connect(addKey("Scmdbtn2", "確定", Key::Second, 5), &Key::clicked, this, &LineEditor::confirm);
    if (desk.shop.settings.on(Setting::pos_line_remark)) {
        grid->addWidget(label("備註", "caption"), 2, 0);
        grid->addWidget(m_remark, 2, 1, 1, 5);
    } else {
        m_remark->hide();
    }
    for (QLineEdit *field : {m_quantity, m_price})
        connect(field, &QLineEdit::textChanged, this, &LineEditor::showAmount);
    showAmount();
}

QLineEdit *LineEditor::addField(const char *name, const QString &text) {
    auto *field = new QLineEdit(text, this);
    field->setObjectName(name);
    field->setProperty("touch", true);
    field->installEventFilter(this);
    return field;
}

/// The old value where nothing is typed. Throws Refusal for a text that is no number.
static Decimal typed(const QLineEdit *field, Decimal old, int decimals) {
    const QString text = field->text().trimmed();
    if (text.isEmpty()) return old;
    const auto number = Decimal::parse(text);
    if (!number) throw Refusal("S 請輸入數字");
    // What nobody touched keeps the decimals that aren't shown.
    return text == old.text(decimals) ? old : number->rounded(decimals);
}

bool LineEditor::apply() {
    const SaleRules &rules = m_sale.rules();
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

void LineEditor::focusFirst() {
    m_quantity->setFocus();
    m_quantity->selectAll();
}

void LineEditor::showAmount() try {
    const auto value = [](const QLineEdit *field, Decimal old) {
        return Decimal::parse(field->text()).value_or(old);
    };
    const Decimal amount = value(m_quantity, m_line.quantity()) * value(m_price, m_line.price());
    m_amount->setText("總價 " + amountText(m_desk.shop.settings, amount));
} catch (const std::overflow_error &) { // told when it is entered
    m_amount->clear();
}

void LineEditor::keyPressEvent(QKeyEvent *event) {
    switch (event->key()) {
    case Qt::Key_Escape: emit finished(); break;
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (m_quantity->hasFocus()) {
            m_price->setFocus();
            m_price->selectAll();
        } else if (m_price->hasFocus() && m_remark->isVisible()) {
            m_remark->setFocus();
        } else {
            confirm();
        }
        break;
    default: QFrame::keyPressEvent(event);
    }
}

bool LineEditor::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::FocusIn && watched != m_remark)
        emit entered(watched == m_quantity ? "修改數量" : "修改單價");
    return QFrame::eventFilter(watched, event);
}

namespace {
class LineWindow : public Dialog {
public:
    LineWindow(const Desk &opener, Sale &sale, int line)
        : Dialog(opener, "qtyset2", "修改項次")
        , m_editor(add(new LineEditor(desk, sale, line))) {
        add(new NumberPad, 1);
        connect(m_editor, &LineEditor::finished, this, &QDialog::accept);
        m_editor->focusFirst();
    }
    QString scanned;

protected:
    void customEvent(QEvent *event) override {
        if (event->type() != ScanEvent::type) return;
        const auto *scan = static_cast<ScanEvent *>(event);
        event->accept();
        scan->takeBack();
        if (!m_editor->apply()) return;
        scanned = scan->code;
        accept();
    }

private:
    LineEditor *m_editor;
};
}

QString editLine(const Desk &desk, Sale &sale, int line) {
    LineWindow window(desk, sale, line);
    window.ask();
    return window.scanned;
}
