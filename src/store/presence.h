#pragma once
#include <QString>
#include <chrono>
#include <functional>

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
    /// The same at a station's start. Whoever finds nobody else runs `first`; stations that start meanwhile
    /// wait for its end.
    bool arrive(const std::function<void()> &first);
    /// False while others are here; whoever was in stays in.
    bool beAlone();
    void leave();
    bool othersAreHere() const;

    /// A file server forgets a station that it hasn't heard of for 90 seconds, and then lets maintenance in.
    /// This comes in again, for the next write. Throws std::runtime_error, in words for the user, while
    /// maintenance runs and ever after it has run.
    void confirm();
    /// How long confirm() relies on its last answer.
    std::chrono::seconds trusted{20};

private:
    QByteArray lastMaintenance() const;

    const QString m_path;
    int m_file;
    enum { Outside, Inside, AllAlone } m_state = Outside;
    QByteArray m_maintenance; ///< the mark of the last one that this station knows of
    std::chrono::system_clock::time_point m_confirmed;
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
