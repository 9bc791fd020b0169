#pragma once
#include "schema/schema.h"

/// The tables by domain. A field that no window writes still travels: takeovers, exchange with the head
/// office and upgrades carry it from one table to the next by its name.
namespace schema {
std::vector<Table> salesTables();
std::vector<Table> goodsTables();
std::vector<Table> documentsTables();
std::vector<Table> peopleTables();
std::vector<Table> invoicesTables();
}
