#pragma once
#include <span>
#include <string_view>
#include <unordered_map>
#include <vector>

/// Every table, field, index and view of the shop's data, as data.
namespace schema {

enum class Type { Text, Number, Integer, Date, Memo };

struct Field {
    const char *name;
    Type type;
    int width = 0;    ///< Text: bytes in Big5. Number: characters with sign and point.
    int decimals = 0; ///< Number only.
};

constexpr Field C(const char *name, int width) { return {name, Type::Text, width}; }
constexpr Field N(const char *name, int width, int decimals) { return {name, Type::Number, width, decimals}; }
constexpr Field I(const char *name) { return {name, Type::Integer}; }
constexpr Field D(const char *name) { return {name, Type::Date}; }
constexpr Field M(const char *name) { return {name, Type::Memo}; }

struct Index {
    const char *name;
    const char *columns; ///< "tradeno, pkno"
    bool unique = false;
    const char *where = ""; ///< only the rows that meet this condition
};

struct NameHash {
    std::size_t operator()(std::string_view name) const;
};
struct SameName {
    bool operator()(std::string_view a, std::string_view b) const;
};
/// A map whose keys are names in any letter case.
template<class Thing>
using NameMap = std::unordered_map<std::string_view, Thing, NameHash, SameName>;

struct Table {
    const char *database; ///< "ST", "CR" or "GA": the group of tables, as maintenance and exchange name it
    const char *name;
    std::vector<Field> fields;
    std::vector<Index> indexes = {};
    NameMap<int> places = {}; ///< the index of each field in `fields`; schema.cpp fills it

    const Field *field(std::string_view name) const;
};

/// A named selection of one table. A view whose name ends in _v is edited: it holds the headers of documents,
/// or the lines of the document whose key is :key.
struct View {
    const char *name;
    const char *table;
    const char *where = ""; ///< may use :key, the value a picker starts from or the header's key
    const char *order = "";
    const char *columns = ""; ///< empty: all
    const char *keys = "";    ///< key fields of an edit view; empty: read only
};

std::span<const Table> tables();
std::span<const View> views();
const Table *table(std::string_view name);      ///< nullptr when there is none; case doesn't matter
const Table &tableNamed(std::string_view name); ///< throws std::invalid_argument when there is none
const View *view(std::string_view name);
}
