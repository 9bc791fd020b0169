#include "base/big5.h"
#include "exchange/exchange.h"
#include "support/private_postgres.h"

namespace {
/// Another value in every field, small enough for every form.
Row filled(Store &store, const char *table, int seed) {
    Row row = store.blank(table);
    for (const schema::Field &field : schema::tableNamed(table).fields) {
        const int n = ++seed;
        switch (field.type) {
        case schema::Type::Text:
            row.set(field.name, big5::fit((field.width < 4 ? "" : "犇") + QString::number(n) + "珍",
                                          std::min(field.width, 8)));
            break;
        case schema::Type::Memo: row.set(field.name, QString("珍犇\n%1").arg(n)); break;
        case schema::Type::Date: row.set(field.name, today.addDays(-n)); break;
        case schema::Type::Integer: row.set(field.name, n % 9 + 1); break;
        case schema::Type::Number:
            row.set(field.name,
                    field.decimals > 0 ? Decimal(n % 90) + Decimal::from(u"0.5") : Decimal(n % 9 + 1));
        }
    }
    return row;
}

void fill(TestShop &shop, int records) {
    for (const DataKind &kind : dataKinds())
        for (int i = 0; i < records; ++i) {
            Row head = filled(shop.store, kind.table, i);
            head.set(kind.key, QString("K%1").arg(i, 3, 10, QChar('0')));
            if (kind.number == kinds::Sales) head.set("outmark", 0); // or it would never be replaced
            shop.add(kind.table, head);
            for (int n = 1; kind.lines && n <= 2; ++n) {
                Row line = filled(shop.store, kind.lines, i + n);
                line.take({{"tradeno", head[kind.key]}, {"line_no", n}, {"pkno", n}});
                shop.add(kind.lines, line);
            }
        }
}

/// A copy that comes back as it was sent needs no question.
void moveAll(Transfer &transfer, const Transfer::Progress &progress = {}) {
    const auto ask = [](const QString &question) {
        ADD_FAILURE() << question.toStdString();
        return false;
    };
    for (const DataKind &kind : dataKinds()) transfer.move(kind, {{}, today}, progress, ask);
}

void compare(TestShop &sender, TestShop &receiver, const char *table, int layout) {
    const QString all = QString("SELECT * FROM %1 ORDER BY id").arg(table);
    const Rows sent = sender.store.read(all), came = receiver.store.read(all);
    ASSERT_EQ(came.size(), sent.size()) << table;
    const std::set<std::string> notRead{"goods.stocks", "goods.photopath", "goods.size1"},
        whole{"staxamo", "othpay3", "bmoney", "foamount"};
    for (const OfficeColumn &column : officeColumns(table)) {
        if (column.forms[layout].kind == ValueForm::None || column.source != OfficeColumn::Field) continue;
        if (notRead.contains(std::string(table) + '.' + column.field)) continue;
        for (size_t i = 0; i < sent.size(); ++i) {
            const Value &value = sent[i][column.field];
            const QString wanted =
                whole.contains(column.field) ? value.number().rounded(0).text() : value.text();
            EXPECT_EQ(came[i][column.field].text(), wanted) << table << '.' << column.field;
        }
    }
}

QString everything(Server &server) {
    QString all;
    for (const DataKind &kind : dataKinds())
        for (const char *table : {kind.table, kind.lines})
            if (table) all += listed(server.read(QString("SELECT * FROM st_%1 t ORDER BY t").arg(table)));
    return all;
}

struct RoundTrip : testing::TestWithParam<int> {
    PrivatePostgres postgres;
    TestShop shop;

    RoundTrip() {
        createOfficeTables(*postgres.connect(), GetParam());
        postgres.serve(shop.devices);
        shop.settings.set(Setting::xfer_up_target, GetParam());
    }
};
}

TEST_P(RoundTrip, AnEmptyShopGetsWhatAnotherSent) {
    fill(shop, 3);
    moveAll(*uploadToOffice(shop));
    moveAll(*uploadToOffice(shop)); // replaces, and then layout 0 has wtradeqty too

    TestShop second;
    postgres.serve(second.devices);
    second.settings.set(Setting::xfer_down_source, GetParam());
    for (int run = 0; run < 2; ++run) {
        moveAll(*downloadFromOffice(second));
        for (const DataKind &kind : dataKinds())
            for (const char *table : {kind.table, kind.lines})
                if (table) compare(shop, second, table, GetParam());
    }
}

TEST_P(RoundTrip, AShopThatFetchesItsOwnSalesKeepsTheirStockUnits) {
    fill(shop, 2);
    const auto lines = [&] {
        return listed(shop.store.read("SELECT tradeno, pkno, tradeqty, wtradeqty FROM opitem ORDER BY id"));
    };
    const QString before = lines();
    shop.settings.set(Setting::xfer_down_source, GetParam());
    moveAll(*uploadToOffice(shop));
    moveAll(*downloadFromOffice(shop));
    EXPECT_EQ(lines(), before);
}

/// First a trigger cuts the line between two lines of a document, then the whole server stops.
TEST_P(RoundTrip, ALineThatBreaksLosesNothingAndDoublesNothing) {
    fill(shop, 6);
    shop.settings.set(Setting::xfer_up_mode, '1'); // a second run wouldn't repair half a document
    moveAll(*uploadToOffice(shop));
    const QString undisturbed = everything(*postgres.connect());

    auto office = postgres.connect();
    office->execute("DROP SCHEMA public CASCADE");
    office->execute("CREATE SCHEMA public");
    createOfficeTables(*office, GetParam());
    office->execute(
        "CREATE FUNCTION cut() RETURNS trigger LANGUAGE plpgsql AS "
        "'BEGIN PERFORM pg_terminate_backend(pg_backend_pid()); PERFORM pg_sleep(9); RETURN NEW; END'");
    office->execute("CREATE TRIGGER cut BEFORE INSERT ON st_opitem FOR EACH ROW "
                    "WHEN (NEW.tradeno = 'K002' AND NEW.pkno = 2) EXECUTE FUNCTION cut()");
    EXPECT_TRUE(moved(*uploadToOffice(shop), kinds::Sales, {})
                    .startsWith("S 銷貨檔上傳有問題,請再重新上傳(1110)\nK002: "));
    EXPECT_EQ(listed(office->read("SELECT tradeno FROM st_outp ORDER BY 1")), "K000|K001");
    office->execute("DROP TRIGGER cut ON st_opitem");

    int records = 0;
    const auto powerFails = [&](const QString &, double) {
        if (++records == 10) {
            postgres.stop();
            postgres.start();
        }
        return true;
    };
    EXPECT_THROW(moveAll(*uploadToOffice(shop), powerFails), RunEnded);
    EXPECT_FALSE(everything(*postgres.connect()) == undisturbed);
    moveAll(*uploadToOffice(shop));
    EXPECT_TRUE(everything(*postgres.connect()) == undisturbed);

    TestShop second;
    postgres.serve(second.devices);
    second.settings.set(Setting::xfer_down_source, GetParam());
    records = 6;
    EXPECT_THROW(moveAll(*downloadFromOffice(second), powerFails), RunEnded);
    moveAll(*downloadFromOffice(second));
    for (const char *table : {"outp", "inp", "ipitem", "sales"}) compare(shop, second, table, GetParam());
}

INSTANTIATE_TEST_SUITE_P(Layouts, RoundTrip, testing::Values(0, 1));
