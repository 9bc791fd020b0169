/*
 * Makes the data of a large shop out of the small sample and returns its folder. largeShop()
 * installs the sample, closes it, lets multiply() copy the records by SQL and opens the result
 * again for its indexes; a file named ready marks the folder as finished for later calls.
 * Multiplier drops indexes, works in one transaction and commits in its destructor. Copied sales
 * and purchases still fit their lines, because both derive the new key from the same copy number k
 * and the same id.
 */
#include "large_shop.h"
#include "bare.h"
#include "bench.h"
#include "home/installation.h"
#include "trade/sample/sample.h"
#include <QElapsedTimer>

namespace {
constexpr int goods = 100000, members = 50000, sales = 500000, daysOfSample = 35, blocks = 31;

using Changes = std::map<QString, QString>; ///< what a copy has in place of some fields

class Multiplier {
public:
    explicit Multiplier(const QString &file) : m_bare(file) {
        // Without a journal nothing can be rolled back, so a file whose making was broken off has
        // to be made anew; largeShop() sees that by the missing ready. The condition sql<>'' below
        // passes over SQLite's automatic indexes, whose sql is NULL and which can't be dropped.
        run("PRAGMA journal_mode=OFF; PRAGMA synchronous=OFF; PRAGMA cache_size=-400000");
        // Without indexes the records come in quickly. The next start makes them anew.
        for (const QString &index : list("SELECT name FROM sqlite_master WHERE type='index' AND sql<>''"))
            if (!needed.contains(index)) run("DROP INDEX " + index);
        run("PRAGMA user_version=0; BEGIN");
    }
    ~Multiplier() { run("COMMIT"); }

    int count(const QString &table) { return list("SELECT count(*) FROM " + table).value(0).toInt(); }

    /// Copies every record of a table so many times. The changes may use the record, t, and the number of the
    /// copy, k, from 1.
    void repeat(const QString &table, int times, const Changes &changes, const QString &with = {}) {
        QStringList names, values;
        // Goes by the fields of the schema, so a key in the changes that names no field has no
        // effect.
        for (const schema::Field &field : schema::tableNamed(table.toStdString()).fields) {
            const auto changed = changes.find(field.name);
            names << field.name;
            values << (changed == changes.end() ? "t." + names.last() : changed->second);
        }
        // One call puts in all arguments, because the values hold text such as k%31 or %07d that a
        // further arg() could take for a marker. The recursion starts with k=1, so even 0 times
        // makes one copy.
        run(QString("INSERT INTO %1 (%2) SELECT %3 FROM (WITH RECURSIVE n(k) AS (SELECT 1 UNION ALL "
                    "SELECT k+1 FROM n WHERE k<%4) SELECT k FROM n) CROSS JOIN (SELECT * FROM %1) t %5")
                .arg(table, names.join(','), values.join(','), QString::number(times), with));
    }

    void run(const QString &sql) {
        char *problem = nullptr;
        sqlite3_exec(m_bare.db, sql.toUtf8(), nullptr, nullptr, &problem);
        // Ends the process without running the destructor, so a half-made shop isn't committed.
        if (problem) qFatal("%s: %s", qPrintable(sql), problem);
    }

private:
    // Reads all rows and finalizes before it returns, so no reader is open when the constructor
    // drops the indexes listed here.
    QStringList list(const QString &sql) {
        QStringList all;
        sqlite3_stmt *statement = m_bare.prepare(sql);
        while (sqlite3_step(statement) == SQLITE_ROW)
            all << reinterpret_cast<const char *>(sqlite3_column_text(statement, 0));
        sqlite3_finalize(statement);
        return all;
    }

