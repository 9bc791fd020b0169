#pragma once
#include "store/row.h"

class Settings;

/// How a sale counts: decimals and the rule of its tax.
struct SaleRules {
    int quantityDecimals = 0, priceDecimals = 0, amountDecimals = 0;
    bool taxPerItem = false;  ///< the tax follows the marks of each goods, not the whole amount
    bool eInvoice = false;    ///< the sale gets the amounts and tax classes of an e-invoice
    int netPriceDecimals = 0; ///< of prices worked back from a tax-included price

    /// Each line counts in the tax class of its goods.
    bool taxByClass() const { return taxPerItem || eInvoice; }
    static SaleRules from(const Settings &settings);
};

/// What lines add to the totals of a sale.
struct SaleSums {
    Decimal quantity, amount;
    Decimal taxable; ///< price of the goods that bear tax
    Decimal zeroRated;
    Decimal levy; ///< untaxed ones in these prices

    /// What the tax is reckoned on. A discount may leave less of a price than its levy.
    Decimal taxed() const { return taxable < 0 ? taxable - levy : std::max(taxable - levy, Decimal()); }
    SaleSums &operator+=(const SaleSums &other);
    SaleSums &operator-=(const SaleSums &other);
};

/// What a sale keeps of a line's goods record. A code without a record counts as taxable, without levy.
struct LineGoods {
    QString name, unit;
    bool taxFree = false, zeroRated = false;
    Decimal levy;             ///< special levy in one unit's price
    bool levyUntaxed = false; ///< the levy is no part of the taxable base
    Decimal stockUnits = 1;   ///< in one unit of the goods

    LineGoods() = default;
    explicit LineGoods(const Row &goods); ///< an empty row gives the defaults
};

/// Kinds of line (okind) that rules look at. The cashier may type any other text.
namespace kind {
inline const QString gift = QStringLiteral("贈品");
inline const QString discount = QStringLiteral("折"); ///< may have the amount after it: 折15
inline const QString attached = QStringLiteral("附"); ///< belongs to the line whose goods code is in prodno
}

/// The tax classes of lines (dtype). A stored taxable line has none.
namespace taxClass {
inline const QString taxable = QStringLiteral("TX"), exempt = QStringLiteral("TN"),
                     zeroRated = QStringLiteral("TZ");
}

/// Quantity times unit price of a line of a sale or a purchase, rounded to so many decimals or to the shop's.
Decimal lineAmount(const Row &line, int decimals);
Decimal lineAmount(const Settings &settings, const Row &line);

/// One line of a sale: a whole row of opitem under readable names, and its goods.
class SaleLine {
public:
    SaleLine() = default;
    explicit SaleLine(Row row, LineGoods goods = {}) : goods(std::move(goods)), m_row(std::move(row)) {}

    LineGoods goods;

    const Row &row() const { return m_row; }
    const Value &operator[](std::string_view field) const { return m_row[field]; }
    void set(std::string_view field, Value value) { m_row.set(field, std::move(value)); }

    int key() const { return int(m_row["pkno"].integer()); } ///< never changes, never used again in the sale
    int number() const { return int(m_row["line_no"].integer()); } ///< as the cashier counts them
    QString code() const { return m_row["goodno"].text(); }
    Decimal quantity() const { return m_row["tradeqty"].number(); }
    Decimal price() const { return m_row["saleprice"].number(); }
    QString remark() const { return m_row["rem"].text(); }
    QString name() const { return goods.name.isEmpty() ? remark() : goods.name; }
    QString kindText() const { return m_row["okind"].text(); }
    bool isGift() const { return kindText() == kind::gift; }
    bool isAttached() const { return kindText() == kind::attached; }
    /// In the price of one unit. What belongs to another line costs nothing itself and has none.
    Decimal levy() const;
    /// Quantity times price, rounded to the shop's decimals for amounts.
    Decimal amount(const SaleRules &rules) const;
    /// The tax class of the line's goods. A discount stays in the class that it was taken from.
    QString taxClass(const SaleRules &rules) const;
    SaleSums sums(const SaleRules &rules) const;

    /// Also sets the quantity in stock units.
    void setQuantity(Decimal quantity);
    void setPrice(Decimal price) { set("saleprice", price); }

private:
    bool hasOwnClass(const SaleRules &rules) const;

    Row m_row;
};
