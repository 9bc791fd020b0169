#include "schema/tables.h"
#include <algorithm>
#include <cctype>
#include <iterator>
#include <stdexcept>
#include <string>

namespace schema {
namespace {
std::vector<Table> gather() {
    std::vector<Table> all;
    for (auto part : {salesTables(), goodsTables(), documentsTables(), peopleTables(), invoicesTables()})
        std::move(part.begin(), part.end(), std::back_inserter(all));
    for (Table &table : all)
        for (int at = 0; at < int(table.fields.size()); ++at) table.places.emplace(table.fields[at].name, at);
    return all;
}

const std::vector<Table> &all() {
    static const std::vector<Table> tables = gather();
    return tables;
}

template<class Thing>
NameMap<const Thing *> byName(std::span<const Thing> things) {
    NameMap<const Thing *> map;
    for (const Thing &thing : things) map.emplace(thing.name, &thing);
    return map;
}

template<class Thing>
const Thing *found(const NameMap<const Thing *> &map, std::string_view name) {
    const auto at = map.find(name);
    return at == map.end() ? nullptr : at->second;
}

char lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 32) : c; }
}

std::size_t NameHash::operator()(std::string_view name) const {
    std::size_t hash = 14695981039346656037u;
    for (char c : name) hash = (hash ^ static_cast<unsigned char>(lower(c))) * 1099511628211u;
    return hash;
}

bool SameName::operator()(std::string_view a, std::string_view b) const {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return lower(x) == lower(y); });
}

const Field *Table::field(std::string_view name) const {
    const auto at = places.find(name);
    return at == places.end() ? nullptr : &fields[at->second];
}

std::span<const Table> tables() { return all(); }

const Table *table(std::string_view name) {
    static const auto map = byName(tables());
    return found(map, name);
}

const Table &tableNamed(std::string_view name) {
    if (const Table *found = table(name)) return *found;
    throw std::invalid_argument("no table " + std::string(name));
}

const View *view(std::string_view name) {
    static const auto map = byName(views());
    return found(map, name);
}
}
