#include "trade/inventory/carry_forward.h"
#include "base/stopped.h"
#include "core/accounts.h"
#include "core/attempt.h"
#include "core/maintenance.h"
#include "store/presence.h"
#include "store/rows.h"
#include "store/slices.h"
#include "trade/customers/ledger.h"
#include "trade/customers/unpaid.h"
#include "trade/goods/serials.h"
#include "trade/inventory/movements.h"
#include "trade/inventory/purchase.h"

namespace {
std::vector<Document> documentsOf(Purge purge) {
    if (purge == Purge::CarryForward) return {Document::Purchase, Document::Sale, Document::Stocktake};
    return {purge == Purge::Sales ? Document::Sale : Document::Purchase};
}

struct Opening {
    Row header;
    Rows lines;
};

/// Purchases of quantities without a price: one for each warehouse, or more where it has too many goods.
std::vector<Opening> openingsFor(Shop &shop, const Stocks &stocks, QDate day) {
    const QString supplier = shop.settings.text(Setting::stock_carry_supplier);
    Rows held = rowsOf(stocks);
    sortRows(held, {"stno", "goodno"});
    std::vector<Opening> openings;
    for (const Row &each : held) {
        if (openings.empty() || openings.back().header["stno"] != each["stno"] ||
            openings.back().lines.size() == mostPurchaseLines) {
            const Row header{
                {"tradeno", takeSerialNumber(shop.store, shop.settings, Document::Purchase, day)},
                {"tradedate", day},
                {"supno", supplier},
                {"stno", each["stno"]}};
            openings.push_back({header, {}});
        }
        Opening &opening = openings.back();
        Row &line = opening.lines.emplace_back(shop.store.blank("ipitem"));
        line.take(opening.header);
        line.set("line_no", Decimal(qint64(opening.lines.size())));
        line.set("goodno", each["goodno"]);
        line.set("tradeqty", each["quantity"]);
    }
    return openings;
}

/// An opening entry of 0 that belongs to no customer keeps the day, for all tills and in every backup.
void rememberCarried(Store &store, QDate lastDay) {
    Row entry = store.blank("preout");
    entry.take({{"cashino", openingNumber}, {"datadate", lastDay}});
    store.insert("preout", entry);
}

/// The transaction of a purge.
class Purger {
public:
    Purger(Shop &shop, Purge purge, QDate lastDay) : m_shop(shop), m_purge(purge), m_lastDay(lastDay) {}

    void run(const Going &going) {
        Store &store = m_shop.store;
        std::vector<Opening> openings;
        if (m_purge == Purge::CarryForward) {
            const auto stocks = stockByDocuments(store, m_shop.settings, m_lastDay, stretch(going, 0.2, 0.4));
            if (!stocks) throw Stopped();
            openings = openingsFor(m_shop, *stocks, m_lastDay);
        }
        if (m_purge != Purge::Purchases) {
            openPurgedSales(store, m_lastDay, stretch(going, 0.4, 0.4));
            freeReturnedSerials(store, m_lastDay);
        }
        const std::vector<Document> documents = documentsOf(m_purge);
        double part = 0.4;
        for (const Document document : documents) {
            const double begin = std::exchange(part, part + 0.5 / double(documents.size()));
            remove(document, stretch(going, begin, part));
        }
        m_writing = "inp";
        for (const Opening &opening : openings) store.insert("inp", opening.header);
        m_writing = "ipitem";
        for (const Opening &opening : openings) {
            for (const Row &line : opening.lines) store.insert("ipitem", line);
            report(stretch(going, 0.9, 1), double(&opening - openings.data()) / double(openings.size()));
        }
        m_writing.clear();
        if (m_purge == Purge::CarryForward) rememberCarried(store, m_lastDay);
    }

    /// The message for a transaction that threw. It has a digit for each table: 0 for the one that failed, or
    /// for all when it was none of them.
    QString failure() const {
        QString flags;
        for (const Document document : documentsOf(m_purge))
            for (const char *table : {stockTables(document).headers, stockTables(document).lines})
                flags += m_writing.isEmpty() || m_writing == table ? '0' : '1';
        return QString(m_purge == Purge::CarryForward ? "S存檔不成功!請重存!(%1)" : "S刪除不成功!請重存!(%1)")
            .arg(flags);
    }

private:
    /// A document goes whole, by the date of its header. Lines that have lost theirs go by their own date;
    /// those of counts have none.
    void remove(Document document, const Going &going) {
        const StockTables tables = stockTables(document);
        const auto erase = [&](const char *table, const QString &condition, const Value &day) {
            m_writing = table;
            m_shop.store.execute(QString("DELETE FROM %1 WHERE %2").arg(table, condition), {day});
        };
        const QString old = QString("%1 <= ?").arg(tables.date), ofDay = QString("%1 = ?").arg(tables.date);
        const Rows days = m_shop.store.read(
            QString("SELECT DISTINCT %1 AS day FROM %2 WHERE %3").arg(tables.date, tables.headers, old),
            {m_lastDay});
        // Day by day, because a statement for years of them would let the bar stand still.
        for (size_t done = 0; done < days.size(); ++done) {
            erase(tables.lines,
                  QString("tradeno IN (SELECT tradeno FROM %1 WHERE %2)").arg(tables.headers, ofDay),
                  days[done]["day"]);
            report(going, double(done) / double(2 * days.size()));
        }
        if (document != Document::Stocktake)
            erase(tables.lines,
                  QString("%1 AND NOT EXISTS (SELECT 1 FROM %2 h WHERE h.tradeno=%3.tradeno)")
                      .arg(old, tables.headers, tables.lines),
                  m_lastDay);
        for (size_t done = 0; done < days.size(); ++done) {
            erase(tables.headers, ofDay, days[done]["day"]);
            report(going, 0.5 + double(done) / double(2 * days.size()));
        }
    }

