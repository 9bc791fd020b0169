#pragma once
#include <QString>

/// Who is in the data folder? Every station stays here as long as it runs, and maintenance wants to be alone.
/// A station that dies leaves at once.
class Presence {
public:
    /// Throws StoreError when the folder can't be written.
    explicit Presence(const QString &dataFolder);
    ~Presence();
    Presence(const Presence &) = delete;

    /// Comes in beside the others. False while a station is here alone.
    bool enter();
    /// False while others are here; whoever was in stays in.
    bool beAlone();
    void leave();

private:
    bool lock(bool alone);
    qintptr m_file = -1;
    bool m_inside = false;
};

/// Alone for as long as this lives, then among the others again. Converts to false when others were here.
class Alone {
public:
    explicit Alone(Presence &presence) : m_presence(presence), m_alone(presence.beAlone()) {}
    ~Alone() {
        if (m_alone) m_presence.enter();
    }
    Alone(const Alone &) = delete;
    explicit operator bool() const { return m_alone; }

private:
    Presence &m_presence;
    bool m_alone;
};
