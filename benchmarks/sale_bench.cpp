/*
 * Measures the two steps of selling that a cashier waits for. A scan into a sale of 500 lines
 * among 300,000 goods is held against one into a new sale among 1,000, and the saving of a
 * ten-line sale against the same rows written by prepared statements. Each Till works on its own
 * copy of a generated database. The bare side takes its rows from a sale the program has saved
 * once, so that save has to come first.
 */
#include "bare.h"
#include "bench.h"
#include "home/installation.h"
#include "trade/invoice/invoice_book.h"
#include "trade/sale/add_goods.h"
#include "trade/sale/new_sale.h"
#include "trade/stored_sale/save.h"

namespace {
/// An installation with the goods of this database, and its open sale.
struct Till {
    // Has to stay the first member: with() uses it while installation is being initialized, and as
    // members are destroyed in reverse, the folder is removed only after the installation is gone.
    QTemporaryDir folder;
    SilentMessages messages;
    Installation installation;
    Shop &shop = installation.shop;
    std::unique_ptr<Sale> sale;
    int scanned = 0;

    explicit Till(const QString &database) : installation(with(database), messages) {
        for (Setting on : {Setting::tax_per_item, Setting::goods_unit_conv, Setting::pos_accumulate_same})
            shop.settings.set(on, true);
        begin();
    }
    // Puts the copy in place before the Installation is built on the folder it returns.
    QString with(const QString &database) const {
        QDir(folder.path()).mkdir("data");
        QFile::copy(database, folder.filePath("data/zaradido.db"));
        return folder.path();
    }
    void begin() {
        sale = std::make_unique<Sale>(shop.store.blank("outp"), shop.store.blank("opitem"),
                                      SaleRules::from(shop.settings));
    }
    // Goes round the first 1,000 goods, so that both databases hold every code. The eighth scan
    // has goods = 7 and asks for 4710000000007.
    void scan() {
        const int goods = scanned++ % 1000;
        addGoods(shop, *sale, QString("471%1").arg(goods, 10, 10, QChar('0')), EntryRules::typed());
    }
};

void scanning(Bench &bench) {
    Till busy(bench.database(300000, 0)), quiet(bench.database(1000, 0));
    const auto fill = [&] {
        while (busy.sale->lineCount() < 500) busy.scan();
    };
    bench.compare(
        "A scan: 300,000 goods, 500 lines / 1,000 goods, new sale", 3,
        [&] {
            // Scans 500 lines in the first run. Later it finds them there, unless the last scan
            // added no line of its own, in which case remove() has left 499 and one is made up.
            fill();
            busy.scan();
            busy.sale->remove(busy.sale->lineCount() - 1);
        },
        [&] {
            quiet.begin();
            quiet.scan();
        });
}

/// A ten-line sale with its stock and numbers, against the same rows written by prepared statements.
void saving(Bench &bench) {
    Till till(bench.database(300000, 0));
    Shop &shop = till.shop;
    shop.store.write([&] { shop.store.insert("company", {{"titleno", "01"}}); });
    shop.settings.set(Setting::inv_printer_two_part, true);
    InvoiceBooks(shop).buy({"AB", "1", "99999999"});
    startSale(shop, *till.sale);
    while (till.sale->lineCount() < 10) till.scan();
    // The tender is the sale's amount, so all ten lines must be in before.
    till.sale->setTender(Tender::Cash, till.sale->amount());
    const StoredSale stored = saveSale(shop, *till.sale, true);

    Till other(bench.database(300000, 0));
    // This copy has not seen the sale. Without these rows the updates below would match nothing
    // and cost next to nothing.
    other.shop.store.write([&] {
        for (const Row &row : shop.store.read("SELECT * FROM dgoods")) other.shop.store.insert("dgoods", row);
        other.shop.store.insert("seqno", shop.store.readOne("SELECT * FROM seqno"));
        other.shop.store.insert("recpseq", shop.store.readOne("SELECT * FROM recpseq"));
    });
    Bare bare(other.shop.store.file());
    sqlite3_stmt *header = insertOf(bare, "outp", stored.header),
                 *line = insertOf(bare, "opitem", stored.lines[0]);
    sqlite3_stmt *goods = bare.prepare("UPDATE goods SET quantity=quantity-1 WHERE goodno=?"),
                 *place = bare.prepare("UPDATE dgoods SET quantity=quantity-1 WHERE stno=? AND goodno=?"),
                 *number = bare.prepare("UPDATE seqno SET outseqno=?"),
                 *invoice = bare.prepare("UPDATE recpseq SET nowcount2=? WHERE tradeno='A00001'");
    // SQLITE_TRANSIENT makes SQLite copy the text, as a binding outlasts the call and the byte
    // arrays don't. Resetting a statement keeps its bindings, so only what changes is bound again.
    const auto run = [](sqlite3_stmt *statement, std::initializer_list<std::pair<int, QByteArray>> texts) {
        for (const auto &[place, text] : texts)
            sqlite3_bind_text(statement, place, text, -1, SQLITE_TRANSIENT);
        if (sqlite3_step(statement) != SQLITE_DONE) std::abort();
        sqlite3_reset(statement);
    };
    // find() counts from 0, SQLite's parameters from 1.
    const int headerKey = stored.header.find("tradeno") + 1, invoiceKey = stored.header.find("recpno") + 1,
              lineKey = stored.lines[0].find("tradeno") + 1, lineNumber = stored.lines[0].find("pkno") + 1,
              lineGoods = stored.lines[0].find("goodno") + 1;
    int count = 0;
    bench.compare(
        "A sale of ten lines saved: program / prepared statements", 2,
        [&] { saveSale(shop, *till.sale, true); },
        [&] {
            // Gives each run its own sale and invoice number: the third writes 3 and AB3.
            const QByteArray key = QByteArray::number(++count);
            bare.run("BEGIN IMMEDIATE");
            run(number, {{1, key}});
            run(invoice, {{1, key}});
            run(header, {{headerKey, key}, {invoiceKey, "AB" + key}});
            for (const Row &sold : stored.lines) {
                const QByteArray code = sold["goodno"].text().toUtf8();
                sqlite3_bind_int64(line, lineNumber, sold["pkno"].integer());
                run(line, {{lineKey, key}, {lineGoods, code}});
                run(goods, {{1, code}});
                run(place, {{1, ""}, {2, code}});
            }
            bare.run("COMMIT");
        });
    for (sqlite3_stmt *statement : {header, line, goods, place, number, invoice}) sqlite3_finalize(statement);
}

const Benchmark first("scan", scanning), second("save", saving);
}
