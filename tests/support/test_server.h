#pragma once
#include "core/server.h"

struct sqlite3;

/// A head office in memory, which takes plain SQL. Every TestShop has one, `shop.devices.headOffice`:
///
///     headOffice.execute("CREATE TABLE st_goods (goodno text, listprice numeric)");
///     headOffice.refuses = "INSERT INTO st_goods";
///     headOffice.down = true;
///
/// What depends on a real driver or a real server is tested with PrivatePostgres.
class TestServer : public Server {
public:
    ~TestServer() override;

    bool down = false;  ///< nobody can sign on, and every call fails
    QString refuses;    ///< statements that contain this text fail; "BEGIN" and "COMMIT" are statements too
    ServerLogin login;  ///< of the last attempt to sign on
    int statements = 0; ///< tried so far

    /// What Devices::openServer gives.
    std::unique_ptr<Server> connect(const ServerLogin &login);

    Rows read(const QString &sql, const std::vector<Value> &values = {}) override;
    int execute(const QString &sql, const std::vector<Value> &values = {}) override;
    void setManualTransactions(bool manual) override;
    void commit() override;
    void rollBack() override;

private:
    void check(const QString &sql);
    Rows run(const QString &sql, const std::vector<Value> &values = {});

    sqlite3 *m_db = nullptr;
    bool m_manual = false;
};
