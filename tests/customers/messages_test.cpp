/*
 * Checks mails and text messages to customers and suppliers, from the choice of recipients to the
 * report on who was missed. The fixture swaps the sample customers for four of its own; a run is
 * loaded, ticked and sent through the window. The test devices record what goes out and fail for
 * whatever matches their unreachable list, so a test sets that list before it clicks send. After a
 * failed run the ticks tell who is still to be served.
 */
#include "customers/member.h"
#include "framework/forms/line_grid.h"
#include <QProgressDialog>
#include <QPushButton>
#include <QTableView>

namespace {
struct Messaging : MemberTest {
    Messaging() {
        // The sample customers go, so that single letters name everyone in a list. D has neither
        // mail address, mobile number nor birth date and stands for the customer who cannot be
        // reached.
        shop.store.write([&] { shop.store.execute("DELETE FROM ctm"); });
        const struct {
            const char *code, *address, *email, *mobile;
            QDate born;
        } all[] = {{"A", "台北市大安區", "a@x.tw", "0911", {1980, 3, 12}},
                   {"B", "新北市", "b@x.tw", "0922", {1990, 3, 5}},
                   {"C", "台北市", "c@x.tw", "0933", {1970, 12, 5}},
                   {"D", "台北市", "", "", {}}};
        for (const auto &each : all)
            shop.add("ctm", {{"ctmno", each.code},
                             {"ctmname", QString("客") + each.code},
                             {"addressc", each.address},
                             {"email", each.email},
                             {"mobtel", each.mobile},
                             {"birthdate", each.born}});
        shop.settings.setNamed("smtphost", "mail.test");
        shop.settings.setNamed("smtpacc", "shop@x.tw");
        shop.settings.setNamed("smshost", "sms.test");
        // A recognisable word, so that a test can look for it in the messages shown.
        shop.settings.set(Setting::sms_password, "hush");
    }
    /// The codes in the list, those that are ticked with a star.
    static QString listed(QWidget &window) {
        QString codes;
        for (const Row &entry : window.findChild<LineGrid *>()->lines())
            codes += entry.at(0).text() + (entry["sendmark"].on() ? "*" : "");
        return codes;
    }
    static void tickAll(QWidget &window) {
        // Loading fills the list, so it has to come before ticking all of it.
        click(window, "load");
        click(window, "all");
    }
    QString mailed() {
        QStringList to;
        // The exchange empties the record of sent mails, so each call names just those sent since
        // the last one. Subjects and bodies must be read before it.
        for (const Mail &mail : std::exchange(shop.devices.mails, {})) to << mail.to;
        return to.join(' ');
    }
};
}

TEST_F(Messaging, RecipientsAreFoundByAddressAndBirthday) {
    const struct {
        const char *address, *month, *day, *found;
    } cases[] = {{"", "0", "0", "ABCD"}, {"台北", "0", "0", "ACD"}, {"", "3", "0", "AB"},
                 {"", "0", "5", "BC"},   {"北市", "3", "5", "B"},   {"", "13", "0", ""}};
    in("mailctm", [&](QWidget &window) {
        // 0 leaves month or day open, which also lets in D without a birth date. The address is
        // matched anywhere: 北市 is part of both 台北市 and 新北市, and 3/5 then leaves B. Month 3 finds A
        // and B, day 5 finds B and C.
        for (const auto &c : cases) {
            fill(window, "address", c.address);
            fill(window, "month", c.month);
            fill(window, "day", c.day);
            click(window, "load");
            EXPECT_EQ(listed(window), c.found);
        }
        // One message in all: the cases with hits load silently, and the last one, month 13,
        // reports that nothing was found.
        EXPECT_EQ(shop.messages.asked, QStringList("W無此期間資料"));

        window.findChild<QTableView *>()->setFocus();
        // The focus has to reach the table before keys are typed. The last search left no codes in
        // the list, so the typed one is in its first row.
        QCoreApplication::processEvents();
        type(window, "B\r.org\r"); // a code brings its record, whose address is typed over
        const Row typed = window.findChild<LineGrid *>()->lines().front();
        EXPECT_EQ(typed["ctmname"].text() + typed["email"].text(), "客B.org");
    });
    for (const char *name : {"mailsup", "smsgsup"})
        in(name, [&](QWidget &window) {
            tickAll(window);
            picture(window, name);
            // The fixture emptied only the customers, so these windows still find the four entries
            // of the sample.
            EXPECT_EQ(listed(window).count(u'*'), 4);
        });
}

