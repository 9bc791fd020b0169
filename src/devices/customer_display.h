#pragma once
#include "devices/display_text.h"
#include "devices/second_screen.h"
#include <QThreadPool>
#include <atomic>

class BytePort;
struct Shop;

/// What the customer sees of the sale, for as long as the sales screen is open: the pole display and the
/// second screen. Bytes for the pole travel on a thread of their own, because it takes a tenth of a second
/// for its text and a scan must not wait for that. A pole display that fails stays dark until the program
/// starts again; the sale goes on.
class CustomerDisplay {
public:
    explicit CustomerDisplay(Shop &shop);
    ~CustomerDisplay();

    void idle();
    void line(const DisplayLine &line, Decimal total);
    /// After a change of the sale's lines.
    void show(const Sale &sale, const SaleNews &news);
    void due(Decimal total);
    void paid(Decimal due, Decimal paid); ///< paid 0: all tenders were taken back
    void change(Decimal change);

    /// The change window belongs to the LED display only.
    bool hasChangeWindow();
    /// Returns when everything is sent.
    void wait() { m_thread.waitForDone(); }

private:
    void noteFailure();
    DisplayFormat format();
    void show(const DisplayFormat &format, const DisplayText &text);

    Shop &m_shop;
    SecondScreen m_screen;
    QThreadPool m_thread;             ///< one thread, which owns the port
    std::unique_ptr<BytePort> m_port; ///< held by the LED display only
    std::atomic<bool> m_failed = false;
};
