#pragma once
#include <QLabel>

struct Devices;

/// Says in red how many scans were not taken because something else stood in front. A code leaves the count
/// when it is entered after all; a touch puts the notice away.
class MissedScans : public QLabel {
public:
    explicit MissedScans(Devices &devices);

    /// Counts a missed scan, with a sound.
    void add(const QString &code);
    void entered(const QString &code);
    int count() const { return int(m_codes.size()); }
    /// Forgets so many of the oldest missed scans.
    void forget(int count);

protected:
    void mousePressEvent(QMouseEvent *) override { forget(count()); }

private:
    void showCount();

    Devices &m_devices;
    QStringList m_codes;
};

/// "有 2 筆掃描未輸入…"
QString missedScansText(int count);
