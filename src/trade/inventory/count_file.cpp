#include "trade/inventory/count_file.h"
#include "base/big5.h"
#include "store/formats/import_file.h"
#include "store/rows.h"
#include <QRegularExpression>

namespace {
/// One of the three things that a line of the file tells, and where the settings look for it.
struct Item {
    const char *name;
    Setting selected, start, length, column;
};
using enum Setting;
constexpr Item goodsItem{"貨品代號", stock_imp_goods_sel, stock_imp_goods_start, stock_imp_goods_len,
                         stock_csv_goods_col};
constexpr Item quantityItem{"數量", stock_imp_qty_sel, stock_imp_qty_start, stock_imp_qty_len,
                            stock_csv_qty_col};
constexpr Item warehouseItem{"庫別", stock_imp_wh_sel, stock_imp_wh_start, stock_imp_wh_len,
                             stock_csv_wh_col};

/// Cuts an item out of the lines.
class Cut {
public:
    Cut(const Settings &settings, const Item &item)
        : m_name(item.name)
        , m_format(countFormat(settings))
        , m_selected(settings.on(item.selected) || (m_format != CountFormat::Fixed && &item == &goodsItem))
        , m_start(settings.number(item.start))
        , m_length(settings.number(item.length))
        , m_column(m_format == CountFormat::Commas ? settings.number(item.column)
                   : &item == &goodsItem           ? 1
                                                   : 2) {}

    bool selected() const { return m_selected; }

    void check() const {
        const bool set = m_format == CountFormat::Fixed ? m_start > 0 && m_length > 0 : m_column > 0;
        if (m_selected && !set) throw Refusal(QString("S 匯入參數未設定%1的位置,請檢查盤點參數").arg(m_name));
    }

    QString from(const FileLine &line) const {
        if (m_format == CountFormat::Fixed) {
            if (!m_selected) return {};
            const QByteArray bytes = big5::encode(line.text(0)).left(250);
            return big5::decode(bytes.mid(m_start - 1, m_length)).trimmed();
        }
        if (m_selected && m_column > line.cells.size())
            line.refuse(m_column - 1, QString("沒有%1").arg(m_name));
        return line.text(m_column - 1).trimmed();
    }

private:
    const char *const m_name;
    const CountFormat m_format;
    const bool m_selected;
    const int m_start, m_length, m_column;
};

/// Sums up the lines of a file.
class Counter {
public:
    Counter(const Shop &shop, const BookStock &book, const QString &warehouse)
        : m_store(shop.store)
        , m_book(book)
        , m_format(countFormat(shop.settings))
        , m_goods(shop.settings, goodsItem)
        , m_quantity(shop.settings, quantityItem)
        , m_warehouse(shop.settings, warehouseItem)
        , m_fileWarehouse(warehouse)
        , m_quantityDecimals(shop.settings.number(sys_qty_decimals))
        , m_costDecimals(shop.settings.number(sys_price_decimals)) {}

    void add(const FileLine &read) {
        const QString typed = m_goods.from(read);
        if (typed.isEmpty()) return;
        const Row goods = find(typed);
        if (!goods) m_counted.unknown << typed;
        if (!goods && m_format == CountFormat::Tabs) return;

        const QString code = goods ? goods["goodno"].text() : big5::fit(typed, 20);
        const QString lying =
            m_format == CountFormat::Tabs ? m_fileWarehouse : big5::fit(m_warehouse.from(read), 10);
        const QString named = m_warehouse.selected() ? lying : QString();
        size_t &place = m_places[{named, code}];
        if (place == 0) {
            const Decimal cost = goods ? goods["cost"].number().rounded(m_costDecimals) : Decimal();
            Row &line = m_counted.lines.emplace_back(m_book.line(lying, code, cost));
            line.set("stno", named);
            line.set("factqty", Decimal());
            place = m_counted.lines.size();
        }
        Row &line = m_counted.lines[place - 1];
        const Decimal count = m_quantity.selected() ? countIn(m_quantity.from(read), read.number) : 0;
        const Decimal total = line["factqty"].number() + count;
        if (total.abs() >= 100000)
            throw Refusal(QString("S 第 %1 行:貨品 %2 的盤點數量合計超過 99999.9999,無法匯入")
                              .arg(read.number)
                              .arg(code));
        line.set("factqty", total);
    }

