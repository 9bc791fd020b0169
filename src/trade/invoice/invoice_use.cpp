#include "trade/invoice/invoice_use.h"
#include "base/digits.h"
#include "store/slices.h"
#include <algorithm>

namespace {
constexpr int trackSize = 2, digitCount = 8;
constexpr qint64 highestNumber = 99'999'999;
constexpr qint64 mostPages = 999; ///< of one invoice

bool isLetter(QChar c) { return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z'); }

/// Hands over the track and the number of every invoice number in a text: two letters and eight digits.
template<class Found>
void findNumbers(QStringView text, Found found) {
    for (qsizetype at = trackSize; at < text.size(); ++at) {
        const qsizetype start = at;
        qint64 number = 0;
        for (; at < text.size() && isDigit(text[at]); ++at)
            if (at - start < digitCount) number = number * 10 + (text[at].unicode() - u'0');
        if (at - start == digitCount && isLetter(text[start - 2]) && isLetter(text[start - 1]))
            found(text.sliced(start - trackSize, trackSize), number);
    }
}

/// The documents that bear invoices.
struct Bearer {
    const char *table, *date;
    const char *numbers; ///< SQL for a text with all invoice numbers of one document
};
/// The rem of most sales only repeats their one number, and is left out for speed.
constexpr Bearer bearers[] = {
    {"outp", "tradedate", "iif(length(rem) = 11 AND instr(rem, recpno) = 2, recpno, recpno || '/' || rem)"},
    {"preout", "datadate", "recpno"}};
}

NumberRange NumberRange::ofBook(const Row &book, const std::string &group) {
    return {book["rphead" + group].text(), book["init" + group].text().toLongLong(),
            book["final" + group].text().toLongLong()};
}

QString NumberRange::digits(qint64 number) {
    return QString::number(number).rightJustified(digitCount, u'0').right(digitCount);
}

std::vector<qint64> numbersIn(const QString &text, const NumberRange &range) {
    std::vector<qint64> numbers;
    findNumbers(text, [&](QStringView track, qint64 number) {
        if (track == range.track && number >= range.first && number <= range.last) numbers.push_back(number);
    });
    return numbers;
}

/// The used numbers that the documents at one end of the range bear. A sale is found by the number of its
/// last page, so the first sale beyond the range may have pages inside it.
std::vector<qint64> UsedNumbers::atEnd(const NumberRange &range, const char *order) const {
    std::vector<qint64> used;
    const auto look = [&](const Bearer &bearer, qint64 from, qint64 to, const char *direction) {
        if (from > to) return;
        // The + makes the database use the index of the numbers, not that of the date.
        const QString sql = "SELECT %1 FROM %2 WHERE substr(%3,1,4) = ? AND recpno BETWEEN ? AND ? "
                            "AND +%3 BETWEEN ? AND ? ORDER BY recpno %4 LIMIT 1";
        for (int year = m_period.first.year(); year <= m_period.last.year(); ++year) {
            const Value numbers =
                m_store.readValue(sql.arg(bearer.numbers, bearer.table, bearer.date, direction),
                                  {QString::number(year), range.invoice(from), range.invoice(to),
                                   m_period.first, m_period.last});
            std::ranges::copy(numbersIn(numbers.text(), range), std::back_inserter(used));
        }
    };
    for (const Bearer &bearer : bearers) look(bearer, range.first, range.last, order);
    look(bearers[0], range.last + 1, std::min(range.last + mostPages, highestNumber), "ASC");
    return used;
}

std::optional<qint64> UsedNumbers::lowest(const NumberRange &range) const {
    const std::vector<qint64> used = atEnd(range, "ASC");
    return used.empty() ? std::nullopt : std::optional(std::ranges::min(used));
}

std::optional<qint64> UsedNumbers::highest(const NumberRange &range) const {
    const std::vector<qint64> used = atEnd(range, "DESC");
    return used.empty() ? std::nullopt : std::optional(std::ranges::max(used));
}

std::optional<std::map<QString, std::vector<qint64>>> UsedNumbers::all(const Going &going) const {
    std::map<QString, std::vector<qint64>> used;
    auto current = used.end();
    const auto note = [&](QStringView track, qint64 number) {
        if (current == used.end() || current->first != track)
            current = used.try_emplace(track.toString()).first;
        if (current->second.empty() || current->second.back() != number) current->second.push_back(number);
    };
    // One text for each day is much cheaper than a row for each document.
    const auto take = [&](const Row &slice) { findNumbers(slice["numbers"].text(), note); };
    const auto all = [](const Bearer &bearer) {
        return QString("SELECT coalesce(group_concat(%1, '/'), '') AS numbers FROM %2 WHERE ")
            .arg(bearer.numbers, bearer.table);
    };
    const auto &[sales, prepayments] = bearers;
    if (!readInSlices(m_store, {sales.table, {}, sales.date, m_period.first, m_period.last},
                      all(sales) + "{slice} GROUP BY tradedate", {}, take, going))
        return {};
    take(m_store.readOne(all(prepayments) + prepayments.date + " BETWEEN ? AND ?",
                         {m_period.first, m_period.last}));

    for (auto &[track, numbers] : used) {
        if (!std::ranges::is_sorted(numbers)) std::ranges::sort(numbers);
        numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
    }
    return used;
}

bool isFromBook(const Row &sale, const Row &book) {
    const QString month = InvoicePeriod::month(sale["tradedate"].date()), invoice = sale["recpno"].text();
    const qint64 number = invoice.mid(trackSize).toLongLong();
    const NumberRange alone{invoice.left(trackSize), number, number};
    return (month == book["brecpmoth"].text() || month == book["erecpmoth"].text()) &&
           (alone.meets(NumberRange::ofBook(book, "2")) || alone.meets(NumberRange::ofBook(book, "3")));
}

Row bookOf(Store &store, const Row &sale) {
    const QString track = sale["recpno"].text().left(trackSize);
    for (const Row &book : store.read("SELECT * FROM recpseq WHERE rphead2=? OR rphead3=?", {track, track}))
        if (isFromBook(sale, book)) return book;
    return {};
}

QStringList invoiceNumbersOf(const Row &sale) {
    const QString last = sale["recpno"].text();
    QStringList numbers;
    // Other remarks may tell which invoice was issued anew.
    for (const QString &part : sale["rem"].text().split(u'/')) {
        const QString page = part.trimmed();
        if (page.size() == last.size() && page.startsWith(last.left(trackSize)) && page < last)
            numbers << page;
    }
    numbers.sort();
    numbers.removeDuplicates();
    if (!last.isEmpty()) numbers << last;
    return numbers;
}

QString invoiceText(const Row &sale) {
    const QStringList numbers = invoiceNumbersOf(sale);
    if (numbers.size() < 2) return sale["recpno"].text();
    const QString &first = numbers.first(), &last = numbers.last();
    if (last.mid(trackSize).toLongLong() - first.mid(trackSize).toLongLong() >= numbers.size())
        return numbers.join(u'/');
    const qsizetype differs = std::ranges::mismatch(first, last).in2 - last.begin();
    return first + u'~' + last.mid(std::min(differs, last.size() - 2));
}

Rows salesWithInvoice(Store &store, QDate first, QDate last, InvoiceState state, const Going &going) {
    Rows sales;
    if (!last.isValid()) return sales;
    const QString sql =
        "SELECT tradedate, schno, machno, tradeno, recpno, rem, idno, taxmark, taxrate, amount, "
        "tax, tamount, taxamount, taxamount0, saleamo, freeamo, zeroamo, tax3, outmark, transmk, btransmk, "
        "prtmark "
        "FROM outp WHERE {slice} AND recpno <> '' %1 ORDER BY tradedate, id";
    const char *which = state == InvoiceState::Valid    ? "AND outmark = 0"
                        : state == InvoiceState::Voided ? "AND outmark <> 0"
                                                        : "";
    const auto keep = [&](const Row &sale) { sales.push_back(sale); };
    readInSlices(store, {"outp", {}, "tradedate", first, last}, sql.arg(which), {}, keep, going);
    return sales;
}
