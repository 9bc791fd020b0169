/*
 * Shows one form for the first account, with a tick box for the sample. finish() compares the
 * passwords, creates the account, loads the sample if ticked, and only then accepts; a standard
 * exception becomes a message, and the form stays open for another try. The caller gets true only
 * for an accepted dialog, so Quit and Escape both mean that the user gave up.
 */
#include "home/firststart.h"
#include "base/text.h"
#include "core/accounts.h"
#include "core/shop.h"
#include "framework/dialog.h"
#include "framework/theme.h"
#include "home/installation.h"
#include "trade/sample.h"
#include <QCheckBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>

namespace {
using theme::px;

class FirstStart : public QDialog {
public:
    explicit FirstStart(Shop &shop)
        : m_shop(shop)
        , m_sample(new QCheckBox("載入範例 (商品、客戶、員工、班別、發票本)")) {
        setWindowTitle("zaradido");
        setObjectName("firststart");
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(px(28), px(24), px(28), px(24));
        column->setSpacing(px(16));
        column->addWidget(theme::label("歡迎使用", "title"));
        auto *advice =
            theme::label("請設定第一個帳號。建立員工帳號之前，以此帳號登入前檯與後檯。", "caption");
        advice->setWordWrap(true);
        column->addWidget(advice);

        QFrame *panel = theme::panel();
        auto *form = new QFormLayout(panel);
        form->setContentsMargins(px(16), px(16), px(16), px(10));
        form->setSpacing(px(10));
        m_account = addField(form, "帳號", "account", 10);
        m_password = addField(form, "密碼", "password", 20);
        m_again = addField(form, "再輸入一次", "again", 20);
        m_password->setEchoMode(QLineEdit::Password);
        m_again->setEchoMode(QLineEdit::Password);
        const bool empty = !shop.store.readOne("SELECT id FROM goods LIMIT 1");
        // finish() reads just the tick and not whether the box can be seen, so with goods in the
        // store the box is unticked as well as hidden.
        m_sample->setChecked(empty);
        m_sample->setVisible(empty);
        form->addRow(m_sample);
        column->addWidget(panel);

        auto *buttons = new ButtonRow;
        buttons->stretch();
        buttons->add("離開", "Quit", [this] { reject(); });
        buttons->addMain("開始使用", "Start", [this] { finish(); });
        column->addWidget(buttons);
        setMinimumWidth(px(480));
    }

private:
    // addRow() hands the field to the form's panel, which deletes it; the pointer returned is only
    // borrowed.
    QLineEdit *addField(QFormLayout *form, const char *caption, const char *name, int length) {
        auto *field = new QLineEdit;
        field->setObjectName(name);
        field->setMaxLength(length);
        form->addRow(theme::label(caption, "caption"), field);
        return field;
    }

    void finish() try {
        if (m_password->text() != m_again->text()) {
            m_again->clear();
            m_again->setFocus();
            throw Refusal("W兩次輸入的密碼不同,請重新輸入");
        }
        createFirstAccount(m_shop.settings, m_account->text(), m_password->text());
        if (m_sample->isChecked()) loadSample(m_shop);
        accept();
    } catch (const Refusal &refusal) {
        // The text of a refusal already begins with its letter, as the W thrown above shows; the
        // next handler puts a W before texts that come without one.
        m_shop.messages.msgbox(refusal.text());
    } catch (const std::exception &problem) {
        m_shop.messages.msgbox("W" + QString::fromUtf8(problem.what()));
    }

    Shop &m_shop;
    QLineEdit *m_account, *m_password, *m_again;
    QCheckBox *m_sample;
};
}

bool setUpFirstAccount(Shop &shop) { return FirstStart(shop).exec() == QDialog::Accepted; }
