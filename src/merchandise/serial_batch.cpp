/*
 * Makes and stores the serial numbers for many units of one purchase or sale. The form holds the
 * document, the goods, the warranty date and the rule for counting; generate turns them into lines
 * of the grid, and save hands the lines, as they then stand, to storeSerials. A Side carries what
 * differs between purchase and sale, so one window class serves both. The buttons go through
 * step(), which starts an action only after form and grid have accepted their input.
 */
#include "core/accounts.h"
#include "core/attempt.h"
#include "framework/forms/line_grid.h"
#include "framework/kinds/picker.h"
#include "framework/widgets/theme.h"
#include "store/rows.h"
#include "trade/goods/serials.h"
#include <QKeyEvent>
#include <QPushButton>

using namespace field;

namespace {
/// What differs between the batch of a purchase and that of a sale.
struct Side {
    const SerialLink &link;
    const char *window, *word, *picker, *party, *goodsWindow;
};
const Side sides[] = {{byPurchase, "inpsnadd", "進貨", "seekinp", "廠商代號", "lookinpg"},
                      {bySale, "outpsnadd", "銷貨", "seekoutp", "客戶代號", "lookoutpg"}};

std::vector<FormField> fieldsOf(const Side &side) {
    FormField document = lookup("", "tradeno", side.picker, side.link.documents).anyCode().width(10).span(4);
    // Composed at run time to 進貨單號 or 銷貨單號, so it is set after lookup was given an empty caption.
    document.caption = side.word + QString("單號");
    const auto whole = [](const char *caption, const char *name) {
        // The upper limit still fits an int, to which generate narrows `position` and `digits`.
        return number(caption, name).width(9).between(0, 999'999'999);
    };
    return {document,
            lookup("產品代號", "goodno", "seekgood", "goods").width(20).span(4),
            date("保固止日", "wddate").span(4),
            text("起始序號", "first").width(40).opens("seekpdsn").keeping(),
            text("終止序號", "last").width(40).opens("seekpdsn").keeping(),
            whole("數　　量", "count"),
            options("", "down", {"遞增", "遞減"}).startingWith(0).span(8),
            section("第幾碼為流水號開頭"),
            whole("第", "position").note("碼 (請由右邊開始算)"),
            whole("取", "digits").note("位元")};
}

// The column for the party takes its field name from the link, so it shows the supplier of a
// purchase or the customer of a sale. generate must fill the row under that same name. The goods'
// name is looked up from `goodno`, so it follows a code that is changed in the line.
LinesSpec listOf(const Side &side) {
    return {
        .columns = {{number("項次", "line_no").readOnly(), 6},
                    {text("序號", "sno").width(40), 24},
                    {lookup("商品代號", "goodno", "seekgood", "goods").width(20), 16},
                    {text("商品名稱", "goodname").readOnly(), 28, lookedUp("goods", "goodname", "goodno")},
                    {text(side.party, side.link.party).width(10), 10}},
        .number = "line_no"};
}

class BatchWindow : public Dialog {
public:
    // Members are initialised in the order of their declaration, not of this list. `form` is
    // declared first and so is added to the dialog before the grid; moving the declarations would
    // change that order.
    BatchWindow(const Desk &opener, const Side &side)
        : Dialog(opener, side.window, QString("整批%1序號建立系統").arg(side.word))
        , form(add(new Form(desk, fieldsOf(side))))
        , m_side(side)
        , m_list(add(new LineGrid(desk, listOf(side)), 1)) {
        form->setState(Editing::Changing);
        m_list->setState(Editing::Changing);
        buttons->add("貨品明細代入", "Goods of the document", step(&BatchWindow::chooseGoods))
            ->setObjectName("goods");
        buttons->add("產生序號", "Generate", step(&BatchWindow::generate))->setObjectName("generate");
        buttons->stretch();
        buttons->addLeave("取　　消", "Cancel");
        QPushButton *save =
            buttons->addMain("序號存檔", "Save", step(&BatchWindow::save, "S存檔不成功,請重存!"));
        save->setObjectName("save");
        resize(theme::px(980), theme::px(720));
    }

    Form *const form;

protected:
    /// Enter after the last field makes the list; only the button saves it.
    void keyPressEvent(QKeyEvent *event) override {
        // Return and the keypad's Enter are kept from Dialog, so its own handling of them doesn't
        // run as well. Other keys go on to it.
        if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
            return Dialog::keyPressEvent(event);
        // step() only builds the function; the second pair of parentheses runs it, with the same
        // checks as the button.
        step (&BatchWindow::generate)();
    }

private:
    // Turns a method into an action for a button. If the form's check fails, the grid isn't asked
    // to finish. The method runs inside attempt, which is where the Refusals thrown by the steps
    // arrive; `failure` is handed to it along with the action.
    std::function<void()> step(void (BatchWindow::*run)(), const QString &failure = "W") {
        return [this, run, failure] {
            if (form->check() && m_list->finish())
                attempt(
                    desk.shop, [&] { (this->*run)(); }, failure);
        };
    }

