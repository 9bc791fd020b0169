/*
 * Starts the built program as a separate process and checks it from outside, by exit codes,
 * output, the folder and the change log. RunningProgram talks to its screen over the RFB protocol
 * and sends it keys; ProgramTest sets up a folder and polls the log that the program writes there.
 * A test first waits for a log entry that proves a window is up, and only then types into it. The
 * program is left by its own keys where its exit code matters, and is otherwise killed by the
 * destructor.
 */
#include "core/change_log.h"
#include "core/session.h"
#include "core/settings.h"
#include "support/test_shop.h"
#include <QCoreApplication>
#include <QProcess>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>
#include <QtEndian>
#include <gtest/gtest.h>

namespace {
QString zaradido() { return QCoreApplication::applicationDirPath() + "/zaradido"; }

/// The program itself, in a process of its own. Its screen and keyboard are reached through a socket.
class RunningProgram : public QProcess {
public:
    explicit RunningProgram(const QString &folder) {
        // Listening without a port number lets the system pick a free one. The server is closed
        // again before the program starts, since the program has to listen there itself.
        QTcpServer free;
        free.listen(QHostAddress::LocalHost);
        const quint16 port = free.serverPort();
        free.close();
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", QString("vnc:size=1024x768:port=%1").arg(port));
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedErrorChannel);
        start(zaradido(), {folder});
        // The program needs time before it listens, so the connection is tried again and again for
        // up to 20 seconds.
        const bool connected = QTest::qWaitFor(
            [&] {
                m_screen.connectToHost(QHostAddress::LocalHost, port);
                return m_screen.waitForConnected(100);
            },
            20000);
        EXPECT_TRUE(connected);
        // The opening of RFB 3.3, in strict turns: 12 bytes of version are awaited and answered,
        // then 4 bytes of security type are answered with the shared flag, and the 24 fixed bytes
        // about the screen are dropped.
        answer("RFB 003.003\n", 12);
        answer(QByteArray(1, 1), 4); // shared
        read(24);
    }
    ~RunningProgram() override {
        // Waiting after the kill makes sure that the process is gone before the QProcess is
        // destroyed.
        kill();
        waitForFinished();
    }

    /// "\r" is Enter.
    void type(const QString &keys) {
        // Control characters are moved to the range of the X key symbols: "\r" is 13 and becomes
        // 0xFF0D, the Return key, while "b" stays 98.
        for (const QChar key : keys) press(key.unicode() < 32 ? 0xFF00 + key.unicode() : key.unicode());
    }
    /// Again and again until the program ends: a key that arrives while windows change is lost.
    void leaveBy(quint32 key) {
        // At most 100 rounds of 200 ms, about 20 seconds. The checks below then tell a program
        // that hangs from one that crashed or ended with an error.
        for (int i = 0; i < 100 && state() == Running; ++i) {
            press(key);
            waitForFinished(200);
        }
        EXPECT_EQ(state(), NotRunning);
        EXPECT_EQ(exitStatus(), NormalExit);
        EXPECT_EQ(exitCode(), 0);
    }
    // X key symbols; function keys follow one another, so F9 is F5 plus 4.
    static constexpr quint32 Escape = 0xFF1B, F5 = 0xFFC2, F9 = 0xFFC6;

    void press(quint32 key) {
        // A key event has 8 bytes: type 4, the down flag, two bytes of padding and the key in
        // big-endian order. It is sent twice, pressed and then released.
        for (const char down : {1, 0}) {
            QByteArray event(8, 0);
            event[0] = 4;
            event[1] = down;
            qToBigEndian(key, event.data() + 4);
            m_screen.write(event);
        }
        m_screen.waitForBytesWritten(1000);
    }

private:
    void answer(const QByteArray &text, int expected) {
        // Reading comes first, because the other side waits for its answer only after it has sent
        // its own part.
        read(expected);
        m_screen.write(text);
    }
    void read(int bytes) {
        // Waits until the whole part has arrived and then discards it. Five seconds of silence
        // count as a failure.
        while (m_screen.bytesAvailable() < bytes)
            if (!m_screen.waitForReadyRead(5000)) return ADD_FAILURE() << "the program's screen is silent";
        m_screen.read(bytes);
    }
    QTcpSocket m_screen;
};

struct ProgramTest : testing::Test {
    TestFolder folder;

    // Called by the tests themselves, unlike the SetUp of the framework. The password goes through
    // standard input, which is closed to mark its end, and must not show up in the output.
    int setUp(const QByteArray &password) {
        QProcess run;
        run.start(zaradido(), {"--first-account", "boss", "--sample", folder.path()});
        run.write(password + '\n');
        run.closeWriteChannel();
        EXPECT_TRUE(run.waitForFinished());
        EXPECT_FALSE(run.readAllStandardOutput().contains(password));
        return run.exitCode();
    }

    /// Waits until the last entry of the change log is this one.
    bool logged(const QString &caption, const QString &account, const QString &action = {}) {
        const Settings settings(folder.path());
        const Session session;
        const Clock clock;
        ChangeLog log(folder.path(), settings, session, clock);
        // Another process writes the log, so it is read anew until the entry appears. An omitted
        // action means that okmark must be empty.
        return QTest::qWaitFor(
            [&] {
                const Rows entries = log.entries();
                if (entries.empty()) return false;
                const Row &last = entries.back();
                return last["sysname"].text() == caption && last["dbuser"].text() == account &&
                       last["okmark"].text() == action;
            },
            20000);
    }
};
}

TEST_F(ProgramTest, AnEmptyFolderBecomesAShopThatIsSignedInToByKeys) {
    ASSERT_EQ(setUp("secret"), 0);
    EXPECT_NE(setUp("other"), 0) << "the first account is set up once";

    RunningProgram till(folder.path());
    ASSERT_TRUE(logged("系統登入處理", ""));
    till.type("boss\rsecret");
    till.press(till.F5);
    EXPECT_TRUE(logged("後檯功能選單", "boss"));
    // The same key leaves the menu and then the sign-in window, hence the last entry is that of
    // the sign-in.
    till.leaveBy(till.F9);
    EXPECT_TRUE(logged("系統登入處理", "boss", "系統結束"));
}

TEST_F(ProgramTest, WithoutBig5ItSaysSoAndTouchesNothing) {
    QProcess run;
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    // The preloaded library is what takes Big5 away from the program. With it in front, the
    // address sanitizer would refuse to start over the order of libraries, so that check is off.
    environment.insert("LD_PRELOAD", QCoreApplication::applicationDirPath() + "/libstand_in.so");
    environment.insert("ASAN_OPTIONS", "verify_asan_link_order=0:detect_leaks=0");
    run.setProcessEnvironment(environment);
    run.start(zaradido(), {"--first-account", "boss", folder.path()});
    run.closeWriteChannel();
    ASSERT_TRUE(run.waitForFinished());
    EXPECT_EQ(run.exitCode(), 1);
    EXPECT_TRUE(run.readAllStandardError().contains("缺少 Big5"));
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}

TEST_F(ProgramTest, ASecondOneOnTheSameTillAsksFirst) {
    ASSERT_EQ(setUp("secret"), 0);
    RunningProgram till(folder.path());
    ASSERT_TRUE(logged("系統登入處理", ""));
    RunningProgram second(folder.path());
    // Escape declines the question, and the second program must end normally without disturbing
    // the first.
    second.leaveBy(second.Escape);
    EXPECT_EQ(till.state(), QProcess::Running);
}
