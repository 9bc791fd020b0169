/*
 * Turns the touch of a selling tile into lines of the host's sale. The rules of the tile's class
 * are worked out first, the goods are looked up, and one object then carries them through a single
 * change of the sale: weighing, adding or raising a line, tier price, components, promotions,
 * pairing, noted amounts. The steps share the key of the touched line, and each price step starts
 * from what the one before it left, so their order matters. Combination goods leave this path
 * early and are finished in a second change. A cashier who gives up ends the touch before anything
 * is selected or closed.
 */
#include "touch/tile_sale.h"
#include "base/big5.h"
#include "base/paths.h"
#include "base/text.h"
#include "core/attempt.h"
#include "store/rows.h"
#include "touch/promotions.h"
#include "touch/tile_goods.h"
#include "trade/sale/line_changes.h"
#include <QFileInfo>
#include <algorithm>

namespace touch {
namespace {
/// Goods that were found, on their way into the sale.
struct Entry {
    Host &host;
    const Source &source;
    const TileRules &rules;
    QString tileCode;
    TileGoods found;

    // Members are initialised in the order of declaration, so goods, code and priced must stay
    // below found, rules and source. As goods refers into this object's own found, a copied Entry
    // would still read the goods of the original.
    Sale &sale = host.sale;
    const Row &goods = found.goods;
    QString code = goods["goodno"].text();
    TilePrice priced = priceGoods(host, source, rules, found);
    Decimal quantity = 1;
    int key = 0; ///< of the line that was added or raised
    bool joined = false, repriced = false;
    // Set by enter: run then stops early, and sell calls enterCombination once the change is over.
    bool awaitsCombination = false;

    const SaleLine &line() const { return lineOf(sale, key); }
    Decimal basePrice() const { return line()["saleprice2"].number(); }
    void setPrice(Decimal price) {
        editLine(sale, key, [&](SaleLine &line) { setBasePrice(line, price); });
    }
    Row goodsOf(const Value &other) const { return source.find("goods", {{"goodno", other}}); }

    QString remark() const { return big5::fit(found.remark, 40); }

    // Takes quantity, price and remark as they stand at the call, so weighing or the choice of a
    // process has to be done first. Where lines are grouped, every call also takes a group, so it
    // should be called once for each main line.
    SaleLine newLine() const {
        SaleLine line = makeLine(sale, code, goods, quantity, priced.price);
        line.set("rem", remark());
        if (rules.cost) line.set("cost", goods[rules.cost]);
        if (rules.levy) line.set("stax", goods["stax"]);
        if (rules.grouped) line.set("bpkno", takeGroup(sale));
        // lineToJoin reads this mark on later touches, to keep a line with a price of its own
        // apart from goods at another price.
        line.set("codemk", hasOwnPrice());
        for (int rate = 1; rules.commission && rate <= 5; ++rate)
            line.set("rate" + std::to_string(rate), goods["gdrate" + std::to_string(rate)]);
        // Comes last, so that a class can overrule the fields set above.
        if (rules.complete) rules.complete(line, goods);
        return line;
    }

    /// A price that came in a barcode holds for that unit only.
    bool hasOwnPrice() const { return found.price && !found.price->isZero(); }

    /// False when the cashier gave up.
    bool takeWeight() {
        // Goods that are not weighed keep the quantity 1. Giving up at the scale returns false,
        // while a weight of zero leaves by an exception that carries the message.
        if (!rules.weighs || !goods["weightmk"].on()) return true;
        const auto weight = weighGoods(host, goods["gw"].number());
        if (!weight) return false;
        if (weight->quantity.isZero()) throw Withdrawal{noWeight};
        quantity = weight->quantity;
        found.remark = (found.remark + ' ' + cattyText(weight->catties)).trimmed();
        return true;
    }

    /// A line that has earned its add-on takes no more: what joined it would never count for the next one.
    int lineToJoin() const {
        // Lines without their own price still match after a promotion: one moved from 50 to 45
        // takes another touch at 50. With a barcode price of 60, only a line whose saleprice2 is
        // 60 will do.
        const auto sharesPrice = [&](const SaleLine &line) {
            // Promotions and tiers move the price of a line that has none of its own.
            return line["saleprice2"].number() == priced.price || !(hasOwnPrice() || line["codemk"].on());
        };
        const auto same = std::ranges::find_if(sale.lines(), [&](const SaleLine &line) {
            return takesMore(line, goods, quantity, remark()) && !line["addonmk"].on() && !isUsed(line) &&
                   sharesPrice(line);
        });
        return rules.joins && same != sale.lines().end() ? int(same - sale.lines().begin()) : -1;
    }

