/*
 * Carries out a touch on a goods tile, from the questions about it to the customer's display.
 * Ordering asks for set items, size and flavours, then changes the sale in one step: it adds the
 * main line, lets Promoting change its price or add further goods, and appends the items of a set.
 * The main line is followed by its key, because later steps add lines behind it. A Withdrawal
 * thrown by a promotion breaks off that step. Afterwards a line is selected, edited if the tile
 * asks for it, and the touch is closed with a tally.
 */
#include "touch/full_order.h"
#include "base/big5.h"
#include "core/attempt.h"
#include "store/rows.h"
#include "touch/choices.h"
#include "touch/promotions.h"
#include "trade/sale/price.h"
#include <algorithm>

namespace touch {
namespace {
/// The five promotions of the menus, for the line that was just added. Each works on the price that those
/// before it have left.
struct Promoting {
    Host &host;
    const MenuGoods &goods;
    // The line is looked up by this key each time, for the promotions add lines to the sale while
    // they run.
    int key;

    Sale &sale = host.sale;
    Source source = host.source();
    // Taken once, so that the five promotions judge by the same moment even if a dialog stays open
    // for long.
    QDateTime now = host.shop.clock.now();
    // Holds a pointer to this very object, so a Promoting must not be copied and used in place of
    // the first.
    SameGoods same = [this](const SaleLine &line) {
        return line["tsmno"].text() == goods.menu && line["tsgno"].integer() == goods.number;
    };

    Keys keys() const { return {{"tsmno", goods.menu}, {"gpkno", goods.number}}; }
    Rows runningIn(const char *table, const Keys &keys) const {
        return running(source.rows(table, keys), now.date(), now.time());
    }
    // The look at the holidays is handed over as a function, so dayRule can decide whether the
    // query is needed.
    Today today(const Row &row, DayFields fields) const {
        return dayRule(row, now.date(), fields, [this] {
            return bool(source.find("holitem", {{"holdate", now.date()}}));
        });
    }
    /// The first promotion that runs at this hour, if it also holds today; else an empty row.
    Row holding(const char *table, const Keys &keys) const {
        const Rows rows = runningIn(table, keys);
        return !rows.empty() && today(rows.front(), {.notOnHolidays = true}) == Today::Holds ? rows.front()
                                                                                             : Row();
    }
    Row offeredBy(const Row &promotion) const {
        return source.patient().findOrBlank("tsmmg",
                                            {{"tsmno", promotion["tsmno2"]}, {"pkno", promotion["gpkno2"]}});
    }

    void changePrice(const Row &row) {
        // Without a promoted price the line stays as it is.
        if (const auto price = promotedPrice(sale, row, lineOf(sale, key)["saleprice2"].number()))
            promote(sale, key, *price);
    }
    /// A line with a size takes only a row for that size.
    void changePriceOfSize(const Rows &rows) {
        const QString size = lineOf(sale, key)["sizerem"].text().trimmed();
        // The first fitting row wins. A line without a size takes the first row of all; a size
        // without a row keeps its price.
        for (const Row &row : rows)
            if (size.isEmpty() || row["gsize"].text().trimmed() == size) return changePrice(row);
    }
    // Books goods that a promotion brings along. They carry the menu and number from the
    // promotion's row, not those of the dish, so they don't count as the goods that were bought.
    void add(SaleLine line, const QString &name, const Row &promotion, int kind) {
        nameLine(line, name);
        line.set("okind", promoted);
        line.set("tsmno", promotion["tsmno2"]);
        line.set("tskno", kind);
        line.set("tsgno", promotion["gpkno2"]);
        // A group of its own keeps these goods apart from the dish that brought them.
        line.set("bpkno", takeGroup(sale));
        addLine(sale, line);
    }

    // Rows in this table mean that the goods are sold at these times only. Outside them the line
    // is withdrawn; goods without a row are not limited.
    void timedSale() {
        const Rows rows = source.rows("ts_promotion3", keys());
        if (rows.empty()) return;
        if (!isRunning(rows.front(), now.date(), now.time())) throw Withdrawal{"S 此商品為限時銷售"};
        changePriceOfSize(rows);
    }

