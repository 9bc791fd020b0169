#pragma once
#include "core/shop.h"

/// One of our tables that a window reads and writes on the SQL Server instead. The table there is called its
/// twin.
struct ServerTable {
    std::string table;             ///< ours, which gives the fields their types
    std::vector<std::string> keys; ///< the fields that tell its rows apart
    QString twin = {};             ///< its name on the server; empty: our name with "st_" in front
    QString only = {};             ///< condition in the server's SQL; the window doesn't know the other rows
    /// On a document's header: while `sql_soft_delete` is on, deleting sets `delmark` and `deldate` and
    /// leaves the lines where they are.
    bool marksDeleted = false;
};

/// The same shop with a store in which these tables are their twins on the SQL Server. Whoever is
/// handed it reads and writes them with the usual calls and the usual SQL; the other tables stay the shop's.
///
/// Every read asks the server. The changes of one write() are sent when it commits, in one transaction there;
/// when the server refuses them, nothing is stored on either side. A failure is a StoreError. The shop's
/// file stays free meanwhile, unless that write() also uses one of its own tables.
class ShopOnServer {
public:
    /// Throws a Refusal when the server doesn't answer for one of the tables.
    ShopOnServer(Shop &local, const std::vector<ServerTable> &tables);
    ~ShopOnServer();

    struct Twins;

private:
    std::unique_ptr<Twins> m_twins; ///< outlives the store that works with them
    Store m_store;

public:
    Shop shop;
};

/// Whether it was the server that failed, not the shop's own file.
bool serverFailed(const StoreError &error);
