#pragma once
#include "store/row.h"

class Store;

/// One field of the first record with these keys: getfldname(store, "goods", "goodname", {{"goodno", code}}).
/// Blank when there is none, which reads as "", 0 or no date. Names may come from a script: unknown ones
/// throw.
Value getfldname(Store &store, std::string_view table, std::string_view field,
                 std::initializer_list<std::pair<std::string_view, Value>> keys);