    void byTime() {
        const Rows rows = runningIn("ts_promotion1", keys());
        if (rows.empty()) return;
        // Outside the hours the usual price stands, unlike in timedSale. Within them the day can
        // still forbid the sale, which withdraws the line.
        const Today rule =
            today(rows.front(), {.notOnHolidays = true, .onHolidays = true, .restricts = true});
        if (rule == Today::NotSold) throw Withdrawal{notSoldToday};
        if (rule == Today::Holds) changePriceOfSize(rows);
    }

    void byQuantity() {
        const Row row = holding("ts_promotion2", keys());
        // Counts only the quantity that no earlier offer has used up. No add-on means that too
        // little was bought, or that no promotion holds.
        auto addOn = row ? addOnFor(row, unusedQuantity(sale, same)) : std::nullopt;
        if (!addOn) return;
        const Row offered = offeredBy(row);
        // The promotion's row names the offered goods by menu and number only; their name, code
        // and price come from the menu, the cost from the goods record.
        addOn->boughtName = goods.name;
        addOn->code = offered["goodno"].text();
        addOn->name = offered["goodname2"].text();
        addOn->listPrice = offered["listprice"].number();
        addOn->cost = source.patient().findOrBlank("goods", {{"goodno", addOn->code}})["cost"].number();
        addOn->kind = int(offered["kpkno"].integer());
        // The offer may end without a line, and then nothing is added.
        if (const auto line = offerAddOn(host, source, *addOn, same))
            add(*line, addOn->name, row, addOn->kind);
    }

    void byAmount() {
        Keys perLine = keys();
        perLine.emplace_back("dstype", 2);
        const Row row = holding("ts_promotion4", perLine);
        // A blank limit means no promotion, which a zero could not express.
        if (!row || row["setamo"].isBlank()) return;
        Decimal rest;
        // Adds up the other lines, without cancelled ones and without the group of this dish. With
        // a limit of 500, others worth 300 and 200 are enough, while a dish of 600 that is ordered
        // first gets nothing.
        for (const SaleLine &line : sale.lines())
            if (line.kindText() != cancelled && line["bpkno"] != lineOf(sale, key)["bpkno"])
                rest += line.amount(sale.rules());
        if (!rest.isZero() && rest >= row["setamo"].number()) changePrice(row);
    }

    void withCompanions() {
        const Row row = holding("ts_promotion5", keys());
        // The add-on itself is not used here; it only shows whether enough was bought.
        if (!row || !addOnFor(row, unusedQuantity(sale, same))) return;
        Rows companions = source.rows("ts_promotion5", {{"promno", row["promno"]}}, "line_no");
        // Fields for the dialog: chkmark says which companions were taken, selqty how many. They
        // must be there before the loop fills them.
        addFields(companions, {"chkmark", "selqty"});
        for (Row &companion : companions) {
            const Row offered = offeredBy(companion);
            const Decimal listPrice = offered["listprice"].number();
            companion.set("goodname2", offered["goodname2"]);
            companion.set("mkdname", offered["mkdname"]);
            companion.set("saleprice", listPrice);
            companion.set("selqty", companion["tradeqty2"]);
            companion.set("promprice", promotedPrice(sale, companion, listPrice).value_or(0));
        }
        // The dialog writes its answers into these rows, and the loop below reads them.
        host.chooseCompanions(goods.name, companions);
        for (const Row &companion : companions) {
            if (companion["chkmark"].integer() != 1) continue;
            markUsed(sale, same);
            const Row offered = offeredBy(companion);
            const QString code = offered["goodno"].text();
            add(addOnLine(sale, code, source.find("goods", {{"goodno", code}}), companion["selqty"].number(),
                          companion["promprice"].number()),
                companion["goodname2"].text(), companion, int(offered["kpkno"].integer()));
        }
    }

