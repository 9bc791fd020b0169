#include "devices/mail.h"
#include "devices/mail_program.h"
#include "devices/network.h"
#include "devices/sms.h"
#include "support/source_file.h"
#include "support/test_outside.h"
#include "support/test_shop.h"
#include <QCoreApplication>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QScopeGuard>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTest>

namespace {
QString problemOf(const std::function<void()> &steps) {
    try {
        steps();
    } catch (const MailRefused &refused) {
        return "refused: " + refused.text();
    } catch (const DeviceError &error) {
        return error.text();
    }
    return {};
}

struct MailServerTest : testing::Test {
    TestShop shop;
    QProcess process;
    MailServer server{{}, "shop@x.tw", "hush", shop.folder.filePath("certificate")};

    void SetUp() override {
        const QString key = shop.folder.filePath("key");
        process.start("openssl",
                      {"req", "-x509", "-newkey", "ed25519", "-nodes", "-subj", "/CN=test", "-addext",
                       "subjectAltName=IP:127.0.0.1", "-keyout", key, "-out", server.certificates});
        ASSERT_TRUE(process.waitForFinished(60000));
        process.start("/usr/bin/python3",
                      {sourceFile("tests/devices/mail_server.py"), server.certificates, key});
        server.host = "127.0.0.1:" + nextLine().trimmed();
    }
    void TearDown() override {
        process.closeWriteChannel();
        process.waitForFinished();
    }
    QByteArray nextLine() {
        while (!process.canReadLine() && process.waitForReadyRead(60000)) {
        }
        return process.readLine();
    }
    QJsonObject received() { return QJsonDocument::fromJson(nextLine()).object(); }
};
}

TEST_F(MailServerTest, MailsArriveWholeAndARefusedOneStopsNoOther) {
    const auto line = openMailLine(server);
    const QString subject = QString("許功蓋的週年慶 =?x?= 🎉 ").repeated(4) + '!';
    line->send({{"a@x.tw"},
                subject,
                "第一行\n.\n第三行",
                {writeFile(shop.folder.filePath("價目 \"表\".bin"), "\xff\r\n")}},
               {});
    QJsonObject mail = received();
    EXPECT_EQ(mail["envelope"].toString(), "shop@x.tw a@x.tw");
    EXPECT_EQ(mail["subject"].toString(), subject);
    EXPECT_EQ(mail["body"].toString(), "第一行\r\n.\r\n第三行");
    EXPECT_EQ(mail["files"].toString(), "價目 \"表\".bin=ff0d0a");

    EXPECT_EQ(problemOf([&] { line->send({{"nobody@x.tw"}}, {}); }), "refused: 主機拒絕 (550)");
    line->send({{"b@x.tw"}}, {});
    EXPECT_EQ(received()["to"].toString(), "b@x.tw");
}

TEST_F(MailServerTest, WantsTheRightPasswordAndAKnownCertificate) {
    MailServer wrong = server, unknown = server;
    wrong.password = "guess";
    unknown.certificates.clear();
    EXPECT_EQ(problemOf([&] { openMailLine(wrong)->send({{"a@x.tw"}}, {}); }), "主機不接受此帳號或密碼");
    EXPECT_EQ(problemOf([&] { openMailLine(unknown)->send({{"a@x.tw"}}, {}); }), "無法確認主機的憑證");
}

TEST_F(MailServerTest, TheDirectSenderKeepsABlindCopyAndTellsWhatCameOfIt) {
    shop.settings.setNamed("smtphost", server.host);
    shop.devices.openMail = [&](MailServer given) {
        given.certificates = server.certificates;
        return openMailLine(given);
    };
    const QString file = writeFile(shop.folder.filePath("a.txt"), "A");
    const auto send = [&](const QString &attachments) {
        return SendMailByGmail(shop, "me@x.tw", "a@x.tw; b@x.tw", "Hi", "<html>Hi", attachments, "me",
                               "hush");
    };
    EXPECT_FALSE(send(file + ";/no/such"));
    EXPECT_EQ(shop.messages.last(), "W傳送失敗\n錯誤訊息: 找不到附件 /no/such");
    ASSERT_TRUE(send(file + ";;/no/such"));
    const QJsonObject mail = received();
    EXPECT_EQ(mail["envelope"].toString(), "me@x.tw a@x.tw b@x.tw me@x.tw");
    EXPECT_EQ(mail["to"].toString(), "a@x.tw, b@x.tw");
    EXPECT_EQ(mail["type"].toString() + ' ' + mail["files"].toString(), "text/html a.txt=41");
}

