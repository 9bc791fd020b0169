#pragma once
#include "store/store.h"
#include <QElapsedTimer>

/// The open database file of a Store: how it waits for other stations, and what its errors mean.
class Connection {
public:
    /// Makes the file when there is none. Throws StoreError, and std::runtime_error for an unfit drive.
    Connection(const QString &file, std::function<void(bool)> waiting);
    ~Connection();
    Connection(const Connection &) = delete;

    sqlite3 *handle() const { return m_db; }
    bool isShared() const { return m_shared; }

    /// Runs a statement that may have to wait for a lock. After a second it waits outside of SQLite, where
    /// `waiting` can safely keep the screen alive, and then runs the statement again.
    void patiently(bool commits, const std::function<void()> &statement);
    StoreError lastError(const QString &where) const;

private:
    static int nap(void *connection, int tries);

    sqlite3 *m_db = nullptr;
    const bool m_shared;
    const std::function<void(bool)> m_waiting;
    QElapsedTimer m_lockedOut;
    bool m_canReturn = false; ///< the statement that waits can be run again
    bool m_told = false;      ///< m_waiting has heard of this wait
};
