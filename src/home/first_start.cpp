/*
 * Asks for the first account in a dialog and creates it when both passwords agree. If the shop has
 * no goods, a second button also loads a sample once the account is made. The dialog is accepted
 * only after these steps have succeeded; a failure is told while it stays open.
 */
#include "home/first_start.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/theme.h"
#include "trade/sample/sample.h"
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScopeGuard>

namespace {
std::vector<FormField> fields() {
    using namespace field;
    return {text("帳號", "account").width(10).span(12), secret("密碼", "password").span(12),
            secret("再輸入一次", "again").span(12)};
}

constexpr auto aboutSample = "範例有商品、客戶、員工及五週的虛構交易。";

class FirstStart : public Dialog {
public:
    explicit FirstStart(const Desk &desk)
        : Dialog(desk, "firststart", "歡迎使用 zaradido")
        , m_shop(desk.shop)
        , m_form(new Form(desk.under(this), fields())) {
        auto *advice =
            theme::label("請設定第一個帳號。建立員工帳號之前，以此帳號登入前檯與後檯。", "caption");
        advice->setWordWrap(true);
        add(advice);
        add(m_form)->setState(Editing::Adding);
        // One row of goods is enough to withdraw the sample: then m_sample stays null and there is
        // just one way to start, which Enter may press.
        const bool empty = !m_shop.store.readOne("SELECT id FROM goods LIMIT 1");
        if (empty) add(m_sample = theme::label(aboutSample, "caption"));
        buttons->stretch();
        buttons->addLeave("離開", "Quit");
        if (empty) buttons->add("試用範例", "Try the sample", [this] { start(true); });
        m_start = buttons->addMain(empty ? "從空的店開始" : "開始使用", "Start", [this] { start(false); });
        m_start->setDefault(!empty);
        setMinimumWidth(theme::px(480));
    }
    bool ask() { return Dialog::ask(m_form); }

protected:
    /// Enter behind the last field presses nothing while there is a choice.
    void keyPressEvent(QKeyEvent *event) override {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (enter && !m_start->isDefault()) return m_start->setFocus(Qt::TabFocusReason);
        Dialog::keyPressEvent(event);
    }

private:
    void start(bool withSample) try {
        const QString password = m_form->value("password").text();
        if (password != m_form->value("again").text()) {
            m_form->setValue("again", "");
            m_form->focusOn("again");
            // Caught by this method's own handler, which tells it and leaves the dialog open with
            // the second password emptied.
            throw Refusal("W兩次輸入的密碼不同,請重新輸入");
        }
        createFirstAccount(m_shop.settings, m_form->value("account").text(), password);
        // The account comes first, so it exists already if loading the sample fails.
        if (withSample) loadSample();
        accept();
    } catch (const std::exception &problem) {
        tellProblem(m_shop.messages, &m_shop.log, problem);
    }

    /// It takes some seconds.
    void loadSample() {
        // Only the sample button leads here, and it exists only together with m_sample, so the
        // pointer isn't null.
        m_sample->setText("正在載入範例，請稍候…");
        const auto done = qScopeGuard([this] { m_sample->setText(aboutSample); });
        // Lets the new text be painted before the long work blocks the window. User input is held
        // back, since another click could start the work a second time.
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        loadSampleWithHistory(m_shop);
    }

    Shop &m_shop;
    Form *m_form;
    QLabel *m_sample = nullptr;
    QPushButton *m_start;
};
}

bool setUpFirstAccount(const Desk &desk) { return FirstStart(desk).ask(); }
