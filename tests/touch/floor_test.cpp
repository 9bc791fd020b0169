#include "base/text.h"
#include "support/private_postgres.h"
#include "touch/floor_map.h"
#include "touch/test_restaurant.h"
#include <QScopeGuard>

namespace {
struct Place {
    ButtonSet set;
    enum { Local, InMemory, Postgres } source;
};

/// Two stations in one restaurant, where guests have ordered at table A1.
class Floor : public testing::TestWithParam<Place> {
protected:
    std::optional<PrivatePostgres> postgres;
    Restaurant r{GetParam().set};
    TestHost host{prepared()}, other{r};
    FloorPlan plan{host}, otherPlan{other};

    Restaurant &prepared() {
        r.add({"toutp;tradeno|deskno;H1|A1"});
        if (GetParam().source == Place::InMemory) r.moveToServer();
        if (GetParam().source == Place::Postgres) r.moveToServer(postgres.emplace().connect());
        return r;
    }
    void SetUp() override {
        host.options.station = "one";
        other.options.station = "two";
        change(1, {{"nowcond", state::dining}, {"intime", "09:00"}, {"inpeople", 4}, {"tamount", 100}});
        plan.showArea("A");
        otherPlan.showArea("A");
    }
    void change(int key, const Keys &changes) {
        host.source().write([&] { plan.seating.update({"A", key}, changes); });
    }
    Table table(int key, const QString &area = "A") { return plan.seating.find(area, key).value(); }
    void run(FloorPlan::Command command, std::initializer_list<int> keys) {
        plan.arm(command);
        for (const int key : keys) plan.touch(key);
    }
    QString numbers(const std::vector<Table> &tables) {
        QStringList all;
        for (const Table &each : tables) all << each.number;
        return all.join(' ');
    }
    void splitInto(const QString &number) {
        host.splitting = [number](const Row &mother) {
            Row child = mother;
            child.set("tableno", number);
            return Rows{mother, child};
        };
    }
};
class FullFloor : public Floor {};
class CompactFloor : public Floor {};

std::string nameOf(const testing::TestParamInfo<Place> &info) {
    const char *const sources[]{"Local", "InMemory", "Postgres"};
    return std::string(info.param.set == ButtonSet::Full ? "full" : "compact") + sources[info.param.source];
}
const Place full[]{
    {ButtonSet::Full, Place::Local}, {ButtonSet::Full, Place::InMemory}, {ButtonSet::Full, Place::Postgres}};
const Place compact[]{{ButtonSet::Compact, Place::Local}, {ButtonSet::Compact, Place::Postgres}};
}
INSTANTIATE_TEST_SUITE_P(Full, Floor, testing::ValuesIn(full), nameOf);
INSTANTIATE_TEST_SUITE_P(Compact, Floor, testing::ValuesIn(compact), nameOf);
INSTANTIATE_TEST_SUITE_P(Full, FullFloor, testing::ValuesIn(full), nameOf);
INSTANTIATE_TEST_SUITE_P(Compact, CompactFloor, testing::ValuesIn(compact), nameOf);

TEST_P(Floor, oneStationAtATimeHasATable) {
    QStringList served;
    other.serving = [&](const TableOrder &order) { served << "two " + order.table; };
    host.serving = [&](const TableOrder &order) {
        served << QStringList{order.table, order.area, order.time, order.staff}.join(' ');
        otherPlan.touch(2);
        EXPECT_THROW(other.source().write([&] { otherPlan.seating.lock(table(2)); }), Refusal);
        throw Refusal("W停電");
    };
    plan.touch(2);
    EXPECT_EQ(r.told(), "S 目前此桌one已在點餐中 / W停電");
    otherPlan.touch(2);

    host.source().write([&] { plan.seating.lock(table(3)); });
    otherPlan.touch(3);
    otherPlan.freeLock(3);
    otherPlan.touch(3);
    EXPECT_EQ(served.join(", "), "A2 A 10:00 amy, two A2, two A3");
}

TEST_P(Floor, anOrderMovesWhollyOrNotAtAll) {
    run(FloorPlan::Change, {2});
    EXPECT_EQ(r.told(), "W本桌無點餐資料,不須執行換桌作業!");
    EXPECT_EQ(plan.command(), FloorPlan::Order);

    r.messages.answers = {Answer::Yes, Answer::Yes};
    other.source().write([&] { otherPlan.seating.lock(table(2)); });
    run(FloorPlan::Change, {1, 2});
    EXPECT_EQ(r.told(), "Y確定換桌至A2? / S 目前此桌two已在點餐中");
    EXPECT_TRUE(plan.seating.orderOf(table(1)));

    host.source().write([&] { host.source().insert("toutp", {{"tradeno", "H2"}, {"deskno", "A3"}}); });
    run(FloorPlan::Change, {1, 3});
    EXPECT_EQ(r.told(), "W本桌不是空桌,無法執行換桌作業,請重新點選");

    run(FloorPlan::Change, {1});
    plan.showArea("B");
    plan.touch(2);
    EXPECT_EQ(r.told(), "Y確定換桌至B2? / S換桌完成!");
    const Table target = table(2, "B");
    EXPECT_EQ(
        QString("%1 %2 %3 %4").arg(target.state, target.seatedAt, target.amount.text()).arg(target.guests),
        "用餐中 09:00 100 4");
    EXPECT_TRUE(plan.seating.orderOf(target));
    EXPECT_EQ(table(1).state, "");
}

