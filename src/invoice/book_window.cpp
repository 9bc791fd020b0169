/*
 * Shows the current invoice book at the till and lets the cashier buy, switch or adjust one.
 * Buying happens in a dialog of its own, where numbers are typed or fetched, checked, and handed
 * to InvoiceBooks::buy; success closes the whole window. Switching and adjusting open the
 * recpseqset window by name and then show the book again. The number of invoice pages of the open
 * sale travels from the window's arguments through BookWindow to the question asked before buying.
 */
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/form.h"
#include "framework/widgets/key.h"
#include "framework/widgets/number_pad.h"
#include "framework/widgets/theme.h"
#include "invoice/number_service.h"
#include <QGridLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

using namespace theme;

namespace {
/// Capitals and digits for the field that has the focus: a track is two letters, which no number pad has.
QWidget *makeKeys() {
    auto *pad = new NumberPad({"0", ""}, {}, {px(50), px(50)});
    pad->addErasers(3);
    // The letters stand seven to a row from column 4 on, to the right of the digits. A is at row
    // 0, column 4, H starts row 1, and Z, with index 25, lands at row 3, column 8.
    for (int i = 0; i < 26; ++i) {
        const QString letter = QChar('A' + i);
        pad->add(letter, i / 7, 4 + i % 7, [pad, letter] { pad->type(letter); });
    }
    return pad;
}

/// Records a new book, whose numbers are typed or asked for online, and puts it to use. False when the
/// cashier cancels. `pages`: how many numbers the open sale will take.
bool buyBook(const Desk &desk, int pages) {
    const Settings &settings = desk.shop.settings;
    Dialog dialog(desk, "recpadd", "購買設定");
    using namespace field;
    auto *form = dialog.add(
        new Form(dialog.desk, {text("字軌", "track").width(2).span(3), text("發票", "first").width(8).span(5),
                               text("~", "last").width(8).span(4)}));
    form->setState(Editing::Changing);
    // The cashier does not type the months: they come from InvoiceBooks and are only shown, so
    // that a wrong period is noticed before buying.
    const InvoicePeriod period = InvoiceBooks(desk.shop).now();
    QLabel *months = label("這一本用於 " + InvoicePeriod::month(period.first) + " ~ " +
                               InvoicePeriod::month(period.last) + " 的發票",
                           "caption");
    months->setObjectName("months");
    dialog.add(months);
    dialog.add(makeKeys());

    // Fetching is offered only if both settings are on. Without the button the numbers have to be
    // typed.
    if (settings.on(Setting::einv_enabled) && settings.on(Setting::einv_upload_channel))
        dialog.buttons
            ->add("取號", "Fetch",
                  [&] {
                      // The period is asked for again at the press instead of using the one worked
                      // out when the dialog opened. The numbers only fill the fields, where they
                      // can still be edited, and OK is needed to record them.
                      attempt(desk.shop, [&] {
                          const InvoiceNumbers numbers =
                              fetchNumbers(desk.shop.devices, settings.text(Setting::einv_platform_url),
                                           InvoiceBooks(desk.shop).now());
                          form->setValue("track", numbers.track);
                          form->setValue("first", numbers.first);
                          form->setValue("last", numbers.last);
                      });
                  })
            ->setObjectName("fetch");
    dialog.buttons->stretch();
    dialog.buttons->addLeave("取消", "Cancel");
    dialog.buttons->addMain("確定", "OK", [&] {
        attempt(desk.shop, [&] {
            const InvoiceNumbers typed{form->value("track").text(), form->value("first").text(),
                                       form->value("last").text()};
            // The ends are checked first, so that the question below comes only for numbers that
            // passed.
            InvoiceBooks::checkTypedEnds(typed.first, typed.last);
            InvoiceBooks books(desk.shop);
            // The number of pages the open sale needs goes into the decision whether to ask.
            // Declining returns before anything is bought and keeps the dialog open.
            const auto question = books.earlyQuestion(pages);
            if (question && !desk.shop.messages.ask(*question)) return;
            // The key of the new book comes back from buy and is shown to the cashier.
            const QString key = books.buy(typed);
            desk.shop.messages.msgbox("S新增購買發票序號:" + key);
            dialog.accept();
        });
    });
    return dialog.ask(form);
}

class BookWindow : public Dialog {
public:
    // Builds the window and shows the current book at once. The page count is kept because buying
    // needs it later.
    BookWindow(const Desk &opener, int pages) : Dialog(opener, "recpall", "發票管理視窗"), m_pages(pages) {
        auto *columns = new QHBoxLayout(add(panel()));
        columns->setContentsMargins(px(16), px(12), px(16), px(12));
        columns->setSpacing(px(20));
        // Five captions in one label face the five lines that showBook writes into the other. A
        // line added, removed or moved here needs the same change there.
        columns->addWidget(label("目前購買序號\n發票月份\n發票號碼\n下一張發票\n剩餘張數", "caption"));
        m_book = label({});
        m_book->setObjectName("book");
        columns->addWidget(m_book, 1);
        const auto named = [](QPushButton *button, const char *name) { button->setObjectName(name); };
        named(buttons->add("更換發票", "Switch", [this] { setBook("1"); }), "Scmdbtn3");
        named(buttons->add("調整發票", "Adjust", [this] { setBook("2"); }), "Scmdbtn4");
        buttons->stretch();
        named(buttons->addLeave("取消", "Cancel"), "Scmdbtn2");
        QPushButton *buying = buttons->addMain("購買設定", "Buy a book", [this] { buy(); });
        named(buying, "Scmdbtn1");
        // Buying has the focus, as it is the window's main action.
        buying->setFocus();
        // Must come after m_book is created, since showBook writes into it.
        showBook();
    }

private:
    // Reads the current book from the store each time, so it can be called again after any change.
    // The next number and the count left are those of the Roll kind, to match the two-part range
    // shown above them.
    void showBook() {
        const InvoiceBooks books(desk.shop);
        const Row book = books.current();
        // The four line breaks keep the text at five lines, so the label is as tall as with a
        // book.
        if (!book) return m_book->setText("尚未設定,請按購買設定\n\n\n\n");
        const auto text = [&](const char *field) { return book[field].text(); };
        m_book->setText(QStringList{text("tradeno"), text("brecpmoth") + " ~ " + text("erecpmoth"),
                                    text("rphead2") + text("init2") + " ~ " + text("final2"),
                                    books.next(InvoiceKind::Roll),
                                    QString::number(books.left(InvoiceKind::Roll))}
                            .join('\n'));
    }

    // A bought book closes this window too; after a cancel it stays open.
    void buy() {
        if (buyBook(desk, m_pages)) accept();
    }

    // The opened window returns no result, so the book is shown again whether or not it changed.
    void setBook(const char *mode) {
        desk.open("recpseqset", {mode});
        showBook();
    }

    const int m_pages; ///< of the open sale's invoice
    QLabel *m_book;
};
}

/// What the till does with invoice books. Anybody may: a used-up book stops the sales. The till names the tax
/// kind of the open sale and how many numbers its invoice takes.
void addBookWindow(WindowTable &windows) {
    // Both names open the same window. The page count is the second argument and counts as 0 if
    // the caller leaves it out.
    for (const char *name : {"recpall", "recpall2"})
        windows.add(name, [](const Desk &desk, const Values &arguments) -> std::optional<Value> {
            BookWindow(desk, arguments.size() > 1 ? int(arguments[1].integer()) : 0).ask();
            return std::nullopt;
        });
}
