#pragma once
#include "core/devices.h"
#include "store/row.h"

class Settings;

/// Where a SQL Server is, and who signs on.
struct ServerLogin {
    QString host, user, password, database;
    int seconds = 60; ///< the time limit of each statement; signing on has ten seconds at most
};

/// The two links to the head office, as the settings have them.
ServerLogin uploadLogin(const Settings &settings);
ServerLogin downloadLogin(const Settings &settings);
/// Whether documents of other shops come into this one, from the head office or by folder. With them come
/// those that were deleted here.
bool receivesDocuments(const Settings &settings);

/// An open connection to a SQL Server, from Devices::openServer. It is closed when it goes out of scope, and
/// what wasn't committed by then is undone. Every call blocks until the server answers or the time limit is
/// over, and throws DeviceError when it fails. One thread at a time may use it.
///
/// Statements are plain SQL with ? for every value. Values travel as serverText(). Answers come as the column
/// is typed: texts without trailing blanks, exact numbers, dates without their time, Value() for null.
class Server {
public:
    virtual ~Server() = default;

    virtual Rows read(const QString &sql, const std::vector<Value> &values = {}) = 0;
    /// Gives the number of changed rows. Outside a transaction the statement is committed at once.
    virtual int execute(const QString &sql, const std::vector<Value> &values = {}) = 0;

    /// One transaction, which is undone when `change` throws. Beginning and committing are each tried so
    /// many times.
    void write(const std::function<void()> &change, int attempts = 1);

    /// The steps of write(), for callers that retry them one by one.
    virtual void setManualTransactions(bool manual) = 0;
    virtual void commit() = 0;
    virtual void rollBack() = 0;
    /// Undoes the open transaction and goes back to automatic ones. A lost connection is no error here.
    void endTransactions() noexcept;
};

/// A value as it is sent. A date is yyyymmdd and the empty date eight blanks.
QString serverText(const Value &value);
/// The day in a column of dates or of yyyymmdd texts. A server makes 1900-01-01 of a blank: that is no date.
QDate serverDate(const Value &value);

/// The statement that inserts one row with these columns.
QString insertInto(const QString &table, const QStringList &columns);
