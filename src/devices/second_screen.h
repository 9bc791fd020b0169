#pragma once
#include "schema/schema.h"
#include "trade/sale/discounts.h"

struct Shop;

/// The customer's second screen is drawn by another program. It reads two table files in the shop's folder:
/// scr2_data with the totals and scr2_datai with the lines of the sale.
/// A screen whose files can't be written stays as it is for the rest of this object's life; the sale goes on.
class SecondScreen {
public:
    using Fields = std::vector<schema::Field>;

    /// Switched on as the till's settings say.
    explicit SecondScreen(Shop &shop);
    /// For callers with a switch of their own. The files get the further fields that they lack.
    SecondScreen(Shop &shop, bool on, const Fields &moreInHead = {}, const Fields &moreInLines = {});

    /// Makes sure that the other program runs: scr2 in the shop's folder.
    void start();
    /// Tells it to quit.
    void stop();

    void clear(); ///< a new sale, or none
    void show(const Sale &sale, const SaleNews &news, const SaleDue &due);
    /// The head takes these fields. `lines` are all of the sale, each with its pkno; without them the list
    /// stays.
    void show(const Row &head, const std::optional<Rows> &lines);
    /// The head for a sale and its line at that place, or -1.
    static Row headOf(const Sale &sale, int line);
    void paid(Decimal due, Decimal paid);

private:
    void write(const std::function<void()> &files);
    void changeHead(const Row &changes);
    void markLines(const Rows &lines);

    Shop &m_shop;
    Row m_blankLine;
    QString m_head, m_items;
    Rows m_lines; ///< as in the file; those that left the sale are marked, not removed
    bool m_on;
};
