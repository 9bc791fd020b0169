#include "framework/dialog.h"
#include "framework/finishwindow.h"
#include "framework/form.h"
#include "framework/numberpad.h"
#include "framework/picker.h"
#include "framework/theme.h"
#include "invoice/windows.h"
#include "trade/invoicebook.h"
#include <QLabel>

using namespace theme;

namespace {
/// Switches to another book (mode "1"), or tells the book in use which of its numbers was issued last.
std::optional<Value> setBook(const Desk &desk, const Values &arguments) {
    const bool switches = !arguments.empty() && arguments[0].text() == "1";
    InvoiceBooks books(desk.shop);
    const Row book = books.current();
    QDialog dialog(desk.parent);
    dialog.setObjectName("recpseqset");
    dialog.setWindowTitle("發票購買序號參數設定");

    using namespace field;
    const auto now = [](const char *caption, const char *column) {
        return text(caption, column).width(10).readOnly().span(12);
    };
    std::vector<FormField> fields{now("目前購買序號", "now"), now("目前發票序號", "issued")};
    if (switches)
        fields.push_back(lookup("發票購買序號", "tradeno", "lookrecpseq", "recpseq").span(12));
    else
        fields.push_back(text("調整使用發票", "count").width(8).span(12));
    auto *form = new Form(desk.under(&dialog), fields);
    if (book) {
        form->setValue("now", book["tradeno"]);
        if (!book["clsmark"].on())
            form->setValue("issued", book["rphead2"].text() + book["nowcount2"].text());
    }
    form->setState(Editing::Changing);

    const auto confirm = [&] {
        if (!form->check()) return;
        const QString key = switches ? form->value("tradeno").text() : QString();
        try {
            if (key.isEmpty()) {
                books.adjust(form->value("count").text());
            } else {
                books.use(key);
                desk.shop.messages.msgbox("S系統參數更新完成,請關閉本系統,重新進入");
            }
            dialog.accept();
        } catch (const Refusal &refusal) {
            desk.shop.messages.msgbox(refusal.text());
        }
    };
    auto *buttons = new ButtonRow;
    buttons->stretch();
    buttons->add("取消", "Cancel", [&] { dialog.reject(); });
    buttons->addMain("確定", "OK", confirm);

    auto *column = new QVBoxLayout(&dialog);
    column->setContentsMargins(px(16), px(14), px(16), px(16));
    column->setSpacing(px(12));
    column->addWidget(label(dialog.windowTitle(), "title"));
    column->addWidget(form);
    column->addWidget(new NumberPad, 1);
    column->addWidget(buttons);
    dialog.setMinimumWidth(px(460));
    finishWindow(desk, dialog);
    form->focusFirst();
    dialog.exec();
    return std::nullopt;
}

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
                                   return desk.shop.store.read(
                                       "SELECT * FROM recpseq WHERE clsmark=0 ORDER BY tradeno");
                               },
                           .touch = PickerSpec::Double,
                       });
}
