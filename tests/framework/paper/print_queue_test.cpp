#include "devices/printers.h"
#include "framework/paper/report_print.h"
#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QPrinter>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <cups/cups.h>
#include <gtest/gtest.h>

namespace {
/// A print server of the test's own, with the queues "open" and "shut". It keeps its jobs.
class PrintQueue : public testing::Test {
protected:
    void SetUp() override {
        const QString socket = m_folder.filePath("socket");
        for (const char *each : {"spool/tmp", "cache", "state"}) QDir(m_folder.path()).mkpath(each);
        write("cupsd.conf", "Listen " + socket +
                                "\nBrowsing No\n<Policy default>\n<Limit All>\n"
                                "Order deny,allow\n</Limit>\n</Policy>\n");
        write("files.conf", QString("ServerRoot %1\nRequestRoot %1/spool\nTempDir %1/spool/tmp\n"
                                    "CacheDir %1/cache\nStateDir %1/state\nAccessLog %1/log\n"
                                    "ErrorLog %1/log\nPageLog %1/log\nPrintcap %1/printcap\n")
                                .arg(m_folder.path()));
        const QString queue =
            "<Printer %1>\nDeviceURI file:///dev/null\nState Stopped\nAccepting %2\n</Printer>\n";
        write("printers.conf", queue.arg("open", "Yes") + queue.arg("shut", "No"));
        m_server.start("setpriv", {"--pdeathsig=KILL", "/usr/sbin/cupsd", "-f", "-c",
                                   m_folder.filePath("cupsd.conf"), "-s", m_folder.filePath("files.conf")});
        for (const QDeadlineTimer limit(60000); !QFile::exists(socket); QThread::msleep(20))
            ASSERT_FALSE(limit.hasExpired() || m_server.waitForFinished(0)) << "cupsd did not start";
        cupsSetServer(qPrintable(socket));
    }

    void TearDown() override {
        cupsSetServer(nullptr);
        m_server.kill();
        m_server.waitForFinished();
    }

    static int jobsOf(const char *queue) {
        cups_job_t *jobs = nullptr;
        const int count = cupsGetJobs(&jobs, queue, 0, CUPS_WHICHJOBS_ALL);
        cupsFreeJobs(count, jobs);
        return count;
    }

private:
    void write(const char *name, const QString &text) {
        QFile file(m_folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text.toUtf8());
    }

    QTemporaryDir m_folder{"/tmp/cups-XXXXXX"}; ///< the path of a socket has to be short
    QProcess m_server;
};
}

TEST_F(PrintQueue, ARefusedJobIsNotPrintedAndDoesNotSpoilTheNext) {
    Report report(ReportLayout::list({{"代號", "goodno", 30}}, {}), Rows{Row{{"goodno", "A01"}}}, Row(),
                  QString());
    const auto refusing = openPrinter("shut", "list");
    EXPECT_THROW(printReport(report, *refusing, {}, {}), DeviceError);
    EXPECT_TRUE(printReport(report, *openPrinter("open", "list"), {}, {}));
    EXPECT_THROW(printRaw("shut", "bytes"), DeviceError);
    printRaw("open", "bytes");
    EXPECT_EQ(jobsOf("shut"), 0);
    EXPECT_EQ(jobsOf("open"), 2);
}