    // The order matters, as each one starts from the price left by the last. The timed sale comes
    // first, so goods that may not be sold now offer nothing else.
    void run() {
        if (host.is(Setting::price_touch_timed_sale)) timedSale();
        if (host.is(Setting::price_touch_timed_promo)) byTime();
        if (host.is(Setting::price_touch_qty_promo)) byQuantity();
        if (host.is(Setting::price_touch_amount_promo)) byAmount();
        if (host.is(Setting::price_touch_combo_promo)) withCompanions();
    }
};

struct Ordering {
    Host &host;
    const MenuGoods &goods;

    Sale &sale = host.sale;
    // The members are initialised in the order they stand in: menus needs source, and listed needs
    // menus. Keep that order when adding one.
    Source source = host.source();
    Source menus = source.saying("S 通道無法建立,請重新進入系統");
    Row listed = menus.find("tsmmg", {{"tsmno", goods.menu}, {"kpkno", goods.kind}, {"pkno", goods.number}});
    SizeAndFlavours options = {};
    Chosen set = {};
    int group = 0;

    // Without a row for the tile each flag reads 0, so the goods count as not stopped and without
    // options.
    qint64 flag(const char *field) const { return listed ? listed[field].integer() : 0; }

    /// False when goods that have options were left without an answer.
    bool askOptions() {
        if (flag("pakmark") == 1) {
            // A set without a quantity to choose can't be answered, so the order ends here without
            // a line.
            const auto items = flag("pakqty") > 0 ? host.chooseSetItems(goods) : std::nullopt;
            set = items.value_or(Chosen());
            return items.has_value();
        }
        // The goods' own number of flavours comes first; at 0 that of their kind is used. With 0
        // at the goods and 3 at the kind, the question is asked for the kind, which bool(kind)
        // tells the host.
        const Row kind =
            flag("tstqty") ? Row() : menus.find("tsmmk", {{"tsmno", goods.menu}, {"pkno", goods.kind}});
        const qint64 flavours = kind ? kind["tstqty"].integer() : flag("tstqty");
        if (flavours <= 0 && flag("sizeqty") <= 0) return true;
        const auto answer = host.chooseSizeAndFlavours(goods, bool(kind));
        options = answer.value_or(SizeAndFlavours());
        return answer.has_value();
    }

    // Shared by the dish and the items of its set, so they carry the same tile and group. The
    // price starts at 0; mainLine sets it later, while items of a set keep it.
    SaleLine lineOfButton(const QString &code, const Row &record, const QString &name,
                          Decimal quantity) const {
        SaleLine line = makeLine(sale, code, record, quantity, 0);
        nameLine(line, name);
        line.set("tsmno", goods.menu);
        line.set("tskno", goods.kind);
        line.set("tsgno", goods.number);
        line.set("bpkno", group);
        return line;
    }

    void noteOptions(SaleLine &line) const {
        // Only the names are fitted to a length. The keys go in whole, for a cut key would no
        // longer match its choice.
        const auto note = [&](const Chosen &chosen, const char *keys, const char *names) {
            line.set(keys, chosen.keys);
            line.set(names, big5::fit(chosen.names, 100));
        };
        note(options.size, "smemo", "sizerem");
        note(options.flavours, "omemo", "orem");
        note(set, "pmemo", "pgrem");
        line.set("oaddpri", options.flavours.price);
        line.set("paddpri", set.price);
        const QString flavours = options.flavours.names.trimmed();
        // Size and flavours are parted by a slash, as in "大/少冰". Without flavours there is no
        // slash; without a size the remark begins with one.
        const QString remark = options.size.names.trimmed() + (flavours.isEmpty() ? "" : '/' + flavours);
        line.set("rem", big5::fit(remark, 40));
    }

