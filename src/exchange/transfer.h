#pragma once
#include "base/text_error.h"
#include "exchange/data_kinds.h"
#include "store/row.h"
#include <QStringList>
#include <functional>
#include <optional>

/// A document with its lines, or a customer, a shift ... Its rows have fields of our own tables, in the form
/// in which they are stored, but only those that came.
struct Record {
    Row head;
    Rows lines = {};
};

/// A period that includes both days. An empty date leaves that end open.
struct Days {
    QDate first, last;
};

/// Puts a question to the user, whose text is as msgbox takes it; true for yes. Not inside a transaction.
using Ask = std::function<bool(const QString &question)>;

/// Where records come from: a shop's database file or the head office.
class Source {
public:
    /// Hears each record, and which part of them has come, 0 to 1.
    using Each = std::function<void(Record record, double part)>;

    virtual ~Source() = default;
    /// Hands over the records in the order of their keys, and a whole table in the order in which it is
    /// stored.
    virtual void read(const DataKind &kind, const Days &days, const Each &each) = 0;
    /// The last day that was carried forward there, if any.
    virtual QDate carriedUntil() { return {}; }
};

/// Where the records of one kind go. What it hasn't committed when it is destroyed is undone.
class Target {
public:
    virtual ~Target() = default;
    virtual void take(Record record) = 0;
    /// Called after the last record. What needs the user's word has waited until now; without `ask` it stays
    /// as it is. Gives remarks for the user, one a line.
    virtual QStringList finish(const Ask &ask) = 0;
    virtual QDate carriedUntil() { return {}; }
};

/// Ends a whole run; a Refusal ends only its kind. The text is for the user, as msgbox takes it.
class RunEnded : public TextError {
public:
    explicit RunEnded(const QString &text, QString reason = {})
        : TextError(text)
        , reason(std::move(reason)) {}
    QString reason; ///< in the driver's words, for the change log
};

/// One run between two sides, with the settings of the moment at which it was made. Apart from its making it
/// may work in a thread of its own: it has its own connections.
class Transfer {
public:
    /// Hears the key of each record and the part that is done; false stops the run.
    using Progress = std::function<bool(const QString &key, double part)>;

    virtual ~Transfer() = default;
    /// Moves one kind of data, and gives what the user is to be told about it, if anything, without a kind
    /// letter.
    QString move(const DataKind &kind, const Days &days, const Progress &progress = {}, const Ask &ask = {});

protected:
    virtual Source &source() = 0;
    virtual std::unique_ptr<Target> target(const DataKind &kind) = 0;
    /// Changes a record on its way; false leaves it behind.
    virtual bool pass(const DataKind &, Record &) { return true; }
    virtual QString outcome(const DataKind &, int /*passed*/, int /*leftBehind*/) const { return {}; }
};

struct Shop;
std::unique_ptr<Transfer> uploadToOffice(const Shop &shop);
std::unique_ptr<Transfer> downloadFromOffice(const Shop &shop);
/// The transfers with another installation. When the folder in the settings is none, they throw RunEnded at
/// the first kind of data.
std::unique_ptr<Transfer> sendToFolder(const Shop &shop);
std::unique_ptr<Transfer> fetchFromFolder(const Shop &shop);
