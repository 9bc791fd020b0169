#pragma once
#include "core/shop.h"
#include <optional>

/// The tax authority allots invoice numbers for two months at a time: a track of two letters and a range of
/// eight-digit numbers. Each range bought is a book, a row of recpseq. One book is in use.

/// Two months of one year, the first of them odd.
struct InvoicePeriod {
    QDate first, last; ///< first and last day

    static InvoicePeriod of(QDate day);
    /// The period from one month to another, given as the books write them. A text that is no month gives an
    /// invalid day.
    static InvoicePeriod of(const QString &firstMonth, const QString &lastMonth);
    /// The period that a book names; invalid days when it names none.
    static InvoicePeriod ofBook(const Row &book);
    /// The month as the books write it: 11301 is January 2024.
    static QString month(QDate day);
};

/// What an invoice number is for. A book has two ranges of numbers, one for three-part (三聯) and one for
/// two-part (二聯) invoices. The kind and the settings decide which range is used.
enum class InvoiceKind {
    ThreePartForm, ///< preprinted forms, and the receipts of prepayments
    TwoPartForm,
    Roll ///< the two-part printer, and every e-invoice
};

struct InvoiceNumbers {
    QString track, first, last;
};

class InvoiceBooks {
public:
    explicit InvoiceBooks(Shop &shop) : m_shop(shop) {}

    /// The book in use, or an empty row.
    Row current() const;
    /// The number that would come next, as windows show it: 已用完 at the end of the book, empty without one.
    QString next(InvoiceKind kind) const;
    /// How many numbers the book in use can still issue.
    qint64 left(InvoiceKind kind) const;
    /// Why so many numbers can't be issued on that day, in words for the user.
    std::optional<QString> refusal(InvoiceKind kind, QDate day, int count) const;
    /// The next numbers of the book in use: all of them, or none and a Refusal.
    QStringList take(InvoiceKind kind, QDate day, int count);

    /// What somebody typed as the two ends of a range: a digit left out of one of them would make a book of
    /// millions of numbers.
    static void checkTypedEnds(const QString &first, const QString &last);
    /// Checks a new book, of which the months and the three-part range are given, fills in the rest except
    /// its key, and records its period. Every book passes here before it is stored. Only inside write().
    void admit(Row &book);
    /// Stores a new book under the next key.
    Row add(const InvoicePeriod &period, const InvoiceNumbers &numbers);
    /// Checks a book whose three-part range was edited. A two-part range that was the same follows it. Only
    /// inside write().
    void correct(const Row &before, Row &after);
    /// The period of the present business day, for which a till buys its books.
    InvoicePeriod now() const;
    /// What to ask before a book is bought in the last ten days of a period: it may be the next one's, and
    /// its numbers would be issued at once. Nothing when the book in use has too few for the next invoice,
    /// which takes one for each page.
    std::optional<QString> earlyQuestion(int pages) const;
    /// Records a book for the period of now() and puts it to use. Gives its key.
    QString buy(const InvoiceNumbers &numbers);
    /// Puts this book to use, also for later starts of the program.
    void use(const QString &key);
    /// Makes the two-part range of the book in use go on after this number of eight digits.
    void adjust(const QString &lastIssued);
    /// Invoices go on after the highest number that was typed, so one wrong digit costs the rest of a book.
    /// What to ask before a book gets another last number, or a sale other numbers: nothing when that skips
    /// ten unissued ones at most.
    std::optional<QString> skipQuestion(const Row &book, const QString &lastIssued) const;
    std::optional<QString> skipQuestion(const Row &sale) const;
    /// Makes sure that the filing period of the book and its track are recorded.
    static void recordPeriod(Store &store, const Row &book);

    /// The address at which an online service tells the numbers that are allotted for a period.
    static QString serviceAddress(const QString &base, const InvoicePeriod &period);
    static std::optional<InvoiceNumbers> serviceAnswer(const QString &text);

private:
    struct Range;
    struct Source;
    Range rangeOf(const Row &book, InvoiceKind kind) const;
    Source prepare(InvoiceKind kind, QDate day, int count) const;

    Shop &m_shop;
};
