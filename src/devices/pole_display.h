#pragma once
#include <QThreadPool>
#include <atomic>
#include <memory>

class BytePort;
struct Shop;

/// The line to the pole display. Bytes travel on a thread of their own, because the display takes a tenth of
/// a second for its text and a scan must not wait for that. A failure stops nobody.
class PoleDisplay {
public:
    enum AfterFailure {
        StaysDark, ///< until the program starts again
        TriesAgain
    };

    PoleDisplay(Shop &shop, AfterFailure afterFailure);
    ~PoleDisplay();

    /// Only the LED display keeps its port open.
    void send(const QByteArray &bytes, bool staysOpen);
    bool isDark();
    /// Returns when everything is sent.
    void wait() { m_thread.waitForDone(); }

private:
    void noteFailure();

    Shop &m_shop;
    const AfterFailure m_afterFailure;
    QThreadPool m_thread; ///< one thread, which owns the port
    std::unique_ptr<BytePort> m_port;
    std::atomic<bool> m_failed = false;
};
