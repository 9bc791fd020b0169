#include "trade/purchase.h"
#include "base/dates.h"
#include "core/format.h"
#include "trade/currency.h"
#include "trade/purchase_line.h"
#include "trade/sale.h"
#include "trade/stock.h"
#include "trade/tax.h"

namespace {

/// Each line gets its own tax, and the first one with an amount what their rounding has left over.
void shareTax(const Settings &settings, Row &header, Rows &lines) {
    const SaleRules rules = SaleRules::from(settings);
    const TaxKind kind = taxKindOf(header);
    const Decimal rate = taxRateOf(header), total = header["tamount"].number();
    header.set("tax2",
               kind == TaxKind::Included ? containedTax(total, rate, rules.amountDecimals) : Decimal());

    Decimal rest = header[kind == TaxKind::Added ? "tax" : "tax2"].number();
    for (Row &line : lines) {
        line.set("taxamt", taxOfLine(lineAmount(settings, line), kind, rate, rules));
        line.set("taxrate", rate);
        rest -= line["taxamt"].number();
    }
    const auto first =
        std::ranges::find_if(lines, [](const Row &line) { return !line["saleprice"].isBlank(); });
    if (first != lines.end()) first->set("taxamt", (*first)["taxamt"].number() + rest);
}

void putLinesInOrder(const Row &header, Rows &lines) {
    dropEmptyLines(lines);
    if (lines.size() > mostPurchaseLines)
        throw Refusal(QString("S 一張進貨單最多 %1 筆明細,請分單輸入").arg(mostPurchaseLines));
    std::ranges::stable_sort(lines, {}, [](const Row &line) { return line["line_no"].number(); });
    int number = 0;
    for (Row &line : lines) {
        line.set("line_no", Decimal(++number));
        for (const char *field : {"tradeno", "tradedate", "supno"}) line.set(field, header[field]);
    }
}

/// Follows stock and moving-average cost of the goods line by line, from what is stored when it first meets
/// them. So it has to see all lines before their stock is posted.
class AverageCosts {
public:
    explicit AverageCosts(Shop &shop)
        : m_shop(shop)
        , m_decimals(shop.settings.number(Setting::sys_price_decimals)) {}

    void takeBack(const Row &header, const Rows &lines) {
        for (const Row &line : lines) {
            const StockMove move = stockOf(m_shop.settings, line);
            Goods &goods = goodsOf(move.goods);
            const Decimal value = netValue(header, line), left = goods.stock - move.quantity;
            if (!left.isZero() && worth(goods.stock + move.quantity, goods.cost) >= value)
                goods.cost = Decimal::ratio(goods.cost * goods.stock - value, 1, left, m_decimals);
            goods.stock = left;
        }
    }

    void apply(const Row &header, const Rows &lines) {
        for (const Row &line : lines) {
            const StockMove move = stockOf(m_shop.settings, line);
            Goods &goods = goodsOf(move.goods);
            const Decimal value = worth(goods.stock, goods.cost) + netValue(header, line);
            goods.stock += move.quantity;
            if (value < 0 || goods.stock <= 0) continue;
            if (const Decimal cost = Decimal::ratio(value, 1, goods.stock, m_decimals); !cost.isZero())
                goods.cost = cost;
        }
    }

    /// Whether both purchases bring the same goods for the same money.
    bool areAlike(const Row &header, const Rows &lines, const Row &other, const Rows &otherLines) const {
        return std::ranges::is_permutation(deliveries(header, lines), deliveries(other, otherLines));
    }

    /// Stores the new costs. A cost may fall below 0 on the way; if it ends there, the old one stays.
    void store() const {
        for (const auto &[code, goods] : m_goods)
            if (goods.cost >= 0)
                m_shop.store.execute("UPDATE goods SET cost=? WHERE goodno=?", {goods.cost, code});
    }

private:
    struct Goods {
        Decimal stock, cost;
    };

    /// Goods, quantity and net value of each line.
    std::vector<std::tuple<QString, Decimal, Decimal>> deliveries(const Row &header,
                                                                  const Rows &lines) const {
        std::vector<std::tuple<QString, Decimal, Decimal>> all;
        for (const Row &line : lines) {
            const StockMove move = stockOf(m_shop.settings, line);
            all.emplace_back(move.goods, move.quantity, netValue(header, line));
        }
        return all;
    }

    Goods &goodsOf(const QString &code) {
        const auto [found, isNew] = m_goods.try_emplace(code);
        if (isNew)
            if (const Row row =
                    m_shop.store.readOne("SELECT quantity, cost FROM goods WHERE goodno=?", {code}))
                found->second = {row["quantity"].number(), row["cost"].number()};
        return found->second;
    }

