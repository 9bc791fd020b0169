#pragma once
#include "framework/forms/form.h"
#include "framework/kinds/picker.h"

/// Asks for what is known of a record and answers its key, as data. See src/inventory/warehouse.cpp.
struct QuerySpec {
    enum Test { Equals, Begins, Contains };

    QString name;
    QString title;
    std::string table, key;
    /// Named after the columns they look in. The two ends of a range look in the column that they name, see
    /// field::fromDate().
    std::vector<FormField> fields;
    /// Finds the records in place of the usual search, where one table isn't enough.
    std::function<Rows(const Desk &, const Row &criteria)> rows = {};
    /// How each column is compared; Contains unless it is named here. A typed key that has no test here is
    /// answered without a search.
    std::map<std::string, Test> tests = {};
    PickerSpec hits = {};      ///< lists the records when several match
    bool blankFindsAll = true; ///< else a dialog that is left blank answers nothing
    bool alwaysLists = false;  ///< also lists a single match, or none
    bool wildcards = true;     ///< in Contains, "%" and "_" stand for any characters
    std::function<void(Form &, const Desk &)> opened = {}; ///< start values of the fields
    QString nothing = {};       ///< said when nothing matches; the dialog then stays open
    QString script = {};        ///< a script shared with other windows; empty: its own
    bool takesProposal = false; ///< the key starts with the value that the dialog is opened with
};

/// The records that match what stands in these fields, in the order of their keys. `criteria` has a value for
/// each field.
Rows findMatches(Store &store, const QuerySpec &spec, const Row &criteria, int atMost = -1);
/// For the form of a query for documents. A number that is typed into `key` is the whole answer: the `party`
/// and the period then only show whose document it is, and its `date`. `find` may give an empty row.
void followNumber(Form &form, const char *key, const char *party, const char *date,
                  std::function<Row(const Value &number)> find);

void addQueryDialog(WindowTable &windows, const QuerySpec &spec);