TEST_P(CompactFloor, aMergedTableSharesTheLockOfItsMainTable) {
    change(5, {{"btableno", "A6"}}); // like A7
    QStringList served;
    other.serving = [&](const TableOrder &order) { served << "two " + order.table; };
    for (const auto &[first, second] : {std::pair(7, 6), {6, 7}, {7, 5}}) {
        host.serving = [&, key = second](const TableOrder &order) {
            served << "one " + order.table;
            otherPlan.touch(key);
        };
        plan.touch(first);
        EXPECT_EQ(r.told(), "S 目前此桌one已在點餐中");
        for (const Table &each : plan.tables()) EXPECT_EQ(each.lockedBy, "");
    }
    r.choose("pos_table_check_off_touch");
    plan.touch(7);
    EXPECT_EQ(served.join(", "), "one A6, one A6, one A6, one A6, two A6");

    useEnglish(true);
    const auto inChineseAgain = qScopeGuard([] { useEnglish(false); });
    change(7, {{"intime", "09:30"}});
    EXPECT_EQ(faceOf(plan, table(7)).ground, host.options.mergedGround);
    EXPECT_EQ(faceOf(plan, table(7)).state, "Dine In");
    r.messages.answers = {Answer::Yes};
    run(FloorPlan::Change, {1, 2});
    EXPECT_EQ(r.told(), "YChange table to A2? / SIn other tables to complete!");
}

TEST_P(FullFloor, aTableThatIsPaidDuringTheStaffCheckStaysShut) {
    struct SlowHost : TestHost {
        using TestHost::TestHost;
        std::function<void()> meanwhile;
        std::optional<Staff> checkStaff(bool) override {
            meanwhile();
            return staff;
        }
    } slow(r);
    slow.meanwhile = [&] { change(1, {{"nowcond", state::paid}}); };
    slow.serving = [](const TableOrder &) { ADD_FAILURE() << "opened"; };
    FloorPlan slowPlan(slow);
    slowPlan.showArea("A");
    slowPlan.touch(1);
    EXPECT_EQ(r.told(), "S  請先清桌後,再行點餐!");
    EXPECT_EQ(table(1).lockedBy, "");
}

TEST_P(FullFloor, aSplitTakesNewKeysAndIsRestoredOnlyWhenPaid) {
    splitInto("B1");
    run(FloorPlan::Split, {6});
    EXPECT_EQ(r.told(), "W桌號B1空白或已存在,無法執行拆桌作業");
    EXPECT_EQ(table(6).bind, Table::Alone);

    splitInto("A6B");
    run(FloorPlan::Split, {6});
    EXPECT_EQ(r.told(), "WA6拆桌作業完成!");
    EXPECT_EQ(table(7).minutes, 120);
    change(7, {{"nowcond", state::toPay}});
    r.messages.answers = {Answer::Yes, Answer::Yes};
    run(FloorPlan::Split, {7, 6});
    EXPECT_EQ(r.told(),
              "W還原拆桌請點選主桌,請重新選擇 / Y確定執行還原拆桌處理? / W桌位A6B用餐中無法取消拆桌!");

    change(7, {{"nowcond", state::paid}});
    run(FloorPlan::Split, {6});
    EXPECT_EQ(r.messages.last(), "S桌位併桌已取消完成!");
    EXPECT_EQ(numbers(plan.tables()), "A1 A2 A3 A4 A5 A6");
    run(FloorPlan::Split, {6});
    EXPECT_EQ(plan.tables().back().key, 8);
}

TEST_P(FullFloor, commandsChooseTheTablesThatTheyMay) {
    change(2, {{"nowcond", state::reserved}});
    change(3, {{"nowcond", state::paid}});
    for (const int key : {4, 5}) change(key, {{"tablebind", 1}, {"btableno", "A4"}});
    run(FloorPlan::Order, {2, 3});
    EXPECT_EQ(r.told(), "W本桌保留中,無法執行點餐作業! / S  請先清桌後,再行點餐!");
    run(FloorPlan::Clear, {3, 4, 5});
    EXPECT_EQ(numbers(plan.chosen()), "A3 A4 A5");
    EXPECT_EQ(r.told(), "W本桌已選入,不必重覆選取");
    run(FloorPlan::Merge, {4, 6, 1});
    EXPECT_EQ(r.told(), "W本桌已併桌,無法再執行併桌作業,請重新選擇 / W本桌用餐中無法執行併桌作業,請重新選擇");
    run(FloorPlan::PayTogether, {6, 1});
    EXPECT_EQ(plan.markOf(table(6)), FloorPlan::Mark::Chosen);
    EXPECT_EQ(plan.markOf(table(1)), FloorPlan::Mark::Joining);

    r.choose("pos_table_show_amount pos_table_amount_pct=10");
    host.serving = [&](const TableOrder &) {
        change(4, {{"nowcond", state::toPay}, {"intime", "08:47"}, {"inpeople", 6}, {"tamount", 200}});
    };
    run(FloorPlan::Order, {4});
    const TableFace merged = faceOf(plan, table(5));
    EXPECT_EQ(QString(merged.state + merged.guests), "待結帳6人$220");
    EXPECT_TRUE(merged.warns);
    EXPECT_FALSE(faceOf(plan, table(1)).warns);
}

