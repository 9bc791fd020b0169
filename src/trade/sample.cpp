#include "trade/sample.h"
#include "base/csv.h"
#include "base/dates.h"
#include "core/format.h"
#include "core/numbers.h"
#include "trade/invoice_book.h"
#include "trade/stock.h"
#include <QFile>
#include <QRandomGenerator>

namespace {
constexpr const char *tables[] = {"company", "stock", "sales",   "possch",  "sup",
                                  "ctm",     "goods", "posgset", "lovecode"};

QList<QStringList> rowsOf(const char *name) {
    QFile file(QString(":/sample/%1.csv").arg(name));
    if (!file.open(QIODevice::ReadOnly))
        throw std::runtime_error("找不到範例檔 " + file.fileName().toStdString());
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
            const schema::Field *field = schema::tableNamed(table).field(name);
            const bool date = field && field->type == schema::Type::Date;
            row.set(name, date ? Value(dayOf(texts[i], today)) : Value(texts[i]));
        }
        store.insert(table, row);
    }
}

/// The stock that the goods begin with comes in by a purchase, as all stock does.
void receiveStock(Shop &shop, QDate today) {
    Store &store = shop.store;
    const Value number = takeNumber(store, shop.settings, Document::Purchase, today);
    const QString warehouse = shop.settings.text(Setting::pos_default_store);
    const Value supplier = store.readValue("SELECT supno FROM sup ORDER BY supno");
    const Decimal taxRate = shop.settings.decimal(Setting::tax_rate);
    Decimal total;
    int line = 0;
    const Rows inStock = store.read("SELECT * FROM goods WHERE quantity<>0 ORDER BY goodno");
    store.execute("UPDATE goods SET cost=scost, quantity=0");
    for (const Row &goods : inStock) {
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
                         {"monthsec", billingMonth(today, 0, usesRepublicYears(shop.settings))},
                         {"remark", "期初庫存"}});
    postStock(store, shop.settings, Document::Purchase, store.find("inp", "tradeno", number), Posting::Apply);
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
    settings.set(Setting::einv_printer, "file:invoices");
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
            InvoiceBooks(shop).buy({"ZZ", "10000000", "10009999"});
        });
    } catch (...) {
        shop.settings = before;
        shop.settings.save();
        throw;
    }
}
