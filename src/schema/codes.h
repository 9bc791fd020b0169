#pragma once
#include <algorithm>
#include <array>
#include <string_view>

namespace schema {
/// Whether a field other than a key holds a code by which the till finds its record: a barcode, a member
/// card, a telephone or a serial number. None begins with a blank, and a scan replaces it whole.
inline bool isScanned(std::string_view field) {
    constexpr std::array<std::string_view, 4> fields{"gbarcode", "membno", "tel1", "sno"};
    return std::ranges::find(fields, field) != fields.end();
}
}
