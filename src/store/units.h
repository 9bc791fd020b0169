#pragma once
#include "schema/schema.h"
#include <QString>
#include <map>

/// Number fields are stored in hundred-thousandths, Integer fields as they are. This finds the parameters of
/// a statement that are compared with such a field, added to it or stored in it, so that they can be bound in
/// the field's units. The parameters are counted from 1.
/// Throws std::logic_error where a number other than 0 is written into the statement against a Number field,
/// and where two Number fields are multiplied.
std::map<int, schema::Type> numericParameters(const QString &sql, std::span<const schema::Table> tables);
