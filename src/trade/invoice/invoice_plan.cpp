#include "trade/invoice/invoice_plan.h"

bool printsProofs(const Settings &settings) {
    return settings.on(Setting::einv_enabled) && settings.on(Setting::einv_print_format);
}

InvoiceOutput invoiceOutput(const Settings &settings, bool wanted) {
    const bool eInvoice = settings.on(Setting::einv_enabled),
               form = settings.on(Setting::inv_printer_three_part),
               roll = settings.on(Setting::inv_printer_two_part);
    if (!wanted || !(eInvoice || form || roll)) return InvoiceOutput::None;
    if (printsProofs(settings)) return InvoiceOutput::Proof;
    return form ? InvoiceOutput::Form : roll ? InvoiceOutput::Roll : InvoiceOutput::NotSetUp;
}

QByteArray proofKey(const Settings &settings) {
    // fromHex() passes over other characters and pads an odd number of digits: a mistyped key would look
    // whole.
    const QByteArray typed = settings.named("cpyaeskey").toLatin1().toLower().replace(' ', "");
    const QByteArray key = QByteArray::fromHex(typed);
    return key.size() == 16 && key.toHex() == typed ? key : QByteArray();
}

bool isCarrier(const QString &code) { return code.size() == 8 && code.startsWith(u'/'); }

InvoicePlan::InvoicePlan(const Settings &settings, InvoiceOutput output, TaxKind tax, int lines)
    : output(output)
    , summary(!settings.text(Setting::inv_total_goods).isEmpty())
    , lines(summary ? 1 : lines) {
    switch (output) {
    case InvoiceOutput::Proof: linesPerPage = qMax(1, this->lines); break;
    case InvoiceOutput::Roll: linesPerPage = 7; break;
    case InvoiceOutput::Form:
        // There are no forms for zero-rated sales.
        if (tax == TaxKind::Zero) break;
        kind = tax == TaxKind::Added ? InvoiceKind::ThreePartForm : InvoiceKind::TwoPartForm;
        linesPerPage = settings.number(Setting::inv_lines_per_page);
        if (linesPerPage <= 0) linesPerPage = 8;
        break;
    default: break;
    }
}

QString InvoicePlan::list(const QStringList &numbers) const {
    const QString joined = numbers.join(u'/');
    return output == InvoiceOutput::Form ? joined + '/' : '/' + joined;
}
