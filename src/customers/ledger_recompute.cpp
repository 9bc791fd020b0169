/*
 * Sets up two windows that recompute a stored customer balance, one for points and one for
 * prepayments, over a range of customer codes. Both run through one dialog: its main button starts
 * the work inside attempt, withProgress runs it and hands back whether it got through, and a
 * message reports the outcome.
 */
#include "core/attempt.h"
#include "framework/forms/criteria.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/theme.h"
#include "trade/customers/ledger.h"

namespace {
struct Recompute {
    Balance balance;
    const char *name, *title, *button, *done;
};

void ask(const Desk &desk, const Recompute &kind) {
    Dialog dialog(desk, kind.name, kind.title);
    Criterion range = criterion::customerCodes(nullptr);
    for (FormField &end : range.fields) end = end.width(10).anyCode().byTouch();
    auto *form = dialog.add(new Form(dialog.desk, range.fields));
    form->setState(Editing::Changing);
    form->setMinimumWidth(theme::px(560));
    // The codes are read from the form when the work runs, so each press of the button takes the
    // range as it then stands.
    const auto recompute = [&](const Going &going) {
        return recomputeBalances(desk.shop.store, kind.balance, form->value("xbctmno").text(),
                                 form->value("xectmno").text(), going);
    };
    const auto run = [&] {
        const bool through = withProgress(&dialog, kind.title, recompute);
        // A false result is reported as stopped with no balance changed, so recomputeBalances must
        // leave nothing half written when it is stopped.
        desk.shop.messages.msgbox(through ? kind.done : "S已停止,餘額均未變更");
    };
    dialog.buttons->stretch();
    dialog.buttons->addLeave("結束", "Close");
    dialog.buttons->addMain(kind.button, "Recompute",
                            [&] { attempt(desk.shop, run, "S存檔不成功!請重存!(0)"); });
    dialog.ask(form);
}
}

/// The windows that set the balances of customers to what their documents and sales add up to.
void addLedgerRecomputes(WindowTable &windows) {
    // The window keeps its own copy of kind, since this list is gone by the time it opens.
    for (const Recompute &kind :
         {Recompute{Balance::Points, "chkctmpoint", "客戶點數檢核計算", "點數計算", "S檢核完畢!"},
          Recompute{Balance::Prepaid, "chkpreout", "預收檢核處理", "開始檢核", "S存檔完畢!"}})
        windows.add(kind.name, [kind](const Desk &desk, const Values &) -> std::optional<Value> {
            ask(desk, kind);
            return std::nullopt;
        });
}
