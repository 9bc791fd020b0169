#include "trade/invoice/blank_numbers.h"
#include "base/big5.h"
#include "trade/invoice/einvoice_files.h"
#include <algorithm>
#include <set>

namespace {
using Ranges = std::vector<BlankNumbers::Range>;

/// What lies between the `used` numbers, which are ascending.
Ranges gaps(const BlankNumbers::Range &book, const std::vector<qint64> &used) {
    Ranges found;
    qint64 next = book.first;
    for (auto number = std::ranges::lower_bound(used, next); next <= book.last; ++number) {
        const qint64 end = number == used.end() ? book.last + 1 : std::min(*number, book.last + 1);
        if (next < end) found.push_back({{book.track, next, end - 1}, book.book});
        next = end + 1;
    }
    return found;
}

Ranges without(const Ranges &ranges, const NumberRange &cut) {
    Ranges left;
    for (const BlankNumbers::Range &range : ranges) {
        if (range.track != cut.track || range.last < cut.first || range.first > cut.last) {
            left.push_back(range);
            continue;
        }
        if (range.first < cut.first) left.push_back({{range.track, range.first, cut.first - 1}, range.book});
        if (range.last > cut.last) left.push_back({{range.track, cut.last + 1, range.last}, range.book});
    }
    return left;
}

/// Joins ranges whose numbers follow each other, wherever they stand in the list.
Ranges joinedUp(const Ranges &ranges) {
    std::map<std::pair<QString, qint64>, qint64> lastOf;
    std::set<std::pair<QString, qint64>> behind;
    for (const NumberRange &range : ranges) {
        lastOf[{range.track, range.first}] = range.last;
        behind.insert({range.track, range.last + 1});
    }
    Ranges joined;
    for (BlankNumbers::Range range : ranges) {
        if (behind.contains({range.track, range.first})) continue;
        while (lastOf.contains({range.track, range.last + 1}))
            range.last = lastOf[{range.track, range.last + 1}];
        joined.push_back(range);
    }
    return joined;
}

/// Either counter of a book may have issued a number. The number 0 is never issued.
Ranges aheadOf(const Rows &books, const Ranges &blank) {
    Ranges ahead = blank;
    for (const Row &book : books)
        for (const std::string group : {"3", "2"}) {
            NumberRange passed = NumberRange::ofBook(book, group);
            passed.first = std::max(passed.first, qint64(1));
            passed.last = std::min(passed.last, book["nowcount" + group].text().toLongLong());
            if (passed.first <= passed.last) ahead = without(ahead, passed);
        }
    return ahead;
}
}

qint64 BlankNumbers::passedCount() const {
    qint64 count = 0;
    for (const NumberRange &range : passed) count += range.last - range.first + 1;
    return count;
}

BlankNumbers BlankNumbers::withoutPassed() const {
    if (ahead.empty()) throw Refusal("S無此期間資料");
    return {month, ahead, ahead};
}

std::optional<BlankNumbers> findBlankNumbers(Store &store, const QString &month, const Going &going) {
    BlankNumbers blank{.month = month.trimmed()};
    if (blank.month.isEmpty()) throw Refusal("S 發票月份未輸入!");
    const Rows books = store.read("SELECT * FROM recpseq WHERE erecpmoth=? ORDER BY tradeno", {blank.month});

    std::map<QDate, std::map<QString, std::vector<qint64>>> usedSince;
    std::vector<NumberRange> earlier;
    for (const Row &book : books) {
        const InvoicePeriod period = InvoicePeriod::ofBook(book);
        const NumberRange range = NumberRange::ofBook(book, "3");
        if (!period.last.isValid() || range.track.isEmpty() || book["final3"].isBlank()) continue;
        if (!usedSince.contains(period.first)) {
            auto used = UsedNumbers(store, period).all(going);
            if (!used) return {};
            usedSince[period.first] = std::move(*used);
        }
        Ranges found = gaps({range, book["tradeno"].text()}, usedSince[period.first][range.track]);
        for (const NumberRange &other : earlier) found = without(found, other); // a range recorded twice
        earlier.push_back(range);
        blank.ranges.insert(blank.ranges.end(), found.begin(), found.end());
    }
    if (blank.ranges.empty()) throw Refusal("S無此期間資料");
    blank.ranges = joinedUp(blank.ranges);
    blank.ahead = aheadOf(books, blank.ranges);
    blank.passed = blank.ranges;
    for (const NumberRange &range : blank.ahead) blank.passed = without(blank.passed, range);
    return blank;
}

void exportBlankNumbers(const Shop &shop, const BlankNumbers &blank) {
    const QString seller = shop.store.readValue("SELECT idno FROM company ORDER BY titleno LIMIT 1").text();
    if (seller.trimmed().isEmpty()) throw Refusal("S 未設定公司的統一編號,請檢查");
    QString file = "line_no,bridno,monthno,rphead,bno,eno,rtype\r\n";
    int line = 0;
    for (const NumberRange &range : blank.ranges) {
        const QString number = QString::number(++line).rightJustified(5, u'0');
        const QStringList cells{
            number,      seller.trimmed().left(8),         blank.month.left(5),
            range.track, NumberRange::digits(range.first), NumberRange::digits(range.last),
            "07"};
        file += cells.join(u',') + "\r\n";
    }
    writeTaxFile(shop, Setting::einv_blank_export_path, "E0402__" + blank.month + ".csv", big5::encode(file));
}
