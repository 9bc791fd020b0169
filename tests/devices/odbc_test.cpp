#include "support/private_postgres.h"
#include "support/test_outside.h"
#include <QElapsedTimer>
#include <QTcpServer>

TEST(Odbc, ValuesArriveAndComeBackWhole) {
    PrivatePostgres postgres;
    const auto server = postgres.connect();
    server->execute(
        "CREATE TABLE t (code char(10), memo text, price numeric(15,5), n integer, day varchar(8), "
        "stamp timestamp, nothing integer)");
    const QString memo = QString("珍犇𠮷'\n").repeated(1500) + "。";
    const Decimal price = Decimal::from(u"-123456789.00001");
    const QString insert = "INSERT INTO t VALUES (?, ?, ?, ?, ?, ?, NULL)";
    EXPECT_EQ(server->execute(insert, {"珍犇", memo, price, 7, QDate(2026, 3, 16), "20260316 15:00"}), 1);
    server->execute(insert, {"", "", 0, 0, QDate(), QDate(1900, 1, 1)});

    const Rows rows = server->read("SELECT * FROM t ORDER BY n DESC");
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[0]["code"].text(), "珍犇");
    EXPECT_TRUE(rows[0]["memo"].text() == memo);
    EXPECT_EQ(rows[0]["price"].number(), price);
    EXPECT_EQ(rows[0]["n"].integer(), 7);
    EXPECT_EQ(serverDate(rows[0]["day"]), QDate(2026, 3, 16));
    EXPECT_EQ(rows[0]["stamp"].date(), QDate(2026, 3, 16));
    for (int i = 0; i < rows[1].size(); ++i) EXPECT_TRUE(rows[1].at(i).isBlank()) << rows[1].name(i);
    EXPECT_EQ(server->execute("DELETE FROM t WHERE code=?", {"none"}), 0);

    EXPECT_THROW(server->write([&] {
        server->execute("DELETE FROM t");
        server->execute(insert, {"far too long for it", "", 0, 0, QDate(), QDate(2026, 1, 1)});
    }),
                 DeviceError);
    EXPECT_EQ(server->read("SELECT * FROM t").size(), 2u) << "undone, and the connection is still good";
    server->write([&] { server->execute("DELETE FROM t WHERE n=?", {7}); });
    EXPECT_EQ(postgres.connect()->read("SELECT * FROM t").size(), 1u);
}

TEST(Odbc, APasswordCannotChangeTheConnection) {
    PrivatePostgres postgres;
    const auto server = postgres.connect();
    server->execute("CREATE ROLE clerk LOGIN PASSWORD 'a};UID=shop;b={'");
    writeFile(postgres.dataFolder() + "/pg_hba.conf", "local all shop trust\nlocal all clerk password\n");
    postgres.stop();
    postgres.start();

    ServerLogin login = postgres.login();
    login.user = "clerk";
    login.password = "a};UID=shop;b={";
    EXPECT_EQ(openOdbc(postgres.driver, login)->read("SELECT current_user AS who")[0]["who"].text(), "clerk");
    login.password = "wrong";
    EXPECT_THROW(openOdbc(postgres.driver, login), DeviceError);
    EXPECT_THROW(server->read("SELECT 1"), DeviceError) << "its line broke";
}

TEST(Odbc, ALostTransactionIsNeverCommitted) {
    PrivatePostgres postgres;
    const auto server = postgres.connect();
    server->setManualTransactions(true);
    server->execute("CREATE TABLE t (n integer)");
    postgres.stop();
    postgres.start();
    EXPECT_THROW(server->commit(), DeviceError);
    EXPECT_THROW(server->commit(), DeviceError);
}

TEST(Odbc, NoCallWaitsForEver) {
    QTcpServer silent;
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    QElapsedTimer timer;
    timer.start();
    EXPECT_THROW(
        openOdbc(sqlServerDriver(), {QString("127.0.0.1,%1").arg(silent.serverPort()), "u", "p", "d", 1}),
        DeviceError);
    EXPECT_LT(timer.elapsed(), 30000);
    EXPECT_TRUE(silent.waitForNewConnection(0)) << "the driver was found and called";

    PrivatePostgres postgres;
    ServerLogin hurried = postgres.login();
    hurried.seconds = 2;
    EXPECT_THROW(openOdbc(postgres.driver, hurried)->read("SELECT pg_sleep(60)"), DeviceError);
}
