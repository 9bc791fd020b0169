#pragma once
#include "base/going.h"
#include "store/store.h"
#include "trade/invoice/invoice_book.h"

/// Numbers of one track that follow each other, both ends included.
struct NumberRange {
    QString track;
    qint64 first = 0, last = 0;

    /// One of the two ranges of a book: `group` is "3" or "2".
    static NumberRange ofBook(const Row &book, const std::string &group);
    /// A number as the books keep it: 00000042.
    static QString digits(qint64 number);
    QString invoice(qint64 number) const { return track + digits(number); }
    bool meets(const NumberRange &other) const {
        return track == other.track && first <= other.last && other.first <= last;
    }

    friend bool operator==(const NumberRange &, const NumberRange &) = default;
};

/// The numbers of this range that a text names, as a sale's field `rem` lists those of its pages.
std::vector<qint64> numbersIn(const QString &text, const NumberRange &range);

/// Which invoice numbers are used: those of sales, with their earlier pages, and those of prepayments, voided
/// or not. Tracks come back in later years, so only documents of one period count.
class UsedNumbers {
public:
    UsedNumbers(Store &store, const InvoicePeriod &period) : m_store(store), m_period(period) {}

    /// The lowest and the highest used number in a range. Both are quick enough to be asked at every sale.
    std::optional<qint64> lowest(const NumberRange &range) const;
    std::optional<qint64> highest(const NumberRange &range) const;
    /// All used numbers of the period by their tracks, ascending and each once. Nothing when `going` stopped
    /// it.
    std::optional<std::map<QString, std::vector<qint64>>> all(const Going &going = {}) const;

private:
    std::vector<qint64> atEnd(const NumberRange &range, const char *order) const;

    Store &m_store;
    InvoicePeriod m_period;
};

/// Whether a sale's invoice number is from this book.
bool isFromBook(const Row &sale, const Row &book);
/// The shop's book that a sale's invoice number is from; an empty row when there is none.
Row bookOf(Store &store, const Row &sale);

/// The numbers of all pages of a sale's invoice, ascending. The last one is its recpno.
QStringList invoiceNumbersOf(const Row &sale);
/// The same as lists and messages show it: AB00000007, with a second page AB00000007~08.
QString invoiceText(const Row &sale);

enum class InvoiceState { Valid, Voided, Any };

/// The sales of these days that have an invoice, by date and as they were stored, with the fields that lists
/// of invoices need. An empty first day sets no bound; an empty last day admits nothing.
Rows salesWithInvoice(Store &store, QDate first, QDate last, InvoiceState state, const Going &going = {});
