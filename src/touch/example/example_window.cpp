/*
 * Builds a window with tabs on the left and the open sale on the right, and carries a table's
 * order from opening to payment. serveTable fills the sale from the kept orders, waits in the
 * nested loop m_serving until a key or the closing of the window ends it, and leaves the storing
 * to leaveTable. carryOut handles the commands that change several tables at once. The pages share
 * the sale, whose signals redraw the list, and the label m_news. salePanel has to run before
 * nextSale, which clears that label.
 */
#include "touch/example/example_window.h"
#include "base/temporary_name.h"
#include "core/attempt.h"
#include "core/format.h"
#include "framework/widgets/row_list.h"
#include "framework/widgets/theme.h"
#include "touch/floor_map.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/save.h"
#include <QGridLayout>
#include <QLabel>
#include <QTabWidget>
#include <QTableView>
#include <QTimer>
#include <algorithm>

using namespace touch;
using theme::px;

namespace {
// The values are tab indexes, so the order of the addTab calls in the constructor must follow
// them.
enum Page { Floor, Menus };

Key *addKey(QBoxLayout *row, const QString &caption, const std::function<void()> &press,
            Key::Look look = Key::Plain) {
    auto *key = new Key(caption, {}, look);
    key->setObjectName(caption);
    key->setFixedHeight(px(52));
    QObject::connect(key, &Key::clicked, key, press);
    row->addWidget(key);
    return key;
}

/// A tile below the name of its class.
template<class Widget>
Widget *place(QGridLayout *grid, int line, int column, const QString &name, Widget *tile) {
    tile->setObjectName(name);
    grid->addWidget(theme::label(name.section('_', 0, 0), "caption"), 2 * line, column);
    grid->addWidget(tile, 2 * line + 1, column);
    grid->setRowStretch(2 * line + 1, 1);
    grid->setColumnStretch(column, 1);
    return tile;
}

/// What tables show whose guests pay together.
Keys togetherOf(const std::vector<Table> &tables) {
    Decimal amount;
    int guests = 0;
    QString since;
    for (const Table &table : tables) {
        amount += table.amount;
        guests += table.guests;
        // The last table with a time wins, while amounts and guests add up: 300 with 2 guests and
        // 200 with 3 give 500 and 5. When no table has a time, the state stays blank as well.
        if (!table.seatedAt.isEmpty()) since = table.seatedAt;
    }
    return {{"nowcond", since.isEmpty() ? QString() : state::dining},
            {"intime", since},
            {"inpeople", guests},
            {"tamount", amount}};
}
}

