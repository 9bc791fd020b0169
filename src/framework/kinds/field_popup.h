#pragma once
#include "framework/forms/form.h"

/// A small window with some fields of a record that another window keeps, as data. See
/// src/merchandise/goods.cpp.
struct FieldPopupSpec {
    QString name;
    QString title;
    std::string table;
    std::vector<FormField> fields;
    const char *leave = "確定"; ///< caption of its button
    QString script = {};        ///< a script shared with other windows; empty: its own
};

/// Takes input only while that window adds or changes its record. Gives the record with what was typed.
Row showFields(const Desk &desk, const FieldPopupSpec &spec, Row record, Editing state);
