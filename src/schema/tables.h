#pragma once
#include "schema/schema.h"

/// The tables by domain. A field that no window writes is still kept: imports, upgrades and the exchange with
/// the head office copy it by its name.
namespace schema {
std::vector<Table> salesTables();
std::vector<Table> goodsTables();
std::vector<Table> documentsTables();
std::vector<Table> peopleTables();
std::vector<Table> invoicesTables();
}