TEST_F(Messaging, AMailRunNamesWhoWasMissedAndSendsNothingTwice) {
    in("mailctm", [&](QWidget &window) {
        click(window, "load");
        // The list is loaded but nothing is ticked or written yet, so the send is refused.
        click(window, "send");
        EXPECT_EQ(shop.messages.last(), "W傳送資料未建立!");

        tickAll(window);
        fill(window, "subject", " 週年慶 ");
        fill(window, "body", "全館\n九折");
        picture(window, "mailctm");
        // With the mail host itself down, A's mail reports the error and B's is not tried any
        // more.
        shop.devices.unreachable = {"mail.test"};
        click(window, "send");
        EXPECT_TRUE(holds(shop.messages.last(), "客A a@x.tw：no server\n客B b@x.tw：未傳送"));

        // Now one address fails and the run goes on: A and C are served and lose their ticks, B
        // keeps its own. D, who has no address, is no longer listed.
        shop.devices.unreachable = {"b@"};
        click(window, "send");
        // The blanks around the subject are trimmed, the line break in the body is kept.
        EXPECT_EQ(shop.devices.mails.at(0).subject + shop.devices.mails.at(0).body, "週年慶全館\n九折");
        EXPECT_EQ(mailed(), "a@x.tw c@x.tw");
        EXPECT_TRUE(holds(shop.messages.last(), "以下1筆未送達,仍勾選於清單中:\n客B"));
        EXPECT_EQ(listed(window), "AB*C");

        shop.devices.unreachable = {};
        // Sends again with the ticks as they were left, so B alone gets a mail.
        click(window, "send");
        EXPECT_EQ(mailed(), "b@x.tw");
        EXPECT_EQ(shop.messages.last(), "S通知郵件傳送完成!");
    });
}

TEST_F(Messaging, OneMailGoesThroughTheMailProgramOrTheServer) {
    QFile offer(shop.folder.filePath("offer.pdf"));
    ASSERT_TRUE(offer.open(QFile::WriteOnly));
    // Runs through the refused attachments first and ends with one that is accepted, all in the
    // same window. A failing ASSERT leaves this lambda but not the whole test.
    const auto write = [&](QWidget &window) {
        picture(window, "addmail");
        fill(window, "attachment", "/no/such.pdf");
        click(window, "SCMDBTN1");
        EXPECT_EQ(shop.messages.last(), "W找不到附件 /no/such.pdf");
        // Stays open during the loop, because the second path goes through its descriptor.
        // Resolved through the link, /dev/fd/../.. is /proc and the path reaches the store's file;
        // shortened as mere text it would read /self/fd/N.
        QFile data(shop.store.file());
        ASSERT_TRUE(data.open(QFile::ReadOnly));
        // /dev/fd is a link into /proc: what follows it leads elsewhere than it reads.
        const QString roundabout = QString("/dev/fd/../../self/fd/%1").arg(data.handle());
        for (const QString &file : {data.fileName(), roundabout}) {
            // Cleared each round, so that the message checked below belongs to this file.
            shop.messages.asked.clear();
            fill(window, "attachment", file);
            click(window, "SCMDBTN1");
            EXPECT_EQ(shop.messages.last(), "W系統的資料檔與設定檔不可作為附件") << file.toStdString();
        }
        fill(window, "attachment", offer.fileName());
        fill(window, "attention", "王經理");
        fill(window, "body", "報價如附件");
        // From here on asked holds what the accepted mail alone brings up.
        shop.messages.asked.clear();
        click(window, "SCMDBTN1");
    };
    const Values customer{"客戶", "A", "客A", "a@x.tw"};
    // With this setting the mail is handed to the mail program and lands in composed; without it
    // the server gets it and it lands in mails, the attention line put before the body.
    shop.settings.set(Setting::mail_show_dialog, true);
    in("addmail", write, customer);
    ASSERT_EQ(shop.devices.composed.size(), 1u);
    EXPECT_EQ(shop.devices.composed[0].attachments, QStringList(offer.fileName()));
    EXPECT_EQ(shop.messages.asked, QStringList()) << "nobody knows whether it was sent";

    shop.settings.set(Setting::mail_show_dialog, false);
    in("addmail", write, customer);
    EXPECT_EQ(shop.devices.mails.at(0).body, "ATTN. 王經理\n\n報價如附件");
    EXPECT_EQ(mailed(), "a@x.tw");
    shop.settings.setNamed("smtphost", "");
    in("addmail", write, customer);
    EXPECT_TRUE(holds(shop.messages.last(), "尚未設定郵件主機"));
}

