#pragma once
#include "core/shop.h"
#include <optional>

/// The tax authority allots invoice numbers for two months at a time: a track of two letters and a range of
/// eight-digit numbers. Each range bought is a book, a row of recpseq. One book is in use.

/// Two months of one year, the first of them odd.
struct InvoicePeriod {
    QDate first, last; ///< first and last day

    static InvoicePeriod of(QDate day);
    /// The period that a book names; invalid days when it names none.
    static InvoicePeriod ofBook(const Row &book);
    /// The month as the books write it: 11301 is January 2024.
    static QString month(QDate day);
};

/// What a number is for. A book keeps two ranges; this decides, with the settings, which one gives it.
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
    /// The number that would come next; empty without a book.
    QString next(InvoiceKind kind) const;
    /// Why so many numbers can't be issued on that day, in words for the user.
    std::optional<QString> refusal(InvoiceKind kind, QDate day, int count) const;
    /// The next numbers of the book in use: all of them, or none and a Refusal.
    QStringList take(InvoiceKind kind, QDate day, int count);

    /// Records a book for the period of today and puts it to use. Gives its key.
    QString buy(InvoiceNumbers numbers);
    /// This book is in use from now on, also after the next start.
    void use(const QString &key);
    /// The two-part range of the book in use goes on behind this number of eight digits.
    void adjust(const QString &lastIssued);
    /// Makes sure that the filing period of the book and its track are recorded.
    static void recordPeriod(Store &store, const Row &book);

    /// The online service that tells which numbers are allotted for a period.
    static QString serviceAddress(const QString &base, const InvoicePeriod &period);
    static std::optional<InvoiceNumbers> serviceAnswer(const QString &text);

private:
    struct Range;
    struct Source;
    /// The lowest ("min") or highest ("max") invoice number in this range that a sale or a prepayment bears.
    QString used(const char *extreme, const QString &from, const QString &to) const;
    Range rangeOf(const Row &book, InvoiceKind kind) const;
    Source prepare(InvoiceKind kind, QDate day, int count) const;

    Shop &m_shop;
};
