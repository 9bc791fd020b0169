#pragma once
#include "base/going.h"
#include "store/rows.h"

class Store;

/// One field of the first record with these keys: getfldname(store, "goods", "goodname", {{"goodno", code}}).
/// Blank when there is none, which reads as "", 0 or no date. Names may come from a script: unknown ones
/// throw.
Value getfldname(Store &store, std::string_view table, std::string_view field,
                 std::initializer_list<std::pair<std::string_view, Value>> keys);

/// The record with this code, or a blank one of its table.
Row recordOrBlank(Store &store, std::string_view table, std::string_view key, const Value &code);

/// Gives each row these fields of the goods that its goodno names, with `prefix` before their names. They
/// stay blank where there are no such goods. `going` is called now and then, but doesn't stop it.
void addGoodsFields(Store &store, Rows &rows, const Names &fields, const std::string &prefix = {},
                    const Going &going = {});