    SaleLine mainLine() const {
        const Row record = source.findOrBlank("goods", {{"goodno", goods.code}});
        SaleLine line = lineOfButton(goods.code, record, goods.name, 1);
        noteOptions(line);
        // The price of the chosen size comes first, then that of the tile, then the list price of
        // the goods. A size at 60 on a tile of 50 gives 60.
        setBasePrice(line, !options.size.price.isZero() ? options.size.price
                           : goods.price > 0            ? goods.price
                                                        : record["listprice"].number());
        const bool standardCost = host.shop.settings.is(Setting::pos_cost_standard_tile, '0');
        // The cost on the tile's row wins. The setting only picks the field of the goods record
        // for when there is no such row.
        line.set("cost", listed ? listed["cost"] : record[standardCost ? "scost" : "cost"]);
        line.set("nosmark", flag("nosmark"));
        line.set("notdis", host.is(Setting::pos_no_discount_flag_touch) ? flag("notdis") : 0);
        // Reads the notdis that was set just above, so that line must stay before this one. The
        // customer's percentage works on the base price, ahead of the promotions.
        if (host.is(Setting::price_touch_ctm_discount) && !line["notdis"].on()) {
            const PriceTerms terms(source.patient().find("ctm", {{"ctmno", sale.customer()}}));
            if (terms.percent != 100) line.setPrice(percentOf(sale, line.price(), terms.percent));
        }
        return line;
    }

    // Puts each chosen item of the set on a line below the dish. These lines have no price, since
    // the set's extra price is already in paddpri of the main line.
    void addSetItems() {
        if (set.keys.trimmed().isEmpty()) return;
        const Choices choices(Choices::SetItem, set.keys);
        const OptionList list(host, goods, Choices::SetItem);
        for (const OptionList::Group &each : list.groups())
            for (const Row &item : each.items) {
                // The list is walked rather than the keys, so the lines come in the order of the
                // list, and an item without a match there gets none.
                const QString key = choices.keyOf(item);
                if (!choices.has(key)) continue;
                SaleLine line =
                    lineOfButton(item["goodno"].text(), {}, '-' + list.nameOf(item), choices.pieces(key));
                takeFromStock(line, source.find("goods", {{"goodno", line.code()}}));
                line.set("tradeqty2", line.quantity());
                line.set("okind", kind::attached);
                line.set("pmemo", key);
                addLine(sale, line);
            }
    }

    // The mode decides who is shown the sale: '1' the pole display, '2' the second screen,
    // anything else neither.
    Closing closing() const {
        const Settings &settings = host.shop.settings;
        const bool screen = settings.is(Setting::disp_mode_touch, '2');
        return {.count = Closing::WholeDishes,
                .pole = settings.is(Setting::disp_mode_touch, '1')
                            ? PoleLayout::ofWidth(settings, Setting::disp_touch_mode,
                                                  Setting::disp_touch_format, Setting::disp_touch_chars)
                            : PoleLayout(),
                .screen = {.head = screen,
                           .lines = host.is(Setting::scr2_touch_detail),
                           .withRemark = true,
                           .countsLines = true}};
    }

    void run() {
        // Refused before the questions, so nobody chooses options for goods that can't be sold.
        if (flag("stopmark") == 1) throw Refusal("S 此商品已停售");
        if (!askOptions()) return;
        int key = 0;
        const bool added = changeSale(host, [&] {
            // The group must be taken before mainLine, which writes it to the line.
            group = takeGroup(sale);
            key = addLine(sale, mainLine());
            // The promotions run before the items of the set are added, since those carry the
            // tsmno and tsgno by which Promoting knows the same goods.
            Promoting{host, goods, key}.run();
            addSetItems();
        });
        // The line editor comes first, so that the customer sees the quantity that was typed.
        const bool changes = added && flag("kbmark") == 1;
        // For editing, the dish itself is selected by its key, as promoted goods or set items may
        // follow it. Otherwise the last line is selected.
        sale.select(changes ? sale.lineWithKey(key) : sale.lineCount() - 1);
        if (changes && !host.options.mobile) host.changeCurrentLine();
        // Worked out after the editor, so it holds the changed quantity. For a plain touch the
        // name and a quantity of 1 are put in, because the last line may be an item of the set.
        Tally tally = tallyOf(host, closing());
        if (added && !changes) {
            tally.name = goods.name.trimmed();
            tally.quantity = 1;
        }
        closeTouch(host, closing(), tally);
    }
};
}

void orderMenuGoods(Host &host, const MenuGoods &goods) {
    // A tile without a name is an empty one, and a touch on it does nothing.
    if (!goods.name.trimmed().isEmpty()) attempt(host.shop, [&] { Ordering{host, goods}.run(); });
}
}
