#pragma once
#include "trade/sale.h"

struct Shop;

/// The customer's second screen is drawn by another program. It reads two table files in the shop's folder:
/// scr2_data with the totals and scr2_datai with the lines of the sale.
/// A screen whose files can't be written stays as it is for the rest of this object's life; the sale goes on.
class SecondScreen {
public:
    explicit SecondScreen(Shop &shop);

    /// Makes sure that the other program runs: scr2 in the shop's folder.
    void start();
    /// Tells it to quit.
    void stop();

    void clear(); ///< a new sale, or none
    void show(const Sale &sale, const SaleNews &news);
    void paid(Decimal due, Decimal paid);

private:
    void write(const std::function<void()> &files);
    void changeHead(const Row &changes);
    void markLines(const Sale &sale, bool withRemark);

    Shop &m_shop;
    Row m_blankLine;
    QString m_head, m_items;
    Rows m_lines; ///< as in the file; those that left the sale are marked, not removed
    bool m_on;
};
