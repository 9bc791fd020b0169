#include "trade/sample.h"
#include "base/csv.h"
#include "core/format.h"
#include "core/numbers.h"
#include <QFile>
#include <QRandomGenerator>

namespace {
constexpr const char *tables[] = {"company", "stock", "sales",   "possch",  "sup",
                                  "ctm",     "goods", "posgset", "lovecode"};

QList<QStringList> rowsOf(const char *name) {
    QFile file(QString(":/sample/%1.csv").arg(name));
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error("missing: " + file.fileName().toStdString());
    return csv::rows(file.readAll());
}

/// The files write days as 2015-03-02, today or today+30.
QDate dayOf(const QString &text, QDate today) {
    return text.startsWith("today") ? today.addDays(text.mid(5).toInt())
                                    : QDate::fromString(text, Qt::ISODate);
}

void fill(Store &store, const char *table, QDate today) {
    const QList<QStringList> rows = rowsOf(table);
    const QStringList &names = rows.first();
    for (const QStringList &texts : rows.sliced(1)) {
        Row row = store.blank(table);
        if (row.has("datadate")) row.set("datadate", today);
        for (qsizetype i = 0; i < names.size(); ++i) {
            const std::string name = names[i].toStdString();
            const bool date = row[name].kind() == Value::Kind::Date;
            row.set(name, date ? Value(dayOf(texts[i], today)) : Value(texts[i]));
        }
        store.insert(table, row);
    }
}

QString digits(int number, int places) { return QString::number(number).rightJustified(places, u'0'); }

/// A book of numbers for the two months in which today lies, and the record of its track.
void buyInvoices(Shop &shop, QDate today) {
    const QDate first(today.year(), (today.month() - 1) / 2 * 2 + 1, 1), second = first.addMonths(1);
    const auto month = [](QDate day) { return QString::number(day.year() - 1911) + digits(day.month(), 2); };
    Row book = shop.store.blank("recpseq");
    book.set("tradeno", takeNumber(shop.store, shop.settings, Document::InvoiceBook, today));
    book.set("datadate", today);
    book.set("titleno", shop.store.readValue("SELECT titleno FROM company"));
    book.set("brecpmoth", month(first));
    book.set("erecpmoth", month(second));
    const Value lastDay = second.addMonths(1).addDays(-1);
    shop.store.insert("rphead", {{"monthno", month(second)}, {"rpbdate", first}, {"rpedate", lastDay}});
    for (int kind : {2, 3}) {
        const auto set = [&](const char *name, const char *value) {
            book.set(name + std::to_string(kind), value);
        };
        set("rphead", "ZZ");
        set("init", "10000000");
        set("final", "10009999");
        set("nowcount", "09999999");
        shop.store.insert("rphitem", {{"monthno", month(second)},
                                      {"rpbdate", first},
                                      {"rpedate", lastDay},
                                      {"line_no", kind - 1},
                                      {"taxtype", QString::number(kind)},
                                      {"recphead", "ZZ"}});
    }
    shop.store.insert("recpseq", book);
    shop.settings.set(Setting::inv_current_roll, book["tradeno"].text());
}

/// The stock that the goods begin with comes in by a purchase, as all stock does.
void receiveStock(Shop &shop, QDate today) {
    Store &store = shop.store;
    const int year = today.year() - (usesRepublicYears(shop.settings) ? 1911 : 0);
    const Value number = takeNumber(store, shop.settings, Document::Purchase, today);
    const Value warehouse = shop.settings.text(Setting::pos_default_store);
    const Value supplier = store.readValue("SELECT supno FROM sup ORDER BY supno");
    const Decimal taxRate = shop.settings.decimal(Setting::tax_rate);
    Decimal total;
    int line = 0;
    for (const Row &goods : store.read("SELECT * FROM goods WHERE quantity<>0 ORDER BY goodno")) {
        const Value &code = goods["goodno"], &quantity = goods["quantity"], &price = goods["scost"];
        total += (quantity.number() * price.number()).rounded(0);
        store.insert("ipitem", {{"tradeno", number},
                                {"line_no", ++line},
                                {"tradedate", today},
                                {"supno", supplier},
                                {"goodno", code},
                                {"goodno2", code},
                                {"unit", goods["unit"]},
                                {"saleprice", price},
                                {"wsaleprice", price},
                                {"tradeqty", quantity},
                                {"wtradeqty", quantity},
                                {"taxrate", taxRate}});
        store.insert("dgoods", {{"stno", warehouse}, {"goodno", code}, {"quantity", quantity}});
    }
    store.insert("inp", {{"tradeno", number},
                         {"tradedate", today},
                         {"supno", supplier},
                         {"stno", warehouse},
                         {"taxmark", 3},
                         {"taxrate", taxRate},
                         {"amount", total},
                         {"tamount", total},
                         {"moneypay", total},
                         {"exrate", 1},
                         {"curtype", "NTD"},
                         {"monthsec", digits(year, 4) + digits(today.month(), 2)},
                         {"remark", "期初庫存"}});
    store.execute("UPDATE goods SET cost=scost");
}

void applySettings(Shop &shop) {
    Settings &settings = shop.settings;
    for (const QStringList &row : rowsOf("settings").sliced(1)) {
        if (const SettingPlace *place = Settings::find(row[0].toStdString()))
            settings.set(Setting(place - Settings::places().data()), row[1]);
        else
            settings.setNamed(row[0], row[1]);
    }
    // Invoices become files until a printer is chosen, under a key until the tax authority has given one.
    settings.set(Setting::einv_printer, "file:" + shop.folder.absoluteFilePath("invoices"));
    QString key;
    for (int i = 0; i < 32; ++i)
        key += QString::number(QRandomGenerator::system()->bounded(16), 16).toUpper();
    settings.setNamed("cpyaeskey", key);
}
}

void loadSample(Shop &shop) {
    if (shop.store.readValue("SELECT count(*) FROM goods").integer() > 0)
        throw Refusal("S已有商品資料,不可載入範例");
    const QDate today = shop.clock.today();
    const Settings before = shop.settings;
    try {
        shop.store.write([&] {
            applySettings(shop);
            for (const char *table : tables) fill(shop.store, table, today);
            receiveStock(shop, today);
            buyInvoices(shop, today);
            shop.settings.save();
        });
    } catch (...) {
        shop.settings = before;
        shop.settings.save();
        throw;
    }
}
