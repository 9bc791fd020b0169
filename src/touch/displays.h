#pragma once
#include "core/settings.h"
#include "devices/display_text.h"
#include "devices/pole_display.h"
#include "devices/second_screen.h"

namespace touch {
/// What the pole display shows after a touch.
struct PoleLayout {
    /// The one number of a display without rows.
    enum LedNumber { NoLed, Total, Price, Amount } led = NoLed;

    /// '0' two plain rows, '1' three of double-width characters, '2' with two for the name; 0 sends nothing.
    char rows = 0;
    int width = 30;       ///< bytes of a row
    bool letters = false; ///< PRICE: and TOTAL: in place of name and quantity
    bool runsOn = false;  ///< the quantity follows a short name at once, as the sale tiles send it

    /// The two usual displays: 30 bytes with the goods' name, or 20 letters.
    static PoleLayout usual(bool withName);
    /// With the models numbered as for the sales screen: '0' 30 bytes, '1' 20 characters, '2' LED.
    static PoleLayout ofModel(const Settings &settings, Setting on, Setting model,
                              Setting ledContent = Setting::disp_disp8_content);
    /// `mode` is '0' for the goods' names, '1' for letters, '2' for the LED.
    static PoleLayout ofWidth(const Settings &settings, Setting mode, Setting rows, Setting width);
};

QByteArray poleBytes(const PoleLayout &layout, const SaleRules &rules, const DisplayLine &line,
                     Decimal total);

/// What the second screen gets after a touch.
struct ScreenFeed {
    bool head = false, lines = false;
    bool withRemark = false;  ///< after the name in the head
    bool countsLines = false; ///< in place of the tally's count
    bool member = false;      ///< the customer's details and the lines' time units
};

/// The customer's two displays. Neither ever stops a touch.
class Displays {
public:
    explicit Displays(Shop &shop);

    /// The sale's current line and total.
    void show(const Sale &sale, const PoleLayout &layout);
    void show(const Sale &sale, const ScreenFeed &feed, Decimal count);
    void clear();
    /// Makes sure that the second screen's program runs.
    void startScreen() { screen(false).start(); }
    /// Returns when everything is sent.
    void wait() { m_pole.wait(); }

private:
    SecondScreen &screen(bool withMember);
    Row memberOf(const Sale &sale) const;

    Shop &m_shop;
    PoleDisplay m_pole;
    std::optional<SecondScreen> m_screen; ///< from its first use on
    bool m_withMember = false;
};
}