TEST(Mail, NothingTypedBecomesAHeaderAnOptionOrAField) {
    for (const char *address :
         {"a@x.tw\r\nBcc: b@x.tw", "a@x.tw\n", "--attach@x.tw", "a@x.tw?attach=/etc/passwd", "mailto:a@x.tw",
          "a%0a@x.tw", "a@x.tw> NOTIFY=NEVER", "nobody"})
        EXPECT_THROW(checkMail({{address}}), MailRefused) << address;
    EXPECT_THROW(checkMail({{"a@x.tw"}, "Hi\nBcc: b@x.tw"}), MailRefused);
    EXPECT_NO_THROW(checkMail({mailAddresses(" o'neil.a+b@mail.x-y.tw, c@x.tw "), "--help"}));
}

TEST(Mail, TheMailProgramIsHandedWhatWasGiven) {
    QTemporaryDir folder;
    const QString program = writeFile(folder.filePath("mailer"),
                                      "#!/bin/sh\nprintf %s \"$1\" >\"$0.new\"; mv \"$0.new\" \"$0.link\"\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::ExeOwner);
    qputenv("MAILER", program.toUtf8());
    const auto restore = qScopeGuard([path = qgetenv("PATH")] {
        qunsetenv("MAILER");
        qputenv("PATH", path);
    });
    const auto linkFor = [&](const Mail &mail) {
        QFile link(program + ".link");
        link.remove();
        openMailProgram(mail);
        EXPECT_TRUE(QTest::qWaitFor([&] { return link.open(QFile::ReadOnly); }, 60000));
        return link.readAll();
    };
    EXPECT_EQ(linkFor({{"a@x.tw"}, "a&cc=b", "好"}), "mailto:a@x.tw?subject=a%26cc%3Db&body=%E5%A5%BD");
    EXPECT_EQ(linkFor({}), "mailto:");
    qputenv("PATH", folder.path().toUtf8());
    EXPECT_THROW(openMailProgram({}), DeviceError);
}

TEST(Sms, IsOneRequestInBig5WhoseFailureNeverShowsThePassword) {
    QTcpServer gateway;
    ASSERT_TRUE(gateway.listen(QHostAddress::LocalHost));
    QByteArray request, answer = "HTTP/1.0 200 OK\r\n\r\nstatuscode=e";
    QObject::connect(&gateway, &QTcpServer::newConnection, [&] {
        QTcpSocket *socket = gateway.nextPendingConnection();
        QObject::connect(socket, &QTcpSocket::readyRead, [&, socket] {
            request = socket->readAll().split('\r').first();
            if (answer.isEmpty()) return;
            socket->write(answer);
            socket->disconnectFromHost();
        });
    });
    TestShop shop;
    shop.devices.httpGet = httpGet;
    shop.settings.set(Setting::sms_account, "shop");
    shop.settings.set(Setting::sms_password, "p&w");
    const auto send = [&] {
        request.clear();
        sendSms(shop, " 0911-22 3 ", "許功+\n~", [&] {
            QCoreApplication::processEvents();
            return request.isEmpty() || !answer.isEmpty(); // the user stops a gateway that stays silent
        });
    };
    EXPECT_TRUE(problemOf(send).startsWith("尚未設定簡訊主機"));
    shop.settings.setNamed("smshost", QString("127.0.0.1:%1").arg(gateway.serverPort()));
    EXPECT_EQ(problemOf(send), "");
    EXPECT_EQ(request,
              "GET /SmSendGet.asp?username=shop&password=p%26w&dstaddr=0911-22%203&DestName=&dlvtime="
              "&vldtime=&smbody=%B3%5C%A5%5C%2B%0A~&response= HTTP/1.1");
    answer = "HTTP/1.0 503 Busy\r\n\r\n";
    EXPECT_EQ(problemOf(send), "主機拒絕 (503)");
    answer.clear();
    EXPECT_EQ(problemOf(send), "已停止");
    gateway.close();
    EXPECT_EQ(problemOf(send), "無法連線到主機");
}
