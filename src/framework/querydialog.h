#pragma once
#include "framework/form.h"
#include "framework/picker.h"

/// Asks for what is known of a record and answers its key, as data. See src/inventory/stock.cpp.
struct QuerySpec {
    enum Test { Equals, Begins, Contains }; ///< typed "%" and "_" stand for any characters

    QString name;
    QString title;
    std::string table, key;
    std::vector<FormField> fields; ///< named after the columns they look in; a typed key ends the search
    std::map<std::string, Test> tests = {}; ///< of the other fields; without one: Contains
    PickerSpec hits = {};                   ///< lists the records when several match
};

/// The records that match what stands in these fields.
Rows findMatches(Store &store, const QuerySpec &spec, const Row &criteria);
void addQueryDialog(WindowTable &windows, const QuerySpec &spec);