    /// Combination goods get only a key here: their window adds what they consist of.
    void enter() {
        // Joining is tried before the combination window, and the key is noted in either case
        // because later steps find the line by key and not by position.
        if (const int at = lineToJoin(); at >= 0) {
            raiseLine(sale, at, quantity);
            key = sale.line(at).key();
            joined = true;
        } else if (rules.combinations && goods["bommark"].on()) {
            // No line has this key yet, so nothing that calls line() may run until the window has
            // done its work.
            key = sale.takeKey();
            awaitsCombination = true;
        } else {
            key = addLine(sale, newLine());
        }
    }

    /// False when the window was cancelled.
    bool enterProcess() {
        // Steps come from the local tables. Their names are filled in from makei before the window
        // opens, as the attached lines are named after them later.
        Process process{host.local().rows("prbitem", {{"goodno", code}})};
        addFields(process.steps, {"mkname", "chomk", "saleprice", "mkspec2", "pklist2", "pklist3"});
        for (Row &step : process.steps) {
            step.set("mkname", host.local().findOrBlank("makei", {{"mkno", step["mkno"]}})["mkname"]);
            step.set("mkspec", "");
        }
        if (!host.chooseProcess(process, !host.shop.settings.is(Setting::pos_prtile_bom_form, '0')))
            return false;
        std::erase_if(process.steps, [](const Row &step) { return step["chomk"].integer() != 1; });
        QString chosen;
        // Every code is followed by a comma, the last one too: steps A and B give "A,B,". The main
        // line and all its steps carry the same text.
        for (const Row &step : process.steps) chosen += step["pkno"].text() + ',';

        // Both must be set before newLine, which reads them for the main line.
        quantity = process.quantity;
        priced.price = process.price;
        SaleLine main = newLine();
        main.set("pklist1", chosen);
        main.set("pklist2", process.pklist2);
        main.set("pklist3", process.pklist3);
        key = addLine(sale, main);
        for (const Row &step : process.steps) {
            // A step is a line without code or price. It repeats the quantity of the main line and
            // shares its bpkno, which ties the two together.
            SaleLine attached = makeLine(sale, {}, {}, quantity, 0);
            nameLine(attached, '-' + step["mkname"].text().trimmed());
            attached.set("rem", big5::fit(step["mkspec"].text().trimmed(), 40));
            attached.set("pklist1", chosen);
            attached.set("okind", kind::attached);
            attached.set("bpkno", main["bpkno"]);
            addLine(sale, attached);
        }
        sale.renumber();
        return true;
    }

    void warn() const {
        // Counts the whole line, not just this touch. With 10 in stock and a safeqty of 5, a line
        // of 5 stays silent and a line of 6 warns. The goods are sold either way.
        const Decimal left = goods["quantity"].number() - line().quantity();
        if (rules.warnsOfStock && left < goods["safeqty"].number())
            host.shop.messages.msgbox("S注意!銷售後庫存量: " + left.text(sale.rules().quantityDecimals) +
                                      " 將小於安全庫存");
        if (rules.warnsOfRepeat && goods["repeat"].integer() == 1 &&
            source.find("opitem",
                        {{"goodno", code}, {"ctmno", sale.customer()}, {"tradedate", sale["tradedate"]}}))
            host.shop.messages.msgbox("S 此商品今日已購入過!");
    }

    // Prices the whole line by its total quantity, so a joined touch can move the earlier units to
    // another tier. Without a tier record the price stays; with one but no tier that fits, the
    // list price applies. Setting repriced tells promoteByTime that an earlier promotion price has
    // been overwritten.
    void priceByTier() {
        if (rules.tiers == TileRules::NoTiers) return;
        const Row tiers =
            rules.tiers == TileRules::OfGoods ? goods : source.find("goods2", {{"goodno", code}});
        if (!tiers) return;
        setPrice(tierPrice(tiers, line().quantity()).value_or(goods["listprice"].number()));
        editLine(sale, key, [](SaleLine &line) { line.set("discrate", 100); });
        repriced = true;
    }

    // A joined line got its components when it was first added, so they are not added again.
    void addComponents() {
        if (rules.components == TileRules::NoComponents || joined || goods["cobmk"].integer() != 1 ||
            !source.find("bom", {{"prodno", code}}))
            return;
        for (const Row &part : source.rows("bitem", {{"prodno", code}}, "line_no")) {
            const Row record = goodsOf(part["goodno"]);
            const Decimal each = part["bomqty"].number();
            // The scale or the host's line action may have given the line another quantity than 1.
            const Decimal all = Decimal::ratio(each, line().quantity(), 1, 3);
            SaleLine component = makeLine(sale, part["goodno"].text(), record, all, 0);
            component.set("okind", kind::attached);
            // A part missing from the goods table still gets its line, only without a cost.
            if (record) component.set("cost", record[rules.cost]);
            // Only components that follow the main goods note whose they are and how many belong
            // to one unit.
            if (rules.components == TileRules::Following) {
                component.set("prodno", code);
                component.set("gnote15", each.text());
            }
            // The key is known only after the line has been added, hence the second step.
            editLine(sale, addLine(sale, component),
                     [](SaleLine &added) { added.set("line_no", added.key()); });
        }
    }