    const QStringList needed{"outp_outpn"}; ///< the copies of lines look for their sales
    Bare m_bare;
};

void multiply(const QString &file) {
    Multiplier shop(file);
    const int sold = shop.count("outp"), kinds = shop.count("goods"), known = shop.count("ctm");
    // The sample needs at least one sale, article and member. 1,000 sales would get 500 copies and
    // make 501,000 in all; goods and members get one copy less than their quotient and so stay
    // within their figures.
    const int copies = sales / sold, ofGoods = goods / kinds, ofMembers = members / known;
    // A copy lies some months back and is about other goods and members.
    const auto earlier = [](const QString &day) {
        // The second arg() turns k%%2 into k%31. That now looks like marker 31, but the last arg()
        // fills the lowest one, %3; a value of 3 for blocks would collide with it. Copy 33 lies
        // 33%31=2 blocks, or 70 days, back and copy 31 none.
        return QString("iif(%1='', '', date(%1, (-(k%%2)*%3) || ' days'))")
            .arg(day)
            .arg(blocks)
            .arg(daysOfSample);
    };
    const auto other = [](const char *code, const char *id, int variants) {
        // Picks a variant by copy and id: 0 keeps the code, the others get the endings -1, -2 and
        // so on that the copies of goods and ctm have below. With 10 variants, copy 1 and id 2
        // give 239%10=9 and the ending -9.
        return QString("iif(%1='' OR (k*37+%2*101)%%3=0, %1, %1 || '-' || ((k*37+%2*101)%%3))")
            .arg(code, id)
            .arg(variants);
    };
    // The copy number makes the two letters, BA for copy 1 and BB for copy 27, which keeps the
    // numbers of different copies apart.
    const QString invoice = "iif(t.recpno='', '', char(65+k%26, 65+k/26) || printf('%08d', t.id))";
    const QString customer = other("t.ctmno", "t.id", ofMembers),
                  article = other("t.goodno", "t.id", ofGoods);
    // Copy 2 of the sale with id 15 becomes 0020000015. The copies of outp build the same number
    // from their own id.
    const QString saleOf = "printf('%03d%07d', k, o.id)";
    const auto ofSale = QString("CROSS JOIN outp o ON o.tradeno=t.tradeno");

    // The sample's baskets are small, so each gets a further line.
    shop.repeat("opitem", 1, {{"pkno", "t.pkno+500"}, {"line_no", "t.line_no+5000000"}},
                "GROUP BY t.tradeno");
    // The customer depends on the sale's id, not the line's, so that it agrees with the copied
    // sale. Sorting by k%31 downwards stores the copies that lie furthest back first.
    shop.repeat("opitem", copies,
                {{"tradeno", saleOf},
                 {"tradedate", earlier("t.tradedate")},
                 {"goodno", article},
                 {"ctmno", other("t.ctmno", "o.id", ofMembers)}},
                ofSale + " ORDER BY k%31 DESC, t.tradedate");
    shop.repeat("outp", copies,
                {{"tradeno", "printf('%03d%07d', k, t.id)"},
                 {"tradedate", earlier("t.tradedate")},
                 {"tradedate2", earlier("t.tradedate2")},
                 {"ctmno", customer},
                 {"recpno", invoice},
                 {"rem", invoice},
                 {"mtradeno", "''"}},
                "ORDER BY k%31 DESC, t.tradedate");
    shop.repeat("goods", ofGoods - 1,
                {{"goodno", "t.goodno || '-' || k"},
                 {"goodname", "t.goodname || ' ' || k"},
                 {"gbarcode", "iif(t.gbarcode='', '', printf('47%05d%06d', k, t.id))"}});
    shop.repeat("ctm", ofMembers - 1,
                {{"ctmno", "t.ctmno || '-' || k"},
                 {"ctmname", "t.ctmname || k"},
                 {"membno", "iif(t.membno='', '', t.membno || k)"}});
    const auto perRecord = [&](const char *table, int records) {
        // An empty table counts as one record to avoid dividing by zero; repeating it then adds
        // nothing.
        return records / std::max(1, shop.count(table));
    };
    shop.repeat("dgoods", ofGoods - 1, {{"goodno", "t.goodno || '-' || k"}});
    shop.repeat("pdsn", perRecord("pdsn", goods), {{"sno", "t.sno || '-' || k"}, {"goodno", article}});
    shop.repeat("adpoint", perRecord("adpoint", members),
                {{"tradeno", "t.tradeno || k"}, {"ctmno", customer}});
    shop.repeat("preout", perRecord("preout", members),
                {{"cashino", "printf('%03d%07d', k%1000, k*1000+t.id)"}, {"ctmno", customer}});
    // Purchases and their lines are copied equally often, so that each copied line has its
    // purchase.
    const int purchases = perRecord("ipitem", 2 * goods);
    shop.repeat("ipitem", purchases,
                {{"tradeno", "printf('%04d%06d', k, o.id)"},
                 {"tradedate", earlier("t.tradedate")},
                 {"goodno", article}},
                "CROSS JOIN inp o ON o.tradeno=t.tradeno");
    shop.repeat("inp", purchases,
                {{"tradeno", "printf('%04d%06d', k, t.id)"}, {"tradedate", earlier("t.tradedate")}});
    // Comes after the copying, so that the lines below include the copied goods.
    shop.run("INSERT INTO sgoods (tradeno, datadate, stno) SELECT 'KALL', max(tradedate), 'W01' FROM outp");
    shop.run("INSERT INTO sgitem (tradeno, pkno, stno, goodno, baseqty, factqty, cost) "
             "SELECT 'KALL', row_number() OVER (), 'W01', goodno, quantity, quantity, cost FROM goods");
}
}

QString largeShop() {
    static QTemporaryDir temporary;
    const QString kept = qEnvironmentVariable("LARGE_SHOP"),
                  folder = kept.isEmpty() ? temporary.path() : kept;
    const QString ready = folder + "/ready";
    if (QFile::exists(ready)) return folder;
    // Whatever the folder holds without ready is deleted, so LARGE_SHOP must name a folder of its
    // own.
    QDir(folder).removeRecursively();
    SilentMessages messages;
    QString file;
    {
        // The block ends this installation before multiply() opens the same database.
        Installation small(folder, messages);
        loadSampleWithHistory(small.shop);
        file = small.shop.store.file();
    }
    multiply(file);
    Installation large(folder, messages); // makes the indexes
    // Written last, when the indexes exist, because later calls look at nothing else.
    if (!QFile(ready).open(QFile::WriteOnly)) std::abort();
    return folder;
}