    QString document() const { return form->value("tradeno").text(); }

    void generate() {
        const QString first = form->value("first").text().trimmed(),
                      last = form->value("last").text().trimmed();
        const SerialCount run{form->value("count").integer(), int(form->value("position").integer()),
                              int(form->value("digits").integer()), form->value("down").on()};
        // A count wins over an end. From A001 to A005 with a count of 0, the range between them is
        // made; with a count of 3, counting starts at A001 and the typed end is ignored, then
        // overwritten below.
        const bool range = run.count == 0 && !first.isEmpty() && !last.isEmpty();
        const QStringList serials = range ? serialsBetween(first, last) : countSerials(first, run);

        const char *party = m_side.link.party;
        // The pattern from which each line is copied: the lines differ only in their `sno`.
        Row unit = blankRow({"line_no", "sno", "goodno", "goodname", party});
        unit.set("goodno", form->value("goodno"));
        // A document that isn't in the store leaves the party blank and doesn't stop the list.
        if (const Row stored = desk.shop.store.find(m_side.link.documents, "tradeno", document()))
            unit.set(party, stored[party]);
        Rows units;
        for (const QString &serial : serials) units.emplace_back(unit).set("sno", serial);
        m_list->setLines(std::move(units));
        // Shows in the form where the run ended, which matters when it was made from a count.
        form->setValue("last", serials.last());
        // Thrown last, so the numbers that could be made stay in the grid: with a count of 10 and
        // 4 numbers found, 4 lines are shown before the message. A range has a count of 0 and so
        // doesn't get here.
        if (serials.size() < run.count) throw Refusal("S 序號無法繼續往下遞減");
    }

    void chooseGoods() {
        if (document().isEmpty())
            throw Refusal(QString("S %1單號未輸入,故無法選擇貨品明細代入").arg(m_side.word));
        // A table name can't be bound as a parameter, so it comes from the link, while the
        // document's number is bound. DISTINCT gives one row for goods that stand on several lines
        // of the document.
        Rows goods = desk.shop.store.read(
            QString("SELECT DISTINCT goodno FROM %1 WHERE tradeno=? ORDER BY goodno").arg(m_side.link.lines),
            {document()});
        // A document without lines ends quietly, with `goodno` as it was.
        if (goods.empty()) return;
        const auto column = [](const char *caption, const char *field, int letters) {
            return ListColumn{
                .caption = caption, .characters = letters, .text = lookedUp("goods", field, "goodno")};
        };
        const PickerSpec list{.name = m_side.goodsWindow,
                              .title = m_side.word + QString("商品明細瀏覽"),
                              .key = "goodno",
                              .columns = {{"商品代號", "goodno", 16},
                                          column("商品名稱", "goodname", 30),
                                          column("單位", "unit", 6),
                                          column("類　　別", "kindno", 12)},
                              .touch = PickerSpec::Double,
                              .cancel = PickerSpec::AnswersNothing};
        // No answer from the picker leaves the goods in the form unchanged.
        if (const auto code = pick(desk, list, std::move(goods))) form->setValue("goodno", *code);
    }

    void save() {
        Rows units = m_list->lines();
        // Lines without a serial number are dropped, and the shorter list goes back to the grid
        // before anything is stored. If storing then fails, the grid shows just the units that
        // were meant.
        std::erase_if(units, [](const Row &unit) { return unit["sno"].text().trimmed().isEmpty(); });
        m_list->setLines(units);
        if (units.empty()) throw Refusal("S 明細無資料");
        storeSerials(desk.shop, m_side.link, document(), form->value("wddate").date(), units);
        // Reached only when storeSerials didn't throw. With the grid empty, a second press ends in
        // the refusal above and doesn't store the same units again.
        m_list->setLines({});
        // Yes keeps the window open with the form as it is, ready for the next batch; no closes
        // it.
        if (!desk.shop.messages.ask("Y存檔完成,是否繼續")) accept();
    }

    const Side &m_side;
    LineGrid *const m_list;
};
}

/// 整批進貨 and 整批銷貨: the serial numbers of many units at once. Opened with the document's number.
void addSerialBatches(WindowTable &windows) {
    for (const Side &side : sides) {
        windows.mention(side.picker);
        // Captures the entry by reference, which holds because `sides` is static and outlives the
        // table's use of it. A copy made in the loop would be gone when the window opens.
        windows.add(side.window, [&side](const Desk &desk, const Values &arguments) -> std::optional<Value> {
            // Asked at each opening, since the session may differ from the one at registration.
            requireRight(desk.shop, Session::New);
            BatchWindow window(desk, side);
            if (!arguments.empty()) window.form->setValue("tradeno", arguments.front().text().trimmed());
            window.ask(window.form);
            return std::nullopt;
        });
    }
}
