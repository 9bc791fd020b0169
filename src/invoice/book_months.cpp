/*
 * Supplies a book's month fields and proposes the second month: 10109 gives 10110.
 */
#include "invoice/book_months.h"

std::vector<FormField> monthFields() {
    return {field::text("始迄月份", "brecpmoth").width(6).span(4),
            field::text("~", "erecpmoth").width(6).span(8)};
}

void proposeLastMonth(Form &form) {
    const int first = form.value("brecpmoth").text().toInt();
    // Text that is no number reads as zero and proposes nothing.
    if (first > 0 && form.value("erecpmoth").isBlank())
        form.setValue("erecpmoth", QString::number(first + 1));
}
