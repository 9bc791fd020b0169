/*
 * Looks up sold lines by goods code or by days and returns either the ticked lines or one whole
 * sale. Both ways of finding go through search(), which fills the grid; the grid's current line
 * sets the form's tradeno, and a whole return reads its sale from there. Both kinds of return end
 * in save(), which tells the refund and closes the dialog. run() gives a sale number only after a
 * return with reopening, so the caller can ring that sale up again.
 */
#include "base/text.h"
#include "core/attempt.h"
#include "framework/forms/dialog.h"
#include "framework/forms/line_grid.h"
#include "framework/widgets/progress.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include "trade/goods/goods_code.h"
#include "trade/goods/serials.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/refund.h"
#include "trade/stored_sale/returns.h"
#include <QPushButton>
#include <QShortcut>
#include <QTableView>

using namespace field;

namespace {
const QString saveFailed = QStringLiteral("S存檔不成功!請重存!");

std::vector<FormField> fields() {
    return {field::text("貨品代號", "goodno").width(20).opens("seekgood").keeping().span(4),
            date("退貨日期", "day").starting(presentBusinessDay).span(4),
            number("含", "days").width(4).startingWith(0).note("天前銷貨"),
            lookup("處理人員", "salesno", "", "sales").shows("salesname").readOnly().span(4),
            field::text("目前單號", "tradeno").readOnly().span(4)};
}

// Positions in columns(), counted from 0: 4 is tradeqty and 7 is tradeqty2. A column put in before
// one of them shifts it, so these numbers must move along.
enum Column { Number, Quantity = 4, ReturnQuantity = 7 };

std::vector<LineColumn> columns() {
    const auto goods = [](const Shop &, const Row &line) {
        return line["goodname"].text() + line["rem"].text();
    };
    // Columns without a field name get their text from the function beside them; the others show
    // the row's own field.
    return {{field::text("銷貨單號", "tradeno").readOnly(), 11},
            {date("銷貨日期", "tradedate").readOnly(), 9},
            {field::text("客戶名稱", ""), 8, lookedUp("ctm", "ctmname", "ctmno")},
            {field::text("貨品名稱", ""), 14, goods},
            {number("數量", "tradeqty").quantity().readOnly(), 6},
            {number("單價", "saleprice").price().width(14), 5},
            {number("小計", ""), 6, lineAmountText},
            {number("退貨數", "tradeqty2").quantity(), 6},
            {check("選取", "chomark"), 4},
            {field::text("班別", "schno").readOnly(), 7},
            {field::text("收銀人員", "salesno").readOnly(), 6},
            {number("分攤折讓", "bdiscount").amount().width(14), 5},
            {number("本單折讓", "discount").amount().readOnly(), 5}};
}

/// Finds what was sold and takes it back. It saves at most once.
class ReturnWindow : public Dialog {
public:
    ReturnWindow(const Desk &opener, ReturnDesk at)
        : Dialog(opener, "backoutp", "退貨明細瀏覽視窗")
        , m_at(std::move(at))
        , m_form(add(new Form(desk, fields()))) {
        m_form->setState(Editing::Changing);
        m_form->setValue("salesno", m_at.cashier);
        // Leaving the goods field starts the search, so a code needs no button. After a search the
        // field is empty, and searchGoods() ignores an empty field.
        connect(m_form, &Form::left, this, [this](const QString &column) {
            if (column == "goodno") searchGoods();
        });
        add(makeSearchButtons());
        m_grid = add(new LineGrid(desk, {.columns = columns(), .fixed = true}), 1);
        m_grid->setState(Editing::Changing);
        // Sets m_view, which the paging buttons need, so it must come before them.
        watchGrid();
        addPagingButtons(*buttons, m_view);
        buttons->stretch();
        buttons->addLeave("結束(&E)", "&End");
        QPushButton *save = buttons->addMain("單筆退貨(&Y)", "Return lines (&Y)", [this] { returnTicked(); });
        save->setObjectName("returnLines");
        save->setDefault(false); // a scanner's Enter must not return anything
        resize(theme::px(1024), theme::px(740));
    }

    /// The number of the sale that is to be rung up again.
    std::optional<Value> run() { return ask(m_form) ? m_reopened : std::nullopt; }

private:
    QWidget *makeSearchButtons() {
        auto *row = new ButtonRow;
        row->add("查詢銷貨(&O)", "Find sales (&O)", [this] { searchDays(); })->setObjectName("search");
        QPushButton *quantity = row->add("修改數量<F3>", "Quantity <F3>", [this] { changeQuantity(); });
        connect(new QShortcut(Qt::Key_F3, this), &QShortcut::activated, quantity, &QPushButton::click);
        connect(addKeyboard(), &QAbstractButton::pressed, this, [this] { m_form->focusOn("goodno"); });
        row->stretch();
        row->add("全單退貨(&B)", "Return the sale (&B)", [this] { returnWhole(false); })
            ->setObjectName("returnWhole");
        row->add("退貨重開(&U)", "Return and reopen (&U)", [this] { returnWhole(true); })
            ->setObjectName("reopen");
        return row;
    }