ExampleWindow::ExampleWindow(const Desk &opener, const Options &options)
    : PlainHost(opener.under(this), options)
    , plan(*this)
    , m_pages(new QTabWidget) {
    setWindowTitle("觸控元件範例");
    auto *sides = new QHBoxLayout(this);
    sides->addWidget(m_pages, 3);
    sides->addWidget(salePanel(), 2);
    m_pages->addTab(floorPage(), "桌位");
    m_pages->addTab(menuPage(), "點餐");
    m_pages->addTab(tilePage(), "商品");
    m_pages->addTab(otherPage(), "其他");
    nextSale();
    plan.showArea("A");
    auto *timer = new QTimer(this);
    connect(timer, &QTimer::timeout, this, [this] { plan.refresh(); });
    timer->start(10'000);
}

QWidget *ExampleWindow::floorPage() {
    auto *page = new QWidget;
    auto *column = new QVBoxLayout(page);
    auto *commands = new QHBoxLayout, *others = new QHBoxLayout;
    column->addLayout(others);
    column->addWidget(new FloorMap(plan), 1);
    column->addLayout(commands);
    const QStringList captions{"正常點餐", "清桌", "保留", "換桌", "拆桌", "併桌", "併桌結帳"};
    // The index is cast to the command, so the captions must stand in the order of
    // FloorPlan::Command. The compact set keeps those up to Clear, and Change.
    for (int at = 0; at < captions.size(); ++at) {
        const auto command = FloorPlan::Command(at);
        if (options.set == ButtonSet::Compact && at > FloorPlan::Clear && command != FloorPlan::Change)
            continue;
        // The press only arms the command and asks for tables. The captions are captured by value
        // because the list is gone when the key is pressed.
        addKey(commands, captions[at], [=, this] {
            plan.arm(command);
            m_news->setText(captions[at] + ":請點選桌位");
        });
    }
    addKey(
        commands, "執行", [this] { carryOut(); }, Key::Second);
    for (const QString area : {"A", "B"}) addKey(others, area + "區", [=, this] { plan.showArea(area); });
    Key *layout = addKey(others, "版面", [this] { plan.editsLayout = !plan.editsLayout; });
    layout->setCheckable(true);
    if (options.onServer) addKey(others, "鎖定處理", [this] { plan.togglesPayLock = true; });
    addKey(others, "解除佔用", [this] {
        // Loops over a copy, so that the loop stays valid if freeLock changes the plan's own list.
        for (const Table &table : std::vector(plan.tables())) plan.freeLock(table.key);
    });
    return page;
}

/// Carries out the commands for which FloorPlan only chooses the tables.
void ExampleWindow::carryOut() {
    // Starts with the values that empty a table. Reserve replaces them with a state alone, and a
    // main table replaces them with the binding of a merge.
    Keys changes{{"nowcond", ""}, {"intime", ""}, {"inpeople", 0},
                 {"tamount", 0},  {"prncond", 0}, {"btableno", ""}};
    std::vector<Table> tables = plan.chosen();
    if (plan.command() == FloorPlan::Reserve) changes = {{"nowcond", state::reserved}};
    if (const auto main = plan.mainTable()) {
        tables.push_back(*main);
        std::ranges::sort(tables, {}, &Table::key); // one of them may have been touched twice
        // unique drops equal neighbours only, hence the sort before it. A table left in twice
        // would count double in togetherOf.
        tables.erase(std::ranges::unique(tables, {}, &Table::key).begin(), tables.end());
        // For PayTogether every table gets the sums of all of them; other merges write just the
        // binding. The main table is in the list too, so its btableno names itself.
        changes = plan.command() == FloorPlan::PayTogether ? togetherOf(tables) : Keys();
        changes.insert(changes.end(), {{"tablebind", int(Table::Merged)}, {"btableno", main->number}});
    }
    attempt(shop, [&] {
        source().write([&] {
            for (const Table &listed : tables) {
                const Table table = plan.seating.claim(listed);
                // Without a main table an open order stops the command, and the exception leaves
                // the write around all the tables. A merge accepts open orders.
                if (!plan.mainTable() && plan.seating.orderOf(table))
                    throw Refusal("W桌位" + table.number + "尚未結帳");
                plan.seating.update(table, changes);
                // Moves the open orders to the main table's number, where takeUpOrders later finds
                // them together and joins them into one sale.
                if (plan.command() == FloorPlan::PayTogether && plan.mainTable())
                    source().update("toutp", {{"deskno", table.number}},
                                    {{"deskno", plan.mainTable()->number}});
                // The values for clearing leave tablebind alone, so a merged table needs this
                // second update. `table` was read before the first one and still tells how it was
                // bound.
                if (plan.command() == FloorPlan::Clear && table.bind == Table::Merged)
                    plan.seating.update(table, {{"tablebind", int(Table::Alone)}});
            }
        });
    });
    // The plan returns to Order after a refused attempt too, so the command has to be armed again
    // for another try.
    plan.arm(FloorPlan::Order);
    plan.refresh();
    m_news->clear();
}

QWidget *ExampleWindow::menuPage() {
    auto *page = new QWidget;
    auto *column = new QVBoxLayout(page);
    column->setSpacing(px(14));
    if (options.set == ButtonSet::Full) {
        m_full.emplace(*this, RowSize{5}, RowSize{5}, RowSize{4, 4});
        column->addWidget(m_full->menus, 1);
        column->addWidget(m_full->kinds, 1);
        column->addWidget(m_full->goods, 7);
        m_full->start();
    } else {
        m_compact.emplace(*this, RowSize{5}, RowSize{4, 4}, RowSize{5});
        // The field is tested first, so that a row without goodno counts as unmarked.
        m_compact->isMarked = [](const Row &row) {
            return row.has("goodno") && row["goodno"].text() == "CAKE";
        };
        column->addWidget(m_compact->kinds, 1);
        column->addWidget(m_compact->goods, 7);
        column->addWidget(m_compact->tastes, 1);
        m_compact->start();
    }
    return page;
}

// An unknown code gives a blank row and so a face without name or price. The last value adds two
// fields of which the sample goods fill at most one: 50 for CUP from pointqty, 90 for ROOM from
// tunitqty.
TileFace ExampleWindow::faceOf(const QString &code) const {
    const Row goods = local().findOrBlank("goods", {{"goodno", code}});
    return {code, goods["goodname"].text(), goods["listprice"].number(), goods["photopath"].text(),
            goods["pointqty"].number() + goods["tunitqty"].number()};
}

QWidget *ExampleWindow::tilePage() {
    const struct {
        const char *name;
        TileClass tile;
        const char *code;
    } tiles[]{{"thobjps", TileClass::Standard, "TEA"},     {"thobjps_2", TileClass::Standard, "FRUIT"},
              {"thobjpst", TileClass::Coloured, "CAKE"},   {"thobjpst_2", TileClass::Coloured, "COFFEE"},
              {"mnobjps", TileClass::Menu, "SOUP"},        {"thobj", TileClass::Full, "GIFT"},
              {"thobj_2", TileClass::Full, "RICE"},        {"thobjs", TileClass::Server, "NOODLE"},
              {"thobjpr", TileClass::Process, "SHIRT"},    {"thobjr", TileClass::Rental, "BIKE"},
              {"thobjtax", TileClass::Currency, "CAKE12"}, {"thobjmp", TileClass::Points, "CUP"},
              {"thobjmt", TileClass::Time, "ROOM"}};
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    for (int at = 0; const auto &each : tiles) {
        place(grid, at / 4, at % 4, each.name, new SaleTile(*this, each.tile))->fill(faceOf(each.code));
        ++at;
    }
    return page;
}

QWidget *ExampleWindow::otherPage() {
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    place(grid, 0, 0, "thobje", new WeighingTile(*this))->fill(faceOf("FRUIT"));
    const auto showBasket = [this] {
        QStringList names;
        for (const BasketPlace &place : m_basket)
            if (!place.code.isEmpty()) names << place.name;
        m_news->setText("選購暫存:" + names.join(','));
    };
    place(grid, 0, 1, "gsobj", new BasketTile(*this, m_basket, showBasket))->fill(faceOf("CUP"));
    place(grid, 0, 2, "udfbtn", new ScriptButton(shop, "udfbtn", "自訂程式"));
    // The index is cast to LendingTile::Class, so the names must keep the order of that enum.
    const char *const names[]{"mgobj", "gobj", "gobjs"};
    for (int at = 0; at < 3; ++at)
        place(grid, 1, at, names[at], new LendingTile(*this, LendingTile::Class(at)))
            ->fill({"BIKE", "腳踏車"});
    // Two lines of tiles end at grid row 3. The empty row 4 weighs as much as both tile rows
    // together and keeps the tiles from filling the whole height.
    grid->setRowStretch(4, 2);
    return page;
}

QWidget *ExampleWindow::salePanel() {
    auto *panel = theme::panel();
    auto *column = new QVBoxLayout(panel);
    m_lines = new RowList(shop,
                          {{"品名", "name", 18},
                           {"數量", "quantity", 4, ListColumn::Quantity},
                           {"金額", "amount", 6, ListColumn::Amount}},
                          this);
    column->addWidget(m_grid = makeListView(m_lines), 1);
    column->addWidget(m_news = theme::label({}, "caption"));
    column->addWidget(m_total = theme::label({}, "title"));
    m_news->setObjectName("news");
    m_news->setWordWrap(true);
    m_total->setAlignment(Qt::AlignRight);
    auto *keys = new QHBoxLayout;
    column->addLayout(keys);
    addKey(keys, "數量", [this] { attempt(shop, [this] { changeCurrentLine(); }); });
    addKey(keys, "送單", [this] { m_serving.exit(Kept); });
    addKey(
        keys, "結帳",
        [this] {
            // With a table open this only ends the loop, and serveTable stores the payment.
            // Otherwise the sale is paid here, and the next one begins only on success, so a
            // failed sale stays on the screen.
            if (m_serving.isRunning())
                m_serving.exit(Paid);
            else if (attempt(shop, [this] { pay(); }))
                nextSale();
        },
        Key::Main);

    connect(&sale, &Sale::changed, this, [this] { showSale(); });
    connect(&sale, &Sale::selected, m_grid, &QTableView::selectRow);
    // A click goes to the sale first, and the sale's signal selects the row. selectRow does not
    // emit clicked, so the two connections cannot chase each other.
    connect(m_grid, &QTableView::clicked, this,
            [this](const QModelIndex &index) { sale.select(index.row()); });
    return panel;
}

void ExampleWindow::showSale() {
    Rows rows;
    for (const SaleLine &line : sale.lines())
        rows.push_back({{"name", line.name() + (line.name() == line.remark() ? "" : ' ' + line.remark())},
                        {"quantity", line.quantity()},
                        {"amount", line.amount(sale.rules())}});
    m_lines->setRows(rows);
    m_grid->doItemsLayout(); // or it would scroll as far as the rows went before
    // The rows were just replaced, so the selection is set again from the sale. It also sets the
    // current index that scrollTo uses.
    m_grid->selectRow(sale.current());
    m_grid->scrollTo(m_grid->currentIndex());
    m_total->setText("合計 " + amountText(shop.settings, sale.total()));
}

void ExampleWindow::nextSale() {
    beginSale(SaleRules::from(shop.settings));
    sale.set("sendtype", "內用");
    sale.set("curtype", "USD");
    sale.set("exrate", 30);
    m_news->clear();
}

// The four texts go into one call of arg, so a percent sign with a digit in a name is not taken
// for a placeholder.
void ExampleWindow::showTally(const Tally &tally) {
    m_news->setText(QString("%1 X%2  累計 %3  %4")
                        .arg(tally.name, tally.quantity.text(), tally.count.text(), tally.note));
}

void ExampleWindow::showWeighed(const Row &goods) {
    m_news->setText(goods ? goods["goodname"].text() + ' ' + goods["weight"].text() + goods["wunit"].text()
                          : QString());
}

void ExampleWindow::showDesign(const Row &table) {
    m_news->setText(table["tableno"].text() + ": " + table["tbwidth"].text() + " x " +
                    table["tbheight"].text());
}

// Returns only when the table is left, as the loop below runs inside this call. takeUpOrders may
// throw; it comes before the tabs change, so a refusal leaves the floor page in front.
void ExampleWindow::serveTable(const TableOrder &order) {
    nextSale();
    takeUpOrders(order.table);
    // Set after takeUpOrders, which replaces the header of the sale when it finds a kept order.
    sale.set("deskno", order.table);
    m_news->setText("桌號 " + order.table);
    m_pages->setCurrentIndex(Menus);
    // Keeps a second table from being opened on the floor page while this call still waits.
    m_pages->setTabEnabled(Floor, false);
    bool paid = false;
    // Paid leads to an attempt to store; when that fails, the loop runs again with the same sale.
    // Kept ends the waiting at once.
    do paid = m_serving.exec() == Paid;
    while (paid && !attempt(shop, [&] { leaveTable(order, true); })); // what can't be stored stays open
    m_pages->setTabEnabled(Floor, true);
    m_pages->setCurrentIndex(Floor);
    // Runs outside attempt, so a failure to store a kept order reaches the caller.
    if (!paid) leaveTable(order, false);
    nextSale();
}

void ExampleWindow::takeUpOrders(const QString &table) {
    for (const Row &held : source().rows("toutp", {{"deskno", table}})) {
        // The row in toutp holds only the number of the order. Header and lines are in the memory
        // of this window, so a row without an entry here is refused.
        const auto kept = m_orders.find(held["tradeno"].text());
        if (kept == m_orders.end()) throw Refusal("W本桌的點餐資料不在本機");
        const auto &[header, lines] = kept->second;
        // An empty sale marks the first order, since leaveTable keeps no order without lines. That
        // order gives the header; bmaxno restarts at 0 because the header's own count is added
        // below.
        if (sale.lineCount() == 0) {
            sale.start(header, sale.rules());
            sale.set("bmaxno", 0);
        }
        // Shifts group numbers so that sets of different orders stay apart. If the first order
        // counted 2 groups, group 1 of the second becomes 3, and with one group there bmaxno ends
        // at 3.
        const qint64 groups = sale["bmaxno"].integer(); // each order has counted its own from 1
        for (SaleLine line : lines) {
            if (line["bpkno"].on()) line.set("bpkno", line["bpkno"].integer() + groups);
            sale.append(line);
        }
        sale.set("bmaxno", groups + header["bmaxno"].integer());
    }
}

/// Takes cash and prints nothing. The till has the windows for payment and papers.
void ExampleWindow::pay() {
    stampPayment(shop, sale);
    saveSale(shop, sale, false);
}

void ExampleWindow::leaveTable(const TableOrder &order, bool paid) {
    // An empty sale changes neither the table nor its rows in toutp.
    if (sale.lineCount() == 0) return;
    const QString held = tempfile(shop.clock.now());
    // Kept under its new number before the row that refers to it is written.
    if (!paid) m_orders[held] = {sale.header(), sale.lines()};
    source().write([&] {
        // One row replaces all earlier ones of the table, as takeUpOrders has joined their orders
        // in this sale.
        source().remove("toutp", {{"deskno", order.table}});
        if (!paid) source().insert("toutp", {{"tradeno", held}, {"deskno", order.table}});
        // Tables merged into this one get the same state and total, unless they have an order of
        // their own. The time of seating stays when there is one.
        for (const Table &table : plan.seating.inArea(order.area))
            if (table.number == order.table ||
                (table.mainTable == order.table && !plan.seating.orderOf(table)))
                plan.seating.update(table,
                                    {{"nowcond", paid ? state::paid : state::dining},
                                     {"intime", table.seatedAt.isEmpty() ? order.time : table.seatedAt},
                                     {"inpeople", 2},
                                     {"prncond", 1},
                                     {"tamount", sale.total()}});
        if (paid) pay(); // last, so that nothing is stored when the server fails
    });
}
