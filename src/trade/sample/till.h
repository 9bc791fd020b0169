#pragma once
#include "core/shop.h"
#include "trade/sale/sale.h"
#include <QRandomGenerator>

namespace sample {
/// The cashier of the sample shop, who takes the steps that a person takes at the till. Nothing is sold that
/// isn't on the shelf.
class Till {
public:
    /// `goods` are the records of what is on offer; the more of them in stock, the more often they are
    /// bought.
    Till(Shop &shop, const Rows &goods, QRandomGenerator &random);

    Sale sale;

    /// Begins a sale to this customer, or to a stranger.
    void start(const QString &customer = {});
    /// Sells this quantity of the goods, or what is left of them. scanUnit() sells the unit with this serial
    /// number.
    void scan(const QString &code, Decimal quantity = 1);
    void scanUnit(const QString &serial);
    /// Scans everyday goods this many times, and goes on until the sale has a line.
    void scanAny(int lines);

    /// What the tenders so far leave open.
    Decimal due() const { return sale.total() - sale.tendered(); }
    /// Pays all that is open, or at most so much of it.
    void pay(Tender tender) { pay(tender, due()); }
    void pay(Tender tender, Decimal atMost);

    enum Invoice { Paper, Carrier, Donated, None };
    /// Takes the rest in cash and stores the sale. Gives its number, or nothing for a sale without goods.
    QString finish(Invoice invoice = Paper);

private:
    QString digits(int count);

    Shop &m_shop;
    QRandomGenerator &m_random;
    Rows m_offer; ///< goods that are bought more often stand in it more often
};
}
