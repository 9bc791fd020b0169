#pragma once
#include "core/clock.h"
#include "core/messages.h"
#include "store/row.h"
#include <QDir>
#include <condition_variable>
#include <mutex>
#include <thread>

class Settings;
class Store;
struct Session;

/// Who did what and when, for an owner who looks into something later. The entries lie in a file of their
/// own, written by a thread of its own: the log never delays or fails the work it records.
class ChangeLog {
public:
    ChangeLog(const QDir &folder, const Settings &settings, const Session &session, const Clock &clock);
    /// Writes the entries that are still waiting.
    ~ChangeLog();

    /// `control` is the name of the button that acted; those of the command bar are written in words.
    void insert(const QString &caption, const QString &document, const QString &control,
                const QString &action, const QString &detail = {});

    /// What insert() would write, for a log that lies elsewhere. Empty while the log is off.
    Row entry(const QString &caption, const QString &document, const QString &control,
              const QString &action) const;

    /// All entries in order, including those that wait to be written.
    Rows entries();
    /// Called at the start: when there are more than 10,000 entries, moves them into a CSV file in `upd`.
    void archive(Messages &messages);

private:
    void run(std::stop_token stop);
    void writeWaiting();
    Store &file();

    QDir m_folder;
    const Settings &m_settings;
    const Session &m_session;
    const Clock &m_clock;
    const QString m_run; ///< tells the runs of the program apart

    std::mutex m_fileMutex; ///< taken before m_mutex
    std::unique_ptr<Store> m_file;
    std::mutex m_mutex;
    std::condition_variable_any m_arrived;
    Rows m_waiting;
    std::jthread m_writer;
};
