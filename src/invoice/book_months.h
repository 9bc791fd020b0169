#pragma once
#include "framework/forms/form.h"

/// The two months of a book, brecpmoth and erecpmoth, with the hint how to write them.
std::vector<FormField> monthFields();
/// After the first month was typed: an empty last one becomes the month behind it.
void proposeLastMonth(Form &form);