    Decimal worth(Decimal quantity, Decimal price) const {
        return Decimal::ratio(quantity, price, 1, m_decimals);
    }

    Decimal netValue(const Row &header, const Row &line) const {
        const Decimal quantity = line["tradeqty"].number(), price = line["saleprice"].number();
        return taxKindOf(header) == TaxKind::Included
                   ? withoutTax(quantity * price, taxRateOf(header), m_decimals)
                   : worth(quantity, price);
    }

    Shop &m_shop;
    const int m_decimals;
    std::map<QString, Goods> m_goods;
};

/// Puts a purchase in the place of a stored one. Either may be empty.
void replace(Shop &shop, const Row &stored, const Row &header, const Rows &lines) {
    const Rows storedLines =
        stored ? shop.store.read("SELECT * FROM ipitem WHERE tradeno=? ORDER BY id", {stored["tradeno"]})
               : Rows();
    // Once some of the goods are sold, taking a purchase back and applying it again doesn't end at the same
    // cost. So an edit that only notes a payment must not do it.
    AverageCosts costs(shop);
    if (!stored || (shop.settings.on(Setting::pur_avgcost_restore) &&
                    !costs.areAlike(stored, storedLines, header, lines))) {
        costs.takeBack(stored, storedLines);
        costs.apply(header, lines);
        costs.store();
    }
    postStock(shop.store, shop.settings, Document::Purchase, stored, storedLines, Posting::TakeBack);
    postStock(shop.store, shop.settings, Document::Purchase, header, lines, Posting::Apply);
}
}

void startPurchase(const Shop &shop, Row &header) {
    const Settings &settings = shop.settings;
    header.set("tradedate", shop.clock.today());
    const int kind = QString("012").indexOf(settings.raw(Setting::tax_default_kind));
    header.set("taxmark", kind + 1);
    header.set("taxrate", settings.decimal(Setting::tax_rate));
    header.set("taxrate", taxRateOf(header));
    setHomeCurrency(settings, header);
    header.set("stno", counterWarehouse(shop.store, settings));
}

void takeSupplier(const Shop &shop, Row &header) {
    const Row supplier = header["supno"].isBlank() ? Row() : shop.store.find("sup", "supno", header["supno"]);
    if (!supplier) return;
    header.set("payment", supplier["paytype"].integer() == 1
                              ? QString("貨到")
                              : QString("月結%1 天內期票").arg(supplier["payday"].integer(), 3));
    if (header["addresss"].isBlank()) header.set("addresss", shop.settings.named("address"));
    if (!header["monthsec"].text().left(4).trimmed().isEmpty()) return;
    const QDate day = header["tradedate"].isBlank() ? shop.clock.today() : header["tradedate"].date();
    header.set("monthsec",
               billingMonth(day, int(supplier["debtday"].integer()), usesRepublicYears(shop.settings)));
}

Decimal subtotalOf(const Settings &settings, const Rows &lines) {
    Decimal sum;
    for (const Row &line : lines) sum += lineAmount(settings, line);
    return sum;
}

void totalPurchase(const Settings &settings, Row &header, const Rows &lines) {
    const Decimal subtotal = subtotalOf(settings, lines);
    Decimal tax = settings.on(Setting::pur_tax_editable) ? header["tax"].number().rounded(0) : Decimal();
    if (tax.isZero() && taxKindOf(header) == TaxKind::Added)
        tax = Decimal::ratio(subtotal, taxRateOf(header), 100, 0);
    header.set("amount", subtotal);
    header.set("tax", tax);
    header.set("tamount", subtotal + tax);
}

void takeTaxOutOfPrices(const Settings &settings, Row &header, Rows &lines) {
    const Decimal total = subtotalOf(settings, lines);
    for (Row &line : lines)
        line.set("saleprice", withoutTax(line["saleprice"].number(), taxRateOf(header),
                                         settings.number(Setting::sys_price_decimals)));
    const Decimal subtotal = subtotalOf(settings, lines);
    header.set("amount", subtotal);
    header.set("tax", (total - subtotal).rounded(0));
    header.set("tamount", total);
    header.set("taxmark", int(TaxKind::Added));
}

void bookPurchase(Shop &shop, const Row &stored, Row &header, Rows &lines) {
    putLinesInOrder(header, lines);
    totalPurchase(shop.settings, header, lines);
    shareTax(shop.settings, header, lines);
    replace(shop, stored, header, lines);
}

void takeBackPurchase(Shop &shop, const Row &stored) { replace(shop, stored, {}, {}); }
