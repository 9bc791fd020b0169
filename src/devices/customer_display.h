#pragma once
#include "devices/display_text.h"
#include "devices/pole_display.h"
#include "devices/second_screen.h"

struct Shop;

/// What the customer sees of the sale, for as long as the sales screen is open: the pole display and the
/// second screen. A pole display that fails stays dark until the program starts again; the sale goes on.
class CustomerDisplay {
public:
    explicit CustomerDisplay(Shop &shop);

    void idle();
    /// `charged`: the total holds a service charge.
    void line(const DisplayLine &line, Decimal total, bool charged = false);
    /// Call it after a change of the sale's lines.
    void show(const Sale &sale, const SaleNews &news, const SaleDue &due);
    void due(Decimal total);
    void paid(Decimal due, Decimal paid); ///< paid 0: all tenders were taken back
    void change(Decimal change);

    /// Whether the change is also shown in a window, which is so only with the LED display.
    bool hasChangeWindow();
    /// Returns when everything is sent.
    void wait() { m_pole.wait(); }

private:
    DisplayFormat format();
    void show(const DisplayFormat &format, const DisplayText &text);

    Shop &m_shop;
    SecondScreen m_screen;
    PoleDisplay m_pole;
};
