/*
 * Offers one dialog with two uses: choosing another invoice book, or correcting which number the
 * current book issued last. The mode decides the third field and, on confirming, whether
 * InvoiceBooks::use or InvoiceBooks::adjust does the work. The picker for choosing a book is
 * registered here too, and lists only those whose clsmark is 0.
 */
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/kinds/picker.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "trade/invoice/invoice_book.h"

namespace {
/// Switches to another book (mode "1"), or tells the book in use which of its numbers was issued last.
std::optional<Value> setBook(const Desk &desk, const Values &arguments) {
    // Any other mode, or no argument at all, means adjusting.
    const bool switches = !arguments.empty() && arguments[0].text() == "1";
    InvoiceBooks books(desk.shop);
    const Row book = books.current();
    Dialog dialog(desk, "recpseqset", "發票購買序號參數設定");

    using namespace field;
    const auto now = [](const char *caption, const char *column) {
        return text(caption, column).width(10).readOnly().span(12);
    };
    std::vector<FormField> fields{now("目前購買序號", "now"), now("目前發票序號", "issued")};
    if (switches)
        fields.push_back(lookup("發票購買序號", "tradeno", "lookrecpseq", "recpseq")
                             .byTouch()
                             .searches("seekrecpseq")
                             .span(12));
    else
        fields.push_back(text("調整使用發票", "count").width(8).span(12));
    auto *form = dialog.add(new Form(dialog.desk, fields));
    // There may be no current book, and then both read-only fields stay empty. A book with clsmark
    // set shows its key but no issued number.
    if (book) {
        form->setValue("now", book["tradeno"]);
        if (!book["clsmark"].on())
            form->setValue("issued", book["rphead2"].text() + book["nowcount2"].text());
    }
    form->setState(Editing::Changing);

    // The work runs inside attempt and accept comes last, so an exception or a declined question
    // skips it and leaves the dialog open for another try.
    const auto confirm = [&] {
        if (!form->check()) return;
        const QString key = switches ? form->value("tradeno").text() : QString();
        attempt(desk.shop, [&] {
            // The key is empty when adjusting, and also when switching without a book chosen. In
            // that second case the typed number is empty as well, and adjust receives an empty
            // text.
            if (key.isEmpty()) {
                const QString typed = switches ? QString() : form->value("count").text();
                const auto question = books.skipQuestion(book, typed);
                // Asked before adjust, so that declining leaves the book's counter as it was.
                if (question && !desk.shop.messages.ask(*question)) return;
                books.adjust(typed);
            } else {
                books.use(key);
                desk.shop.messages.msgbox("S系統參數更新完成,請關閉本系統,重新進入");
            }
            dialog.accept();
        });
    };
    dialog.add(new NumberPad, 1);
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", confirm);
    dialog.setMinimumWidth(theme::px(460));
    // The result of the dialog is not passed on. The opener gets no value whether the user
    // confirmed or cancelled, and has to read the book again to see a change.
    dialog.ask(form);
    return std::nullopt;
}

// The kind is the ending of the column names: "2" reads rphead2, init2 and final2. The track
// stands only before the first number, as in AB12345600 ~ 12345649.
QString range(const Row &book, const std::string &kind) {
    return book["rphead" + kind].text() + book["init" + kind].text() + " ~ " + book["final" + kind].text();
}
QString twoPart(const Shop &, const Row &book) { return range(book, "2"); }
QString threePart(const Shop &, const Row &book) { return range(book, "3"); }
}

void addBookSwitch(WindowTable &windows) {
    windows.add("recpseqset", setBook);
    addPicker(windows, {
                           .name = "lookrecpseq",
                           .title = "發票購買序號選擇視窗",
                           .key = "tradeno",
                           .columns = {{"序號", "tradeno", 10},
                                       {"建檔日期", "datadate", 11},
                                       {"發票月份(起)", "brecpmoth", 11},
                                       {"發票月份(終)", "erecpmoth", 11},
                                       {"二聯", "", 24, ListColumn::Plain, twoPart},
                                       {"三聯", "", 24, ListColumn::Plain, threePart}},
                           .rows =
                               [](const Desk &desk, const Values &) {
                                   // Read afresh at each opening, so a book closed in the meantime
                                   // is no longer offered.
                                   return desk.shop.store.read(
                                       "SELECT * FROM recpseq WHERE clsmark=0 ORDER BY tradeno");
                               },
                           .touch = PickerSpec::Double,
                       });
}
