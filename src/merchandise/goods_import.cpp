/*
 * Registers the import of goods and gives it a question, a step for stored goods and closing
 * remarks. The question compares the costs in the sheet with those in the table, so it needs the
 * old costs to be still there. The remarks read the goods table again, which by then has to hold
 * the imported rows. An empty string from the question or the remarks means that there is nothing
 * to say.
 */
#include "core/format.h"
#include "framework/kinds/record_import_window.h"
#include "store/slices.h"
#include "trade/goods/stock.h"

namespace {
/// A sheet that was imported before, and comes again with new prices, still holds the costs of that day.
QString askAboutCosts(Shop &shop, const std::map<QString, Row> &imported, const Going &going) {
    // Purchases count for the goods themselves and for goods that name them in pgoodno. The
    // numbered parameter lets one bound code serve both places, and one row is enough as proof.
    const QString purchases = "SELECT id FROM ipitem WHERE goodno IN "
                              "(SELECT ?1 UNION SELECT goodno FROM goods WHERE pgoodno = ?1) LIMIT 1";
    Values changed;
    const auto compare = [&](const Row &goods) {
        const auto found = imported.find(goods["goodno"].text());
        // Goods that aren't in the sheet or keep their cost are passed over. A stored cost of 100
        // against 120 in the sheet is collected.
        if (found != imported.end() && found->second["cost"].number() != goods["cost"].number())
            changed.push_back(goods["goodno"]);
    };
    // A stopped read has compared only part of the goods, so the import is refused rather than
    // asked about on half the facts.
    if (!readInSlices(shop.store, {"goods"}, "SELECT goodno, cost FROM goods WHERE {slice}", {}, compare,
                      going))
        throw Refusal("S已停止,資料未匯入");
    // Purchases are looked up only for the goods whose cost changes. With five changed and two of
    // them bought before, the question speaks of 2.
    const auto count = std::ranges::count_if(
        changed, [&](const Value &goods) { return bool(shop.store.readOne(purchases, {goods})); });
    if (count == 0) return {};
    return QString("N有 %1 項貨品已有進貨,匯入後其平均成本將改為檔案內的數字。\n"
                   "若只要更新售價等資料,請選「否」,刪去檔案內的成本欄及欄位名稱 cost,再重新匯入。\n"
                   "確定要匯入嗎?")
        .arg(count);
}

/// Goods that were deleted and come back find their stock in the warehouses.
void findStock(Shop &shop, const QString &goods, const std::vector<std::string> &) {
    // The update is limited to a quantity of 0, so a figure that is already there stays.
    if (const Decimal stock = stockInWarehouses(shop.store, goods); !stock.isZero())
        shop.store.execute("UPDATE goods SET quantity = ? WHERE goodno = ? AND quantity = 0", {stock, goods});
}

/// An empty cell or a mistyped code gives them.
QString nameUnpriced(Shop &shop, const QStringList &imported, const std::vector<std::string> &fields) {
    // A price of 0 is named only if the sheet had a price column; a missing name is named in
    // either case. The space at the end keeps the condition apart from ORDER BY.
    const QString unpricedToo = std::ranges::count(fields, "listprice") ? "OR listprice = 0 " : "";
    const QSet codes(imported.begin(), imported.end());
    QStringList unpriced;
    for (const Row &goods :
         shop.store.read("SELECT goodno FROM goods WHERE goodname = '' " + unpricedToo + "ORDER BY goodno"))
        if (codes.contains(goods["goodno"].text())) unpriced << goods["goodno"].text();
    return unpriced.isEmpty() ? QString() : "下列貨品沒有名稱或標準售價是0:\n" + firstOf(unpriced);
}

/// A scan finds only one of the goods that share a barcode.
QString nameShared(Shop &shop, const QStringList &imported, const std::vector<std::string> &fields) {
    // A sheet without barcodes can't have brought in a shared one.
    if (!std::ranges::count(fields, "gbarcode")) return {};
    const QSet codes(imported.begin(), imported.end());
    QStringList shared;
    // The partner may be older than the sheet, so all goods are searched. If A1 is imported and B7
    // already had its barcode, only A1 is named.
    for (const Row &goods : shop.store.read(
             "SELECT goodno FROM goods WHERE gbarcode IN (SELECT gbarcode FROM goods WHERE gbarcode <> '' "
             "GROUP BY gbarcode HAVING count(*) > 1) ORDER BY goodno"))
        if (codes.contains(goods["goodno"].text())) shared << goods["goodno"].text();
    return shared.isEmpty() ? QString() : "下列貨品與其他貨品有相同之條碼編號:\n" + firstOf(shared);
}

QString remarks(Shop &shop, const QStringList &imported, const std::vector<std::string> &fields) {
    QStringList all{nameUnpriced(shop, imported, fields), nameShared(shop, imported, fields)};
    // Drops the empty parts, so that a single remark isn't joined to a blank line.
    all.removeAll({});
    return all.isEmpty() ? QString() : "S " + all.join('\n');
}
}

/// 貨品基本資料匯入
void addGoodsImport(WindowTable &windows) {
    addRecordImport(windows, {.name = "goodsin",
                              .title = "貨品基本資料匯入",
                              .table = "goods",
                              .key = "goodno",
                              .unknownField = "S貨品基本資料無此欄位，請重新輸入",
                              .questioned = {"cost"},
                              .question = askAboutCosts,
                              .stored = findStock,
                              .note = remarks});
}
