#pragma once
#include "core/server.h"
#include "exchange/layouts.h"
#include "exchange/transfer.h"
#include <optional>

/// The head office as one side of a transfer. It is signed on to when the first statement needs it.
class OfficeSide : public Source {
public:
    OfficeSide(const Devices &devices, ServerLogin login, int layout)
        : layout(layout)
        , m_open(devices.openServer)
        , m_login(std::move(login)) {}

    /// Throws DeviceError.
    Server &server();
    void read(const DataKind &kind, const Days &days, const Each &each) override;
    /// The document with this number; an empty header when there is none.
    Record find(const DataKind &kind, const Value &number);

    /// Ends a run whose question the head office doesn't answer; `word` tells which question it was.
    static RunEnded unreachable(const char *word, const DeviceError &error);

    const int layout; ///< of its tables, 0 or 1

private:
    Rows ask(const char *word, const QString &sql, const std::vector<Value> &values);
    Rows readHeads(const DataKind &kind, const Days &days);
    Rows readLines(const DataKind &kind, std::span<const Row> heads);

    std::function<std::unique_ptr<Server>(const ServerLogin &)> m_open;
    ServerLogin m_login;
    std::unique_ptr<Server> m_server;
};

/// The codes by which the head office knows this shop, as they are stored: with their blanks, or ten zeros.
struct ShopCodes {
    QString company, department;
};

/// Sends each record, or a whole table, in one transaction. What the head office holds already is left alone
/// or, with `replace`, replaced; for documents see Copies. A statement that fails ends the kind with a
/// Refusal. A record with a number that is too wide stays behind alone, and the Refusal comes after the last
/// one.
std::unique_ptr<Target> officeTarget(OfficeSide &office, const DataKind &kind, const ShopCodes &codes,
                                     bool replace);

/// The number in at most so many characters, with fewer decimals if need be; nothing when it can't fit.
std::optional<QString> numberInForm(Decimal number, const ValueForm &form);
