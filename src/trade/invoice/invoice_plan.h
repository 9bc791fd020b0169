#pragma once
#include "trade/invoice/invoice_book.h"
#include "trade/sale/sale.h"

/// How the invoice of a sale is printed.
enum class InvoiceOutput {
    None,     ///< the sale gets no invoice
    Proof,    ///< e-invoice with its QR codes
    Form,     ///< preprinted forms
    Roll,     ///< printer for two-part invoices
    NotSetUp, ///< an invoice is wanted, but nothing can issue it
};
/// `wanted`: the cashier's choice between 要印 and 不印.
InvoiceOutput invoiceOutput(const Settings &settings, bool wanted);
/// Whether a sale can have an invoice. None bears a sum of 0 or less, as after an exchange.
inline bool isInvoiced(const Row &sale) { return sale["tamount"].number() > 0; }
/// Whether the shop's invoices come out as the proofs of e-invoices.
bool printsProofs(const Settings &settings);

/// The seller's AES key, 16 bytes, under which e-invoices are printed. Empty when it isn't set, or not whole.
QByteArray proofKey(const Settings &settings);

/// The file of an e-invoice has room for so many lines.
constexpr int mostInvoiceLines = 999;

/// Whether a code has the form of the barcode on a buyer's phone, to which an e-invoice can go: /ABC+123.
bool isCarrier(const QString &code);

/// The pages of an invoice. Each takes a number of its own, so the checkout and the printers work from the
/// same plan.
struct InvoicePlan {
    InvoiceOutput output = InvoiceOutput::None;
    InvoiceKind kind = InvoiceKind::Roll; ///< which numbers of the book it takes
    bool summary = false;                 ///< one line stands for the whole sale
    int lines = 0;                        ///< printed lines
    int linesPerPage = 0;

    InvoicePlan() = default;
    /// `lines` counts the lines with a quantity.
    InvoicePlan(const Settings &settings, InvoiceOutput output, TaxKind tax, int lines);

    int pages() const { return linesPerPage ? qMax(1, (lines + linesPerPage - 1) / linesPerPage) : 0; }
    /// Pages count from 0.
    int firstLine(int page) const { return page * linesPerPage; }
    int endLine(int page) const { return qMin(lines, firstLine(page + 1)); }

    /// The invoice numbers of the pages as the sale's field `rem` lists them.
    QString list(const QStringList &numbers) const;
};