    CountFile finish() {
        for (Row &line : m_counted.lines) {
            // What has more decimals than the shop sells in would be left over for good.
            line.set("factqty", line["factqty"].number().rounded(m_quantityDecimals));
            compareCount(line);
        }
        sortRows(m_counted.lines, {"goodno", "stno"});
        m_counted.unknown.removeDuplicates();
        QStringList &warehouses = m_counted.unknownWarehouses;
        for (const Row &line : m_counted.lines) warehouses << line["stno"].text();
        warehouses.removeDuplicates();
        warehouses.removeIf(
            [&](const QString &code) { return code.isEmpty() || m_store.find("stock", "stno", code); });
        return std::move(m_counted);
    }

private:
    /// What follows the number, such as its unit, doesn't count.
    Decimal countIn(const QString &typed, int line) {
        static const QRegularExpression number(R"(^[-+]?\.?[0-9])");
        if (!typed.isEmpty() && !number.match(typed).hasMatch())
            m_counted.uncounted << QString("第%1行「%2」").arg(line).arg(typed.left(20));
        return Decimal::leading(typed).rounded(3);
    }

    /// A code may be the barcode of some goods and the goods code of others. Fixed columns then take the
    /// older record, the other layouts the barcode.
    Row find(const QString &code) const {
        static const QString byBarcode = "SELECT id, goodno, cost FROM goods WHERE gbarcode=? ORDER BY id",
                             byCode = "SELECT id, goodno, cost FROM goods WHERE goodno=? ORDER BY id";
        const Row scanned = m_store.readOne(byBarcode, {code});
        if (scanned && m_format != CountFormat::Fixed) return scanned;
        const Row typed = m_store.readOne(byCode, {code});
        return scanned && (!typed || scanned["id"].integer() < typed["id"].integer()) ? scanned : typed;
    }

    Store &m_store;
    const BookStock &m_book;
    const CountFormat m_format;
    const Cut m_goods, m_quantity, m_warehouse;
    const QString m_fileWarehouse;
    const int m_quantityDecimals, m_costDecimals;
    CountFile m_counted;
    QHash<std::pair<QString, QString>, size_t> m_places; ///< of the lines, from 1
};
}

CountFormat countFormat(const Settings &settings) {
    if (settings.is(stock_import_format, '1')) return CountFormat::Tabs;
    return settings.is(stock_import_format, '2') ? CountFormat::Commas : CountFormat::Fixed;
}

void checkCountFile(const Settings &settings, const QString &file) {
    if (!file.contains(countFormat(settings) == CountFormat::Commas ? ".CSV" : ".TXT", Qt::CaseInsensitive))
        throw Refusal("S所選擇匯入的檔案,與選擇的標準型態不一致,無法匯入");
    const Cut cuts[] = {{settings, goodsItem}, {settings, quantityItem}, {settings, warehouseItem}};
    if (std::ranges::none_of(cuts, &Cut::selected)) throw Refusal("S 參數匯入檔案格式至少要選擇一個");
    for (const Cut &cut : cuts) cut.check();
}

std::optional<CountFile> readCountFile(const Shop &shop, const BookStock &book, const QString &file,
                                       const QString &warehouse, const Going &going) {
    checkCountFile(shop.settings, file);
    const FileFormat formats[] = {{FileFormat::Fixed}, {FileFormat::Tabs}, {FileFormat::Csv, true}};
    Counter counter(shop, book, warehouse);
    // Locking the database costs as much as looking a line up, so the lines are looked up in small groups.
    std::vector<FileLine> group;
    const auto addGroup = [&] {
        shop.store.readTogether([&] {
            for (const FileLine &line : group) counter.add(line);
        });
        group.clear();
    };
    const auto add = [&](const FileLine &line) {
        group.push_back(line);
        if (group.size() == 100) addGroup();
    };
    if (!readImportFile(file, formats[int(countFormat(shop.settings))], add, going)) return std::nullopt;
    addGroup();
    return counter.finish();
}

void mergeCounts(Rows &lines, const Rows &counts) {
    const auto placeOf = [](const Row &line) {
        return std::pair(line["stno"].text(), line["goodno"].text());
    };
    QHash<std::pair<QString, QString>, size_t> first;
    for (size_t at = lines.size(); at-- > 0;) first[placeOf(lines[at])] = at;
    for (const Row &count : counts) {
        const auto found = first.constFind(placeOf(count));
        if (found == first.cend()) {
            lines.push_back(count);
            continue;
        }
        for (const char *field : {"baseqty", "factqty", "tradeqty", "cost"})
            lines[*found].set(field, count[field]);
        if (lines[*found].has(proposedCount)) lines[*found].set(proposedCount, false);
    }
}
