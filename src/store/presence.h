#pragma once
#include <QString>
#include <chrono>
#include <functional>

/// The lock that tells which stations are in the data folder. Every station shares it as long as it runs;
/// maintenance takes it alone. A station that dies loses it at once.
class Presence {
public:
    /// Throws StoreError when the folder can't be written.
    explicit Presence(const QString &dataFolder);
    ~Presence();
    Presence(const Presence &) = delete;

    /// Enters beside the other stations. False while one of them is here alone.
    bool enter();
    /// Enters at a station's start. A station that finds no other runs `first`; those that start meanwhile
    /// wait until that has ended.
    bool arrive(const std::function<void()> &first);
    /// Takes the folder for this station alone. False while others are here; a station that had entered then
    /// stays in.
    bool beAlone();
    void leave();
    bool othersAreHere() const;

    /// Takes the lock again before a write: a file server forgets a station that it hasn't heard from for 90
    /// seconds, and then lets maintenance in. Throws std::runtime_error, in words for the user, while
    /// maintenance runs, and from then on.
    void confirm();
    /// How long confirm() relies on its last answer.
    std::chrono::seconds trusted{20};

private:
    QByteArray lastMaintenance() const;

    const QString m_path;
    int m_file;
    enum { Outside, Inside, AllAlone } m_state = Outside;
    QByteArray m_maintenance; ///< the mark that the last maintenance left in the lock file
    std::chrono::system_clock::time_point m_confirmed;
};

/// A lock that one station at a time holds, until it lets go or dies. Converts to false when another has it.
class Turn {
public:
    /// `name` is that of the lock's file. Throws StoreError when the folder can't be written.
    Turn(const QString &dataFolder, const QString &name);
    ~Turn();
    Turn(const Turn &) = delete;
    explicit operator bool() const { return m_held; }

private:
    const int m_file;
    const bool m_held;
};

/// Keeps the other stations out for as long as it lives. Converts to false when others were here.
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