    bool isPreset() const { return priced.preset && rules.keepsPreset; }
    Decimal minimum() const { return rules.hasMinimum ? goods["limitprice"].number() : 0; }
    // Lifts preset prices only; others may lie below limitprice. Without hasMinimum the minimum is
    // 0.
    void holdMinimum() {
        if (isPreset() && basePrice() < minimum()) setPrice(minimum());
    }

    /// The first promotion that runs now. When the server fails, the message names the table that was asked
    /// for.
    Row promotion(const char *table, const char *name) const {
        // The date may be that of the sale, but the time of day is always the clock's.
        const QDateTime now = host.shop.clock.now();
        const Rows rows = running(
            source.saying(QString("S 無法建立通道,請重新進入系統") + name).rows(table, {{"goodno", code}}),
            rules.bySaleDate ? sale["tradedate"].date() : now.date(), now.time());
        return rows.empty() ? Row() : rows.front();
    }

    void promoteByTime() {
        const Row row = promotion("promotion1", "prom1");
        if (!row) return holdMinimum();
        const Today today = dayRule(row, host.shop.clock.today(), {.restricts = true});
        if (today == Today::NotSold) throw Withdrawal{notSoldToday};
        const auto price = promotedPrice(sale, row, basePrice());
        // A promotion without a fixed promprice is worked out from the present price. Repeated on
        // a joined line it would reduce twice: a tenth off 100 gives 90, and the next touch would
        // give 81. After priceByTier has reset the price, it has to be applied again.
        const bool takenAlready =
            joined && !repriced && line().kindText() == promoted && row["promprice"].isBlank();
        if (today == Today::Rests || !price || takenAlready) return;
        // From here the price is preset. With 90 and a minimum of 70, a promotion at 95 leaves 90,
        // one at 80 is taken, and one at 60 ends at 70.
        if (!isPreset()) return promote(sale, key, *price);
        if (*price >= basePrice()) return holdMinimum();
        if (*price < minimum()) return setPrice(minimum());
        promote(sale, key, *price);
    }

    void promoteByQuantity() {
        const Row row = promotion("promotion2", "prom2");
        // A day on which the promotion does not hold just means no add-on here; unlike
        // promoteByTime, this never withdraws the touch.
        if (!row || dayRule(row, host.shop.clock.today(), {}) != Today::Holds) return;
        const SameGoods same = [&](const SaleLine &line) { return line.code() == code; };
        // Counts what is still unused on all lines with this code, so units spread over several
        // lines can earn an add-on together.
        auto addOn = addOnFor(row, unusedQuantity(sale, same));
        if (!addOn) return;
        const Row offered = source.patient().findOrBlank("goods", {{"goodno", row["goodno2"]}});
        addOn->boughtName = goods["goodname"].text();
        addOn->code = row["goodno2"].text();
        addOn->name = offered["goodname"].text();
        addOn->listPrice = offered["listprice"].number();
        addOn->cost = offered["cost"].number();
        if (const auto taken = offerAddOn(host, source, *addOn, same)) addLine(sale, *taken);
    }

    void offerPairing() {
        std::vector<Keys> keys{{{"goodno", tileCode}}};
        // The code on the tile may differ from that of the goods found, and a pairing may be kept
        // under either. Equal codes are asked for once.
        if (code != tileCode) keys.push_back({{"goodno", code}});
        const Row pairing = choosePairing(host, keys);
        if (!pairing) return;
        const Row record = source.findOrBlank("goods", {{"goodno", pairing["goodno2"]}});
        // The partner comes in the quantity of this touch, not in that of the whole joined line.
        SaleLine partner =
            addOnLine(sale, pairing["goodno2"].text(), record, quantity, record["listprice"].number());
        partner.set("cost", record[rules.cost]);
        addPairing(host, pairing, partner,
                   [&](SaleLine &discount) { discount.set("rem", pairingText(sale, pairing, true)); });
    }

