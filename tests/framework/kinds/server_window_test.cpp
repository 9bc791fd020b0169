#include "framework/kinds/record_window.h"
#include "support/private_postgres.h"
#include "support/test_desk.h"
#include <QLabel>
#include <sqlite3.h>

namespace {
using namespace field;

const RecordSpec spec{
    .name = "remote",
    .title = "總部進貨單",
    .table = "inp",
    .key = "tradeno",
    .fields = {key("單號", "tradeno"), lookup("廠商", "supno", "", "sup").shows("supname"),
               number("金額", "amount")},
    .list = {{"單號", "tradeno", 10}},
    .lines = LinesSpec{.table = "ipitem",
                       .link = "tradeno",
                       .order = "line_no",
                       .columns = {{field::text("貨品", "goodno"), 20}}},
    .onServer = {{.table = "inp", .keys = {"tradeno"}, .only = "delmark IS NULL", .marksDeleted = true},
                 {"ipitem", {"tradeno", "line_no"}},
                 {"sup", {"supno"}}},
};

struct ServerWindowTest : testing::Test, TestDesk {
    ServerWindowTest() {
        addRecordWindow(windows, spec);
        shop.settings.set(Setting::ui_no_continue_after_save, true);
        shop.add("sup", {{"supno", "HERE"}});
    }
    void use(std::unique_ptr<Server> server) {
        shop.devices.server = std::move(server);
        for (const char *sql :
             {"CREATE TABLE st_inp (tradeno char(10), supno char(10), amount numeric, delmark integer, "
              "deldate varchar(8))",
              "CREATE TABLE st_ipitem (tradeno char(10), line_no numeric, goodno char(20))",
              "CREATE TABLE st_sup (supno char(10), supname text)",
              "CREATE TABLE sysnvlog_hq (datadate text, sysname text, tradeno text, starttime text, cmdname "
              "text, "
              "hostid text, osuser text, dbuser text, okmark text, transnote text)",
              "INSERT INTO st_sup VALUES ('S1', '珍犇行')",
              "INSERT INTO st_inp (tradeno, supno, amount) VALUES ('P2', 'S1', 20), ('P1', 'S1', 10.5)",
              "INSERT INTO st_ipitem VALUES ('P1', 1, 'A'), ('P1', 2, 'B'), ('P2', 1, 'C')"})
            shop.devices.server->execute(sql);
    }
    void work(const std::function<void(RecordWindow &)> &steps) {
        inDialog([&](QWidget &opened) {
            auto &window = static_cast<RecordWindow &>(opened);
            steps(window);
            window.press("closebtn");
        });
        desk.open("remote");
    }
    QString there(const QString &sql) {
        QStringList values;
        for (const Row &row : shop.devices.server->read(sql)) values << row.at(0).text();
        return values.join(' ');
    }
};
}

TEST_F(ServerWindowTest, KeepsTheDocumentsOfARealServer) {
    PrivatePostgres postgres;
    use(postgres.connect());
    shop.settings.set(Setting::log_change_log, true);
    shop.settings.setNamed("log_head", "hq");
    work([&](RecordWindow &window) {
        EXPECT_EQ(window.record()["tradeno"].text(), "P2");
        window.press("backbtn");
        EXPECT_EQ(window.record()["amount"].text(), "10.5");
        EXPECT_EQ(window.findChild<QLabel *>("supno_name")->text(), "珍犇行");
        picture(window, "remote");

        window.press("editbtn");
        window.form().type("amount", "11.25");
        Rows lines = window.lines()->lines();
        lines.erase(lines.begin());
        lines[0].set("line_no", 1);
        window.lines()->setLines(lines);
        window.press("savebtn");
        EXPECT_EQ(there("SELECT amount FROM st_inp ORDER BY tradeno"), "11.25 20");
        EXPECT_EQ(there("SELECT goodno FROM st_ipitem ORDER BY tradeno"), "B C");

        window.press("newbtn");
        window.form().type("tradeno", "P3");
        window.form().setValue("supno", "S1");
        window.press("savebtn");
        EXPECT_EQ(there("SELECT tradeno FROM st_inp ORDER BY 1"), "P1 P2 P3");

        shop.messages.answers = {Answer::Yes, Answer::Yes};
        window.goTo("P1");
        window.press("delbtn");
        shop.settings.set(Setting::sql_soft_delete, true);
        window.goTo("P2");
        window.press("delbtn");
        EXPECT_FALSE(window.goTo("P2"));
    });
    EXPECT_EQ(there("SELECT deldate FROM st_inp ORDER BY tradeno"), "20260316 ");
    EXPECT_EQ(there("SELECT goodno FROM st_ipitem"), "C");
    EXPECT_EQ(there("SELECT cmdname FROM sysnvlog_hq WHERE tradeno='P3'"), "closebtn");
    EXPECT_TRUE(shop.store.read("SELECT * FROM inp").empty());
    EXPECT_EQ(shop.messages.asked.size(), 2);
}

