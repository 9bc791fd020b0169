#include "trade/sample/sample.h"
#include "base/csv.h"
#include "base/text_error.h"
#include "trade/sample/history.h"
#include "trade/sample/stock.h"
#include <QFile>
#include <QRandomGenerator>

namespace {
constexpr const char *tables[] = {"company", "stock", "sales",   "possch",  "sup",
                                  "ctm",     "goods", "posgset", "lovecode"};

QList<QStringList> rowsOf(const QString &name) {
    QFile file(QString(":/sample/%1.csv").arg(name));
    if (!file.open(QIODevice::ReadOnly)) throw TextError("找不到範例檔 " + file.fileName());
    return csv::rows(file.readAll());
}

/// The files write days as 2015-03-02, today or today+30.
QDate dayOf(const QString &text, QDate today) {
    return text.startsWith("today") ? today.addDays(text.mid(5).toInt())
                                    : QDate::fromString(text, Qt::ISODate);
}

/// The records count as entered on the day of the shop's clock, which may lie before `today`.
void fill(Shop &shop, const char *table, QDate today, const QString &folder = {}) {
    Store &store = shop.store;
    const QList<QStringList> rows = rowsOf(folder + table);
    const QStringList &names = rows.first();
    for (const QStringList &texts : rows.sliced(1)) {
        Row row = store.blank(table);
        if (row.has("datadate")) row.set("datadate", shop.clock.today());
        for (qsizetype i = 0; i < names.size(); ++i) {
            const std::string name = names[i].toStdString();
            const schema::Field *field = schema::tableNamed(table).field(name);
            const bool date = field && field->type == schema::Type::Date;
            row.set(name, date ? Value(dayOf(texts[i], today)) : Value(texts[i]));
        }
        store.insert(table, row);
    }
}

void applySettings(Settings &settings, const QString &file) {
    for (const QStringList &row : rowsOf(file).sliced(1)) {
        if (const SettingPlace *place = Settings::find(row[0].toStdString()))
            settings.set(Setting(place - Settings::places().data()), row[1]);
        else
            settings.setNamed(row[0], row[1]);
    }
}

/// Invoices go into files until a printer is chosen. Their QR codes get a random key until the shop has its
/// own.
void printInvoicesToFiles(Settings &settings) {
    settings.set(Setting::einv_printer, "file:invoices");
    constexpr int digits = 32;
    if (settings.named("cpyaeskey").trimmed().size() == digits) return;
    QString key;
    for (int i = 0; i < digits; ++i)
        key += QString::number(QRandomGenerator::system()->bounded(16), 16).toUpper();
    settings.setNamed("cpyaeskey", key);
}

void openShop(Shop &shop, QDate today) {
    applySettings(shop.settings, "settings");
    printInvoicesToFiles(shop.settings);
    for (const char *table : tables) fill(shop, table, today);
    sample::receiveOpeningStock(shop);
    sample::buyInvoiceBook(shop);
}

void prepareHistory(Shop &shop, QDate today) {
    Store &store = shop.store;
    applySettings(shop.settings, "history/settings");
    for (const char *table : {"goods", "addr"}) fill(shop, table, today, "history/");
    // The name heads every invoice, and tells whoever gets hold of one that it is made up.
    store.execute("UPDATE company SET titlename=?", {shop.settings.named("title")});
    store.execute("UPDATE goods SET gdrate1=? WHERE kindno IN ('糕餅禮盒', '茶與咖啡')", {Decimal(5)});
    store.execute("UPDATE goods SET bpdate=? WHERE promprice<>0", {today.addDays(-10)});
}

/// The settings lie outside the database, so its transaction doesn't take them back. They are changed, but
/// not saved.
void allOrNothing(Shop &shop, const std::function<void()> &load) {
    if (shop.store.readValue("SELECT count(*) FROM goods").integer() > 0)
        throw Refusal("S已有商品資料,不可載入範例");
    const Settings before = shop.settings;
    try {
        const Settings::Held held(shop.settings);
        shop.store.write(load);
    } catch (...) {
        shop.settings = before;
        throw;
    }
}
}

void loadSample(Shop &shop) {
    allOrNothing(shop, [&] { openShop(shop, shop.clock.today()); });
    shop.settings.save();
}

void loadSampleWithHistory(Shop &shop) {
    fillWithSample(shop);
    shop.settings.save();
}

void fillWithSample(Shop &shop) {
    const QDateTime now = shop.clock.now();
    sample::Past past(shop, now.date().addDays(-sample::historyDays));
    allOrNothing(shop, [&] {
        openShop(past.shop, now.date());
        prepareHistory(past.shop, now.date());
        sample::liveUntil(past, now);
    });
}
