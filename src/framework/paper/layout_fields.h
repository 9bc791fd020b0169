#pragma once
#include "framework/paper/report_layout.h"
#include <map>

/// How a layout uses a field or a named value. Each use includes those before it.
enum class FieldUse { Grouping, Text, Number };

/// Every field and named value that the layout names.
std::map<std::string, FieldUse> fieldsOf(const ReportLayout &layout);

/// Where rows have a goodno, a layout reaches the whole record of those goods: {goods.listprice}.
inline const std::string linkedGoods = "goods.";