TEST_P(FullFloor, aMergedTableWithAnOrderOfItsOwnKeepsItsState) {
    for (const int key : {2, 1, 3}) change(key, {{"tablebind", 1}, {"btableno", "A2"}});
    host.serving = [&](const TableOrder &) {
        change(2, {{"nowcond", state::paid}, {"intime", "09:30"}, {"inpeople", 2}, {"tamount", 150}});
    };
    run(FloorPlan::Order, {2});
    EXPECT_EQ(table(1).state, state::dining);
    EXPECT_EQ(table(1).amount, 100);
    EXPECT_EQ(table(3).state, state::paid);
}

TEST(TableFaces, aNarrowTableCutsNeitherTimeNorAmount) {
    const TableFace face{.time = "18:07", .guests = "4人$12500", .state = "用餐中"};
    const QFontMetrics letters(qApp->font());
    const int narrow = letters.horizontalAdvance("$12500") + 1;
    EXPECT_EQ(detailsOf(face, letters, 1000).join('/'), "18:07 用餐中/4人$12500");
    EXPECT_EQ(detailsOf(face, letters, narrow).join('/'), "18:07/用餐中/4人/$12500");
}

TEST(Seating, findsTheOrderOfATableWithALongNumber) {
    Restaurant r;
    r.add({"toutp;tradeno|deskno;H1|二樓靠窗包廂12"});
    TestHost host(r);
    EXPECT_TRUE(Seating(host).orderOf({.area = "A", .number = "二樓靠窗包廂12"}));
}

TEST(FloorAndScreen, aTableStartsTheSecondScreenOnce) {
    Restaurant r;
    r.choose("disp_mode_touch=2");
    TestHost host(r);
    FloorPlan plan(host);
    plan.showArea("A");
    plan.touch(1);
    EXPECT_TRUE(r.told().startsWith("S第二螢幕程式無法啟動"));
    ASSERT_TRUE(QFile::link("/bin/true", r.folder.filePath("scr2")));
    plan.touch(1);
    QFile::remove(r.folder.filePath("scr2"));
    plan.touch(1);
    EXPECT_EQ(r.told(), "");
}

TEST(FloorOnServer, thePayLockMovesWithTheOrder) {
    Restaurant r;
    r.add({"toutp;tradeno|deskno;H1|A1"});
    r.moveToServer();
    r.devices.server->execute("UPDATE st_tstable SET paylock=1 WHERE tableno='A1'");
    TestHost host(r);
    FloorPlan plan(host);
    plan.showArea("A");
    r.messages.answers = {Answer::Yes};
    plan.arm(FloorPlan::Change);
    for (const int key : {1, 2, 1, 2}) plan.touch(key);
    EXPECT_EQ(r.told(), "Y確定換桌至A2? / S換桌完成! / S A2目前此桌用餐結帳鎖定,無法加點餐!");
}

TEST(FloorOnServer, thePayLockNeedsStaffAndAFailedChangeLeavesAll) {
    Restaurant r;
    r.add({"toutp;tradeno|deskno;H1|A1"});
    r.moveToServer();
    TestHost host(r);
    FloorPlan plan(host);
    plan.showArea("A");
    int served = 0;
    host.serving = [&](const TableOrder &) { ++served; };
    const auto touch = [&](bool toggles, bool passes) {
        plan.togglesPayLock = toggles;
        host.staff = passes ? std::optional(Staff{"amy", "晚班"}) : std::nullopt;
        plan.touch(1);
        return r.told();
    };
    EXPECT_EQ(touch(true, false), "S 請輸入正確的資訊");
    EXPECT_EQ(touch(true, true), "S A1用餐結帳鎖定,目前無法再加點餐!");
    EXPECT_EQ(touch(false, true), "S A1目前此桌用餐結帳鎖定,無法加點餐!");
    EXPECT_EQ(served, 0);
    EXPECT_EQ(touch(true, true), "S A1用餐結帳鎖定已解鎖,目前可再加點餐!");
    EXPECT_EQ(served, 1);
    EXPECT_EQ(r.session.shift, "晚班");

    r.devices.headOffice.refuses = "savemark";
    r.messages.answers = {Answer::Yes};
    plan.arm(FloorPlan::Change);
    plan.touch(1);
    plan.touch(2);
    EXPECT_EQ(r.told(), "Y確定換桌至A2? / W通道無法建立,請重新進入");
    EXPECT_TRUE(plan.seating.orderOf(plan.tables().front()));
}
