/*
 * Runs a private cupsd for each test. SetUp writes its configuration into a temporary folder,
 * starts it, waits for its socket and points the CUPS library there, so that code which prints
 * through the library meets these queues. The two static helpers then ask the same server what
 * arrived.
 */
#pragma once
#include <QDeadlineTimer>
#include <QDir>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <cups/cups.h>
#include <gtest/gtest.h>

/// A print server of the test's own, with the queues "open", "shut" and "laser", which has a driver and two
/// trays. It keeps its jobs.
class PrintQueue : public testing::Test {
protected:
    void SetUp() override {
        const QString socket = m_folder.filePath("socket");
        for (const char *each : {"spool/tmp", "cache", "state", "ppd"}) QDir(m_folder.path()).mkpath(each);
        // No Deny line follows the order, so requests are allowed without a login.
        write("cupsd.conf", "Listen " + socket +
                                "\nBrowsing No\n<Policy default>\n<Limit All>\n"
                                "Order deny,allow\n</Limit>\n</Policy>\n");
        write("files.conf", QString("ServerRoot %1\nRequestRoot %1/spool\nTempDir %1/spool/tmp\n"
                                    "CacheDir %1/cache\nStateDir %1/state\nAccessLog %1/log\n"
                                    "ErrorLog %1/log\nPageLog %1/log\nPrintcap %1/printcap\n")
                                .arg(m_folder.path()));
        // A stopped queue takes jobs but does not print them, so they stay to be looked at. One
        // that is not accepting turns them away.
        const QString queue =
            "<Printer %1>\nDeviceURI file:///dev/null\nState Stopped\nAccepting %2\n</Printer>\n";
        write("printers.conf",
              queue.arg("open", "Yes") + queue.arg("shut", "No") + queue.arg("laser", "Yes"));
        // cupsd finds the driver by the name of the queue, so the two have to match.
        write("ppd/laser.ppd", laserDriver);
        // The -f keeps cupsd in the foreground, where QProcess can watch and end it. The kernel
        // kills it if the test crashes.
        m_server.start("setpriv", {"--pdeathsig=KILL", "/usr/sbin/cupsd", "-f", "-c",
                                   m_folder.filePath("cupsd.conf"), "-s", m_folder.filePath("files.conf")});
        // Ends when the socket appears, and fails after a minute or as soon as cupsd has exited.
        for (const QDeadlineTimer limit(60000); !QFile::exists(socket); QThread::msleep(20))
            ASSERT_FALSE(limit.hasExpired() || m_server.waitForFinished(0)) << "cupsd did not start";
        cupsSetServer(qPrintable(socket));
    }

    void TearDown() override {
        // Null brings back the default server for later tests.
        cupsSetServer(nullptr);
        m_server.kill();
        m_server.waitForFinished();
    }

    static int jobsOf(const char *queue) {
        cups_job_t *jobs = nullptr;
        // Counts the jobs of all users, finished ones included.
        const int count = cupsGetJobs(&jobs, queue, 0, CUPS_WHICHJOBS_ALL);
        cupsFreeJobs(count, jobs);
        return count;
    }

    /// As the server holds it for the last job.
    static QString lastJobs(const char *attribute) {
        ipp_t *request = ippNewRequest(IPP_OP_GET_JOBS);
        ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_URI, "printer-uri", nullptr, "ipp://localhost/");
        ippAddString(request, IPP_TAG_OPERATION, IPP_TAG_KEYWORD, "requested-attributes", nullptr, "all");
        // Frees the request as well, so just the answer is left to delete.
        ipp_t *answer = cupsDoRequest(CUPS_HTTP_DEFAULT, request, "/");
        // Each match overwrites the one before, so the last one in the answer remains. Without a
        // match the text is empty.
        char value[100] = "";
        for (ipp_attribute_t *found = ippFindAttribute(answer, attribute, IPP_TAG_ZERO); found;
             found = ippFindNextAttribute(answer, attribute, IPP_TAG_ZERO))
            ippAttributeString(found, value, sizeof value);
        ippDelete(answer);
        return value;
    }

private:
    // A minimal driver with A4 paper and the trays Upper and Lower, of which Lower is the default.
    static constexpr const char *laserDriver = R"(*PPD-Adobe: "4.3"
*FileVersion: "2.7"
*NickName: "Laser"
*cupsFilter: "application/pdf 0 -"
*OpenUI *PageSize: PickOne
*DefaultPageSize: A4
*PageSize A4: ""
*CloseUI: *PageSize
*ImageableArea A4: "10 10 585 832"
*PaperDimension A4: "595 842"
*OpenUI *InputSlot: PickOne
*DefaultInputSlot: Lower
*InputSlot Upper: ""
*InputSlot Lower: ""
*CloseUI: *InputSlot
*DefaultMediaType: Plain
*DefaultStpDitherAlgorithm: Ordered
)";

    void write(const char *name, const QString &text) {
        QFile file(m_folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text.toUtf8());
    }

    QTemporaryDir m_folder{"/tmp/cups-XXXXXX"}; ///< the path of a socket has to be short
    QProcess m_server;
};
