/*
 * Rebuilds the stock quantities from the documents, or deletes documents up to a chosen day, with
 * or without carrying the stock forward. Both jobs run under withProgress(), which tells whether
 * the work was finished, and inside attempt(), which has a message ready for a failure. A deletion
 * starts from a row of purges and goes through fixed steps: the form is checked, the day is
 * checked, the documents are counted, the user is asked, and only then is anything purged.
 */
#include "core/attempt.h"
#include "core/format.h"
#include "core/maintenance.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include "trade/inventory/carry_forward.h"
#include "trade/inventory/movements.h"
#include <QFrame>
#include <QGridLayout>
#include <QLabel>
#include <QPushButton>

using theme::px;

namespace {
std::optional<Value> showRebuild(const Desk &desk, const Values &) {
    Shop &shop = desk.shop;
    Dialog dialog(desk, "chkqty", "重新計算庫存數");
    dialog.add(
        theme::label("依所有進貨、銷貨及盤點單據重算每個貨品的庫存。\n計算期間,其他工作站的存檔會稍候。"));
    // The callbacks hold references to the dialog and to each other, so ask() must be called
    // before this function returns.
    const auto rebuild = [&] {
        const auto work = [&](const Going &going) { return rebuildStock(shop.store, shop.settings, going); };
        // Completion is announced only when withProgress() answers true, so a stopped rebuild
        // doesn't claim success.
        if (withProgress(&dialog, "重新計算庫存,請耐心等待..", work)) shop.messages.msgbox("S 更新完成");
    };
    dialog.buttons->stretch();
    dialog.buttons->addLeave("結束", "Close");
    dialog.buttons
        ->addMain("重新計算庫存", "Rebuild stock", [&] { attempt(shop, rebuild, "S存檔不成功,請重存!"); })
        ->setObjectName("rebuild");
    dialog.ask();
    return std::nullopt;
}

struct Action {
    Purge purge;
    const char *name, *caption, *note, *question;
};
// Each row makes one button with its note, in this order. A further kind of purge needs a row
// here, and run() takes the kind from it.
constexpr Action purges[] = {
    {Purge::Purchases, "purchases", "進貨刪除", "資料刪除後,止日前的進貨單及進退單資料會清除",
     "N是否做進貨資料刪除處理(Y/N)?"},
    {Purge::Sales, "sales", "銷貨刪除", "資料刪除後,止日前的銷貨單及銷退單資料會清除",
     "N是否做銷貨單資料刪除(Y/N)?"},
    {Purge::CarryForward, "carry", "執行結轉",
     "期初庫存會轉一張進貨單\n資料結轉後,止日前的進貨,進退,銷貨,銷退資料自動清除",
     "N是否做資料結轉處理(Y/N)?"},
};

/// The window stands in the place of the sign-in, and the program ends when it closes.
class CarryForwardWindow : public Dialog {
public:
    explicit CarryForwardWindow(const Desk &opener) : Dialog(opener, "clstran", "資料帳款庫存結轉精靈處理") {
        add(theme::label("說明:請先行做資料備份,再執行此功能"));
        form = add(new Form(desk, {field::date("結轉日期", "lastday").today().note("止")}));
        form->setState(Editing::Changing);
        auto *grid = new QGridLayout(add(theme::panel()));
        grid->setSpacing(px(12));
        grid->setColumnStretch(1, 1);
        for (const Action &action : purges) {
            auto *button = new QPushButton(action.caption);
            button->setObjectName(action.name);
            button->setAutoDefault(false); // Enter in the date deletes nothing
            button->setMinimumSize(px(120), px(48));
            // The reference to action stays valid after the loop, because it refers to an element
            // of purges, which lives as long as the program.
            connect(button, &QPushButton::clicked, this, [this, &action] {
                if (form->check())
                    attempt(
                        desk.shop, [&] { run(action); }, "W資料備份不成功,未刪除任何資料");
            });
            // Taken once, so that the button and its note share a row. Adding the button makes the
            // grid grow, and rowCount() would then give the next row.
            const int row = grid->rowCount();
            grid->addWidget(button, row, 0);
            grid->addWidget(theme::label(action.note), row, 1);
        }
        buttons->stretch();
        buttons->addLeave("結束作業", "End");
    }

    // Public because addStockUpkeep() passes it to ask().
    Form *form;

private:
    void run(const Action &action) {
        Shop &shop = desk.shop;
        // Read once, so that the check, the counts, the question and the deletion all go by the
        // same day.
        const QDate lastDay = form->value("lastday").date();
        // Stands outside the try below, so whatever it throws goes to attempt() and not to the
        // handler for InUse.
        checkPurge(shop, lastDay);
        // The arguments fill only the added line, not the text from purges. Warnings about unpaid
        // documents and unsent invoices follow only if their count isn't zero.
        QString question = action.question + QString("\n%1 止的 %2 張單據將刪除")
                                                 .arg(dateText(shop.settings, lastDay))
                                                 .arg(countPurged(shop.store, action.purge, lastDay));
        if (const qint64 unpaid = unpaidInPurge(shop.store, action.purge, lastDay))
            question += QString("\n其中有 %1 張單據尚未結清,將一併刪除").arg(unpaid);
        if (const qint64 unsent = unsentInPurge(shop, action.purge, lastDay))
            question += QString("\n其中有 %1 張電子發票尚未轉檔,刪除後無法再轉檔").arg(unsent);
        if (!shop.messages.ask(question)) return;
        try {
            const auto work = [&](const Going &going) {
                return purgeDocuments(shop, action.purge, lastDay, going);
            };
            // After a stopped run the window stays open, and no completion is announced.
            if (!withProgress(this, "庫存結算處理中.......", work)) return;
        } catch (const maintenance::InUse &refusal) {
            shop.messages.msgbox(refusal.text());
            return reject();
        }
        shop.messages.msgbox("S刪除完畢!請重新進入系統!");
        // Only the carry-forward closes the window here. After the other two it stays open, so
        // purchases and sales can be deleted one after the other.
        if (action.purge == Purge::CarryForward) accept();
    }
};
}

/// The two windows that work on all documents at once: the rebuild of the stock, and the carry-forward.
void addStockUpkeep(WindowTable &windows) {
    windows.add("chkqty", showRebuild);
    windows.add("clstran", [](const Desk &desk, const Values &) -> std::optional<Value> {
        // The answer is 1 however the window was closed, as the result of ask() isn't used.
        CarryForwardWindow window(desk);
        window.ask(window.form);
        return 1;
    });
}
