#pragma once
#include "framework/widgets/desk.h"

/// A window that fills a master table from a file whose columns the user names, as data.
struct RecordImportSpec {
    QString name;
    QString title;
    std::string table, key;
    QString unknownField; ///< message for a name that the table doesn't have
    /// Called inside the transaction, after a record has taken these fields from the file.
    std::function<void(Shop &, const QString &key, const std::vector<std::string> &fields)> stored = {};
};

void addRecordImport(WindowTable &windows, const RecordImportSpec &spec);