    // Tiers go before promotions, which start from the price they find. Components wait for the
    // line action, since it may change the quantity they are multiplied by.
    void workOnLine() {
        warn();
        priceByTier();
        if (rules.lineAction &&
            source.findOrBlank("goods", {{"goodno", tileCode}})["pgmark"].integer() == 1) {
            // The host acts on whichever line is selected, so the touched one must be selected
            // first.
            sale.select(sale.lineWithKey(key));
            host.actOnCurrentLine();
            // The action may have removed the line; the steps below would have nothing to work on.
            if (sale.lineWithKey(key) < 0) return;
        }
        addComponents();
        if (rules.hasMinimum && !rules.timed && !rules.addOns) holdMinimum();
        if (rules.timed) promoteByTime();
        if (rules.addOns && !isPreset()) promoteByQuantity();
        if (rules.asksPeople && goods["peoplemk"].integer() == 1) {
            const int people = host.askPeople();
            editLine(sale, key, [&](SaleLine &line) { line.set("peopleqty", people); });
        }
    }

    /// Notes the amounts of the line that was touched and of those that came after it.
    void noteAmounts(int firstNew) {
        for (int at = 0; rules.amount != TileRules::NoAmount && at < sale.lineCount(); ++at)
            if (at >= firstNew || sale.line(at).key() == key)
                sale.edit(at, [&](SaleLine &line) {
                    line.set("gamount", rules.amount == TileRules::Exact ? line.quantity() * line.price()
                                                                         : line.amount(sale.rules()));
                });
    }

    // Amounts come last, so that they cover the lines of the pairing and the final prices.
    void finish(int firstNew) {
        if (rules.pairings) offerPairing();
        noteAmounts(firstNew);
    }

    /// This runs outside the touch's change of the sale. The window stays open after its script has failed,
    /// and only an outermost change takes back what the script had added until then.
    void enterCombination() {
        // Counted before the window opens, so that everything its script adds gets its amounts.
        const int firstNew = sale.lineCount();
        host.enterCombination(newLine());
        sale.change([&] { finish(firstNew); });
    }

    /// False when the cashier gave up.
    bool run() {
        // Goods made of steps skip tiers, promotions, pairings and noted amounts: enterProcess
        // does all that is done for them.
        if (rules.processes && goods["prmark"].on()) return enterProcess();
        if (!takeWeight()) return false;
        const int firstNew = sale.lineCount();
        enter();
        if (awaitsCombination) return true;
        workOnLine();
        finish(firstNew);
        return true;
    }
};

void showPicture(Host &host, const Row &goods) {
    const QString path = realPath(host.shop.folder, goods["photopath"].text());
    const bool exists = !goods["photopath"].isBlank() && QFileInfo(path).isFile();
    host.showGoodsPicture(exists ? path : host.shop.folder.filePath("emplogo.bmp"));
}

// Only the added and included kinds are switched here. Under another word or recptype, Added
// becomes Included and any other kind stays as it is.
void followTaxWord(Host &host) {
    Sale &sale = host.sale;
    if (host.taxWord() == "應稅" && sale["recptype"].integer() == 1)
        sale.setTaxKind(TaxKind::Added);
    else if (sale.taxKind() == TaxKind::Added)
        sale.setTaxKind(TaxKind::Included);
}

// The rules are taken by value because closing is altered for this touch alone.
void sell(Host &host, TileRules rules, const QString &code) {
    Sale &sale = host.sale;
    const Source source(host.shop, host.options.set, rules.onServer);
    const auto found = findGoods(host, source, rules, code);
    if (!found) return;
    int key = 0;
    if (found->goods) {
        Entry entry{host, source, rules, code, *found};
        if (rules.showsPicture) showPicture(host, found->goods);
        bool wanted = true;
        // The key is passed on only if the change succeeded. After a failure it stays 0, and the
        // selection below falls back to the last line or to none.
        if (changeSale(host, [&] { wanted = entry.run(); })) key = entry.key;
        if (!wanted) return;
        if (entry.awaitsCombination) entry.enterCombination();
        if (rules.processes && found->goods["prmark"].on()) rules.closing.opensChange = false;
    } else {
        const char *const unknown = "S 無此貨品,請重新輸入";
        host.shop.messages.msgbox(rules.speaksEnglish
                                      ? text(unknown, "S The absence of such goods, please re-enter")
                                      : QString(unknown));
    }
    if (rules.taxByWord) followTaxWord(host);
    const int at = sale.lineWithKey(key);
    sale.select(at >= 0 || rules.selectsNoneOnFailure ? at : sale.lineCount() - 1);
    closeTouch(host, rules.closing, tallyOf(host, rules.closing));
}
}

// A blank tile does nothing. The rules are worked out anew at each touch, so changed settings
// count from the next one.
void sellTile(Host &host, TileClass tile, const QString &code) {
    if (!code.trimmed().isEmpty())
        attempt(host.shop, [&] { sell(host, rulesOf(tile, host), code.trimmed()); });
}
}