    static void report(const Going &going, double part) {
        if (!going(part)) throw Stopped();
    }

    Shop &m_shop;
    const Purge m_purge;
    const QDate m_lastDay;
    QString m_writing; ///< the table that is being changed
};

bool isSound(Store &store) try {
    return store.readValue("PRAGMA quick_check").text() == "ok";
} catch (const StoreError &) {
    return false;
}

/// Removes the files in `bak` itself: the copy that the last upgrade made, which holds the documents that are
/// purged now.
void removeLooseBackup(const Shop &shop) {
    QDir backups(shop.folder.filePath("bak"));
    for (const QString &name : backups.entryList(QDir::Files | QDir::Hidden)) backups.remove(name);
}
}

QDate carriedUntil(Store &store) {
    return store
        .readValue("SELECT max(datadate) FROM preout WHERE ctmno = '' AND +cashino = ?", {openingNumber})
        .date();
}

void checkPurge(const Shop &shop, QDate lastDay) {
    requireRight(shop, Session::Delete);
    if (!lastDay.isValid()) throw Refusal("S 結轉日期未輸入");
    if (lastDay > shop.clock.today()) throw Refusal("S 結轉日期不可晚於今天,請檢查");
}

qint64 countPurged(Store &store, Purge purge, QDate lastDay) {
    qint64 count = 0;
    for (const Document document : documentsOf(purge)) {
        const StockTables tables = stockTables(document);
        count +=
            store
                .readValue(QString("SELECT count(*) FROM %1 WHERE %2 <= ?").arg(tables.headers, tables.date),
                           {lastDay})
                .integer();
    }
    return count;
}

qint64 unpaidInPurge(Store &store, Purge purge, QDate lastDay) {
    const QString purchases =
        "SELECT count(*) FROM inp WHERE tamount <> moneypay + discount AND tradedate <= ?";
    return (purge == Purge::Sales ? 0 : store.readValue(purchases, {lastDay}).integer()) +
           (purge == Purge::Purchases ? 0 : countUnpaidSales(store, lastDay));
}

qint64 unsentInPurge(const Shop &shop, Purge purge, QDate lastDay) {
    const Settings &settings = shop.settings;
    if (purge == Purge::Purchases || !settings.on(Setting::einv_enabled) ||
        settings.on(Setting::einv_upload_channel))
        return 0;
    qint64 unsent = 0;
    readInSlices(shop.store, {"outp", {}, "tradedate", {}, lastDay},
                 "SELECT count(*) AS unsent FROM outp WHERE {slice} AND recpno <> '' "
                 "AND chkcode <> '' AND iif(outmark = 0, transmk, btransmk) = 0",
                 {}, [&](const Row &slice) { unsent += slice["unsent"].integer(); });
    return unsent;
}

bool purgeDocuments(Shop &shop, Purge purge, QDate lastDay, const Going &going) try {
    checkPurge(shop, lastDay);
    shop.messages.msgbox("C資料庫離線檢查中,請稍後!");
    const Alone alone(shop.presence);
    if (!alone) throw maintenance::InUse();
    shop.messages.msgbox("C資料備份中......,請稍後!");
    QDir copy(maintenance::backUpData(shop, stretch(going, 0, 0.2)));

    Purger purger(shop, purge, lastDay);
    try {
        shop.store.write([&] { purger.run(going); });
    } catch (const Stopped &) {
        copy.removeRecursively();
        return false;
    } catch (const std::exception &problem) {
        if (isSound(shop.store)) copy.removeRecursively(); // or else it fills a disk that may be full already
        throw Refusal(purger.failure() + '\n' + inWords(problem));
    }
    if (purge == Purge::CarryForward) removeLooseBackup(shop);
    return true;
} catch (const Stopped &) {
    return false;
}
