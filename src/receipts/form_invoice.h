#pragma once
#include "receipts/papers.h"

/// What the layout rprecps, or the script udf_recppr3, prints on preprinted invoice forms.
struct FormInvoice {
    /// Filled up to whole pages; each knows its page `npage` and that page's number `cpagerecpno`.
    Rows lines;
    Row values;

    FormInvoice(Shop &shop, const SalePaper &paper);
};

/// Prints on the printer for forms, or with the script at its serial port. Throws what goes wrong.
void printOnForms(Shop &shop, const FormInvoice &invoice);
