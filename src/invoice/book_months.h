#pragma once
#include "framework/forms/form.h"

/// The two months of a book, brecpmoth and erecpmoth.
std::vector<FormField> monthFields();
constexpr const char *monthHint = "(例如：101年10月，請輸入 10110)";
/// Once the first month is typed, an empty last month becomes the one after it.
void proposeLastMonth(Form &form);
