#pragma once
#include "devices/odbc.h"
#include <QDeadlineTimer>
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <csignal>
#include <unistd.h>

/// A real server behind the real ODBC layer: a PostgreSQL of the test's own, on a socket in a temporary
/// folder. It takes a second or two to start and ends with the test.
///
///     PrivatePostgres postgres;
///     postgres.serve(shop.devices);
///     postgres.connect()->execute("CREATE TABLE st_stock (stno char(10), stname varchar(20))");
///
/// Keep dates in varchar(8), which takes a blank one, and codes in char(n), which ignores trailing blanks.
class PrivatePostgres {
public:
    static constexpr const char *driver = "psqlodbcw.so";

    PrivatePostgres() {
        if (geteuid() == 0) QProcess::execute("chown", {"postgres", m_folder.path()});
        launch("initdb", {"-U", "shop", "-A", "trust", "-E", "UTF8", "--locale=C", "-N"});
        if (!m_process.waitForFinished(120000) || m_process.exitCode() != 0) fail();
        start();
    }
    ~PrivatePostgres() {
        stop();
        m_process.waitForFinished();
    }

    /// The account of the tests, which needs no password.
    ServerLogin login() const { return {m_folder.path(), "shop", "", "postgres"}; }
    std::unique_ptr<Server> connect() const { return openOdbc(driver, login()); }
    /// Whichever server the shop asks for, it gets this one.
    void serve(Devices &devices) const {
        devices.openServer = [this](const ServerLogin &) { return connect(); };
    }

    /// As if its power failed. May be called from any thread.
    void stop() {
        if (const pid_t pid = std::exchange(m_pid, 0)) kill(pid, SIGQUIT);
    }
    /// After stop(): it has all that was committed.
    void start() {
        m_process.waitForFinished();
        launch("postgres", {"-k", m_folder.path(), "-c", "listen_addresses=", "-c", "fsync=off"});
        m_pid = pid_t(m_process.processId());
        for (const QDeadlineTimer limit(120000); !answers(); QThread::msleep(20))
            if (limit.hasExpired() || m_process.waitForFinished(0)) fail();
    }
    /// Its own folder, with pg_hba.conf.
    QString dataFolder() const { return m_folder.filePath("db"); }

private:
    /// PostgreSQL refuses to run as root, and must not outlive a test that crashes.
    void launch(const QString &program, const QStringList &arguments) {
        const QDir versions("/usr/lib/postgresql");
        const QStringList found = versions.entryList(QDir::Dirs | QDir::NoDotAndDotDot);
        if (found.isEmpty()) throw std::runtime_error("PostgreSQL is not installed");
        QStringList all{"--pdeathsig=QUIT"};
        if (geteuid() == 0)
            all << "--reuid=postgres"
                << "--regid=postgres"
                << "--clear-groups";
        all << versions.filePath(found.last() + "/bin/" + program) << "-D" << dataFolder() << arguments;
        m_process.setWorkingDirectory(m_folder.path());
        m_process.setProcessChannelMode(QProcess::MergedChannels);
        m_process.setStandardOutputFile(m_folder.filePath("log"));
        m_process.start("setpriv", all);
        if (!m_process.waitForStarted()) fail();
    }

    bool answers() const try { return connect() != nullptr; } catch (const DeviceError &) {
        return false;
    }

    [[noreturn]] void fail() const {
        QFile log(m_folder.filePath("log"));
        log.open(QIODevice::ReadOnly);
        throw std::runtime_error("PostgreSQL did not start: " + log.readAll().toStdString());
    }

    QTemporaryDir m_folder{"/tmp/pg-XXXXXX"}; ///< the path of a socket has to be short
    QProcess m_process;
    pid_t m_pid = 0;
};
