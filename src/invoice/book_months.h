#pragma once
#include "framework/forms/form.h"

/// The two months of a book, brecpmoth and erecpmoth.
std::vector<FormField> monthFields();
constexpr const char *monthHint = "(例如：101年10月，請輸入 10110)";
/// After the first month was typed: an empty last one becomes the month behind it.
void proposeLastMonth(Form &form);