TEST_F(Messaging, TextMessagesAreCheckedAndGoOnAfterAFailure) {
    const struct {
        QString text;
        char gateway;
        const char *said;
        int sent;
    } cases[] = {{"  ", '0', "S 簡訊內容未輸入", 0},
                 {QString("字").repeated(80) + 'a', '0', "S 簡訊長度不可超過", 0},
                 {"到貨😀", '0', "「😀」這個字", 0},
                 {"hi", '1', "無法使用", 0},
                 {' ' + QString("字").repeated(80), '0', "S簡訊傳送完成!", 3}};
    in("smsgctm", [&](QWidget &window) {
        tickAll(window);
        for (const auto &c : cases) {
            // Changed while the window is open, so the gateway is read anew for each send.
            shop.settings.set(Setting::sms_isp, c.gateway);
            fill(window, "body", c.text);
            click(window, "send");
            EXPECT_TRUE(holds(shop.messages.last(), c.said));
            // The requests are never cleared, so the counts add up and the one case that sends has
            // to stay last. Its 80 characters pass because the leading blank is trimmed, while 81
            // are refused. Three go out, as D has no number.
            EXPECT_EQ(shop.devices.requests.size(), c.sent);
        }
        picture(window, "smsgctm");
        shop.devices.unreachable = {"dstaddr=0911"};
        click(window, "send");
        // A fails but B and C still get theirs: 3 + 2 = 5. A failed request is not counted.
        EXPECT_EQ(shop.devices.requests.size(), 5);
        EXPECT_TRUE(holds(shop.messages.last(), "客A 0911"));
    });

    inDialog([&](QWidget &window) {
        click(window, "send");
        EXPECT_EQ(shop.messages.last(), "S 手機號碼或是簡訊內容未輸入");
        fill(window, "body", "到貨了");
        picture(window, "addmsg2");
        click(window, "send");
        // 0911 is still unreachable from the run above. The window stays open after the failure,
        // so another number can be typed and sent.
        EXPECT_TRUE(holds(shop.messages.last(), "S 傳送有誤,請檢查"));
        fill(window, "mobtel", "0922");
        click(window, "send");
    });
    desk.open("addmsg2", {"0911"});
    EXPECT_EQ(shop.messages.last(), "S已成功傳送");
    // asked holds every message of this test, the failures included, and the password must not be
    // in any of them.
    EXPECT_FALSE(shop.messages.asked.join("").contains("hush"));
}

TEST_F(Messaging, ARunThatHangsShowsItsBarAndCanBeStopped) {
    int requests = 0;
    // Answers A's request at once and lets B's hang. The loop asks waiting() every 5 ms and
    // presses the button of the progress bar as soon as the bar is the active modal window; once
    // waiting() says no, the request ends in a DeviceError.
    shop.devices.httpGet = [&](const QByteArray &, const Waiting &waiting) -> QByteArray {
        if (++requests == 1) return {};
        // Twenty seconds is the limit for the bar to appear and be stopped; after that the test
        // fails instead of hanging.
        for (const QDeadlineTimer patience(20000); waiting(); QTest::qSleep(5)) {
            if (auto *bar = qobject_cast<QProgressDialog *>(QApplication::activeModalWidget()))
                bar->findChild<QPushButton *>()->click();
            if (patience.hasExpired()) return ADD_FAILURE() << "no bar came", QByteArray();
        }
        throw DeviceError("stopped");
    };
    in("smsgctm", [&](QWidget &window) {
        tickAll(window);
        fill(window, "body", "hi");
        click(window, "send");
        // A was served and lost its tick. B was cut off and C never tried, so both keep theirs and
        // the count of requests stays at 2.
        EXPECT_EQ(listed(window), "AB*C*");
    });
    EXPECT_EQ(requests, 2);
    EXPECT_TRUE(holds(shop.messages.last(), "客C 0933：未傳送"));
}