    void watchGrid() {
        m_view = m_grid->findChild<QTableView *>();
        // The sale's number follows the mark, whichever cell is touched: a whole return must never take
        // another sale.
        const auto choose = [this](const QModelIndex &cell) {
            // The view and lines() count rows alike. An invalid cell means that no line is
            // current; the number then stays as it was.
            if (cell.isValid()) m_form->setValue("tradeno", m_grid->lines()[cell.row()]["tradeno"]);
        };
        connect(m_view->selectionModel(), &QItemSelectionModel::currentChanged, this, choose);
        connect(m_view, &QTableView::doubleClicked, this, [this](const QModelIndex &cell) {
            // Columns 1 to 4, from the sale's date to the quantity sold, close the window without
            // a return. A double click on the returned quantity in column 7 leaves it open.
            if (cell.column() > Number && cell.column() <= Quantity) reject();
        });
    }

    // Replaces the lines only when `find` ran to its end. If it is stopped or throws, the old
    // lines and the chosen sale stay as they were.
    void search(const std::function<Rows(const Going &)> &find) {
        attempt(desk.shop, [&] {
            Rows lines;
            const bool whole =
                withProgress(this, ::text("查詢銷貨", "Finding sales"), [&](const Going &going) {
                    lines = find(going);
                    return going(1);
                });
            if (!whole) return;
            // The old number may belong to a sale that the new lines lack. It is cleared before
            // setLines(), so that a line which becomes current there can still set its own number.
            m_form->setValue("tradeno", "");
            m_grid->setLines(std::move(lines));
            m_view->scrollToTop();
            if (m_grid->lines().empty()) desk.shop.messages.msgbox("S 此貨品目前無銷貨明細可退貨");
        });
    }

    void searchGoods() {
        const QString code = m_form->value("goodno").text().trimmed();
        if (code.isEmpty()) return;
        // The code is already copied, so the field can be emptied for the next one.
        m_form->setValue("goodno", "");
        search([&](const Going &going) {
            const GoodsCode found = findCode(desk.shop, code); // also what a scanner reads
            // A code that was recognised by a serial doesn't count as goods here. It is left to
            // findSerial(), because linesOfUnit() needs the unit's row.
            const Row goods = found.serial.isEmpty() ? found.goods : Row();
            const Row unit =
                !goods && sellsBySerial(desk.shop.settings) ? findSerial(desk.shop, code) : Row();
            // Goods come first, then the unit. With neither, the typed code itself serves as the
            // goods number.
            const Row &known = goods ? goods : unit;
            Rows lines = returnableOfGoods(desk.shop, known ? known["goodno"].text() : code, going);
            return unit ? linesOfUnit(desk.shop.store, std::move(lines), unit) : lines;
        });
        m_form->focusOn("goodno");
    }

    void searchDays() {
        if (!m_form->check()) return;
        // With 10 March and 3 days, the search runs from 7 to 10 March; with 0 days both ends are
        // the same day.
        const QDate last = m_form->value("day").date(),
                    first = last.addDays(-m_form->value("days").integer());
        search([&](const Going &going) { return returnableOfDays(desk.shop, first, last, going); });
    }

    void changeQuantity() {
        if (m_grid->lines().empty()) return;
        m_view->setFocus();
        // Without a current line, current() may be negative; the first line is taken then.
        m_view->setCurrentIndex(m_view->model()->index(std::max(0, m_grid->current()), ReturnQuantity));
    }

    // Runs the steps of a return and closes the window only when they succeed. After a failure the
    // dialog stays open with its lines, so the user can try again.
    void save(const std::function<Rows()> &steps) {
        Rows returns;
        if (!attempt(
                desk.shop, [&] { returns = steps(); }, saveFailed))
            return;
        const QString refund = refundText(desk.shop.settings, returns);
        // The refund line is left out when refundText() has nothing to say.
        desk.shop.messages.msgbox("S存檔成功!" + (refund.isEmpty() ? QString() : "\n本次退還:" + refund));
        accept();
    }

    void returnTicked() {
        // An edit that can't be finished stops the return before the lines are read.
        if (!m_grid->finish()) return;
        Rows ticked = m_grid->lines();
        // Works on a copy: the grid keeps its unticked lines in case saving fails.
        std::erase_if(ticked, [](const Row &line) { return !line["chomark"].on(); });
        save([&] { return returnLines(desk.shop, m_at, ticked); });
    }

    // Returns the sale whose number stands in the form, whatever is ticked. Nothing is stored
    // until the backpay window has been confirmed; leaving that window ends the return.
    void returnWhole(bool reopen) {
        const QString number = m_form->value("tradeno").text();
        Row refund;
        if (!attempt(desk.shop, [&] { refund = wholeSaleToReturn(desk.shop, number); })) return;
        if (!desk.with(refund).open("backpay")) return;
        save([&] {
            const Row stored = returnWholeSale(desk.shop, m_at, refund);
            // Set only after returnWholeSale() has come back, so a return that throws there leaves
            // no number to reopen.
            if (reopen) m_reopened = number;
            return Rows{stored};
        });
    }

    const ReturnDesk m_at;
    Form *const m_form;
    LineGrid *m_grid = nullptr;
    QTableView *m_view = nullptr;
    // Stays empty unless a whole sale was returned to be reopened.
    std::optional<Value> m_reopened;
};
}

void addReturnWindow(WindowTable &windows) {
    windows.add("backoutp", [](const Desk &desk, const Values &) {
        // The return is booked under the salesno and stno of the sale that is open at the desk.
        const Sale &open = desk.sale();
        return ReturnWindow(desk, {open["salesno"].text(), open["stno"].text()}).run();
    });
}