TEST_F(ServerWindowTest, ACompanyTouchesOnlyItsOwnDocuments) {
    use(shop.devices.headOffice.connect({}));
    for (const char *sql :
         {"ALTER TABLE st_inp ADD titleno text DEFAULT 'A'",
          "ALTER TABLE st_ipitem ADD titleno text DEFAULT 'A'",
          "INSERT INTO st_inp (tradeno, supno, amount, titleno) VALUES ('P1', 'S1', 5, 'B')",
          "INSERT INTO st_ipitem VALUES ('P1', 1, 'Z', 'B')"})
        shop.devices.server->execute(sql);
    shop.settings.setNamed("cpymk", "1");
    shop.settings.setNamed("stitleno", "B");
    work([&](RecordWindow &window) {
        EXPECT_EQ(window.record()["amount"].text(), "5");
        EXPECT_FALSE(window.goTo("P2"));
        window.goTo("P1");
        window.press("editbtn");
        window.form().type("amount", "6");
        window.lines()->setLines({});
        window.press("savebtn");
        window.press("newbtn");
        window.form().type("tradeno", "P2");
        window.press("savebtn");
    });
    EXPECT_EQ(there("SELECT titleno || trim(tradeno) || ':' || amount FROM st_inp ORDER BY 1"),
              "AP1:10.5 AP2:20 BP1:6 BP2:0");
    EXPECT_EQ(there("SELECT goodno FROM st_ipitem ORDER BY 1"), "A B C");
}

TEST_F(ServerWindowTest, DataGroupsNarrowAWindowOverOurOwnTable) {
    addRecordWindow(windows, {.name = "groups",
                              .title = "銷貨單",
                              .table = "outp",
                              .key = "tradeno",
                              .fields = {key("單號", "tradeno")},
                              .list = {{"單號", "tradeno", 10}}});
    for (const auto &[number, group] : {std::pair("1", "EAST"), {"2", "NORTH"}, {"3", ""}, {"4", "WEST"}})
        shop.add("outp", {{"tradeno", number}, {"dtgno", group}});
    shop.settings.setNamed("dtgmark", "1");
    shop.settings.setNamed("dtglist", "O'NORTH,WEST");
    inDialog([](QWidget &opened) {
        auto &window = static_cast<RecordWindow &>(opened);
        EXPECT_EQ(window.record()["tradeno"].text(), "2");
        window.press("nextbtn");
        EXPECT_EQ(window.record()["tradeno"].text(), "4");
        EXPECT_FALSE(window.goTo("1"));
        window.press("closebtn");
    });
    desk.open("groups");
}

TEST_F(ServerWindowTest, AServerThatFailsIsToldAndKeepsWhatWasTyped) {
    desk.open("remote");
    EXPECT_EQ(shop.messages.last(), "W通道無法建立,請重新進入");

    TestServer &office = shop.devices.headOffice;
    use(office.connect({}));
    work([&](RecordWindow &window) {
        office.down = true;
        shop.messages.asked.clear();
        window.press("backbtn");
        window.grab();
        EXPECT_EQ(shop.messages.asked, QStringList("W通道無法建立,請重新進入"));
        office.down = false;

        window.press("editbtn");
        window.form().type("amount", "7");
        window.lines()->setLines({});
        office.refuses = "DELETE FROM st_ipitem";
        window.press("savebtn");
        EXPECT_TRUE(shop.messages.last().startsWith("S存檔不成功"));
        EXPECT_EQ(there("SELECT amount FROM st_inp WHERE tradeno='P2'"), "20");
        office.refuses.clear();
        window.press("savebtn");
        EXPECT_EQ(there("SELECT amount FROM st_inp WHERE tradeno='P2'"), "7");

        window.press("editbtn");
        window.form().type("supno", "HERE");
        window.press("savebtn");
        EXPECT_EQ(shop.messages.last(), "W此資料不在檔內");
        office.down = true;
        window.press("savebtn");
        EXPECT_EQ(shop.messages.last(), "W無法連接資料通道,請重新執行");
        office.down = false;
        window.press("abortbtn");
    });
}

TEST_F(ServerWindowTest, ASaveTriesAsOftenAsTheSettingsSay) {
    struct Shaky : TestServer {
        int failures = 0;
        void commit() override {
            if (failures-- > 0) throw DeviceError("the line is busy");
            TestServer::commit();
        }
    };
    auto *server = new Shaky;
    use(std::unique_ptr<Server>(server));
    shop.settings.set(Setting::sql_commit_retries, 3);
    work([&](RecordWindow &window) {
        window.press("editbtn");
        window.form().type("amount", "7");
        for (const auto &[failures, stored] : {std::pair(3, "20"), {2, "7"}}) {
            server->failures = failures;
            window.press("savebtn");
            EXPECT_EQ(there("SELECT amount FROM st_inp WHERE tradeno='P2'"), stored);
        }
    });
}

TEST_F(ServerWindowTest, TillsDoNotWaitForTheServer) {
    struct Watched : TestServer {
        std::function<void()> committing;
        void commit() override {
            committing();
            TestServer::commit();
        }
    };
    auto server = std::make_unique<Watched>();
    int tillsTry = -1;
    server->committing = [&] {
        sqlite3 *till = nullptr;
        sqlite3_open(shop.store.file().toUtf8(), &till);
        tillsTry = sqlite3_exec(till, "BEGIN EXCLUSIVE; COMMIT", nullptr, nullptr, nullptr);
        sqlite3_close(till);
    };
    use(std::move(server));
    work([&](RecordWindow &window) {
        window.press("editbtn");
        window.form().type("amount", "7");
        window.press("savebtn");
    });
    EXPECT_EQ(tillsTry, SQLITE_OK);
}
