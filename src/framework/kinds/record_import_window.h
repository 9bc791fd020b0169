#pragma once
#include "base/going.h"
#include "framework/widgets/desk.h"
#include <map>

/// A window that fills a master table from a file whose columns the user names, as data.
struct RecordImportSpec {
    QString name;
    QString title;
    std::string table, key;
    QString unknownField; ///< message for a name that the table doesn't have
    /// When the file replaces some of these fields, `question` gets their values by key and gives what is to
    /// be asked before anything is stored; empty: nothing.
    std::vector<std::string> questioned = {};
    std::function<QString(Shop &, const std::map<QString, Row> &imported, const Going &)> question = {};
    /// Called inside the transaction, after a record has taken these fields from the file.
    std::function<void(Shop &, const QString &key, const std::vector<std::string> &fields)> stored = {};
    /// Gives what is told after these records have taken the fields; empty: nothing.
    std::function<QString(Shop &, const QStringList &keys, const std::vector<std::string> &fields)> note = {};
};

void addRecordImport(WindowTable &windows, const RecordImportSpec &spec);
