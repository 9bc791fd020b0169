#include "home/first_start.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/theme.h"
#include "trade/sample/sample.h"
#include <QCheckBox>
#include <QLabel>

namespace {
std::vector<FormField> fields() {
    using namespace field;
    return {text("帳號", "account").width(10).span(12), secret("密碼", "password").span(12),
            secret("再輸入一次", "again").span(12)};
}

class FirstStart : public Dialog {
public:
    explicit FirstStart(const Desk &desk)
        : Dialog(desk, "firststart", "歡迎使用 zaradido")
        , m_shop(desk.shop)
        , m_form(new Form(desk.under(this), fields()))
        , m_sample(new QCheckBox("載入範例 (商品、客戶、員工及五週的虛構交易)")) {
        auto *advice =
            theme::label("請設定第一個帳號。建立員工帳號之前，以此帳號登入前檯與後檯。", "caption");
        advice->setWordWrap(true);
        add(advice);
        add(m_form)->setState(Editing::Adding);
        const bool empty = !m_shop.store.readOne("SELECT id FROM goods LIMIT 1");
        m_sample->setChecked(empty);
        m_sample->setVisible(empty);
        add(m_sample);
        buttons->stretch();
        buttons->add("離開", "Quit", [this] { reject(); });
        buttons->addMain("開始使用", "Start", [this] { finish(); });
        setMinimumWidth(theme::px(480));
    }
    bool ask() { return Dialog::ask(m_form); }

private:
    void finish() try {
        const QString password = m_form->value("password").text();
        if (password != m_form->value("again").text()) {
            m_form->setValue("again", "");
            m_form->focusOn("again");
            throw Refusal("W兩次輸入的密碼不同,請重新輸入");
        }
        createFirstAccount(m_shop.settings, m_form->value("account").text(), password);
        if (m_sample->isChecked()) loadSampleWithHistory(m_shop);
        accept();
    } catch (const std::exception &problem) {
        tellProblem(m_shop.messages, &m_shop.log, problem);
    }

    Shop &m_shop;
    Form *m_form;
    QCheckBox *m_sample;
};
}

bool setUpFirstAccount(const Desk &desk) { return FirstStart(desk).ask(); }
