#pragma once
#include "core/devices.h"

struct Shop;

/// The box on the shop's telephone lines that tells who is calling. It is driven through its maker's library.
namespace caller_box {
constexpr int mostLines = 4;

/// nullptr where the shop has no box, or its library is missing, which is told once.
std::unique_ptr<MakerLibrary> library(const Shop &shop);

/// The box works as long as this lives. Tells the user when it isn't ready.
class Connection {
public:
    Connection(const Shop &shop, const std::function<int()> &windowHandle);
    ~Connection();

private:
    std::unique_ptr<MakerLibrary> m_library;
};

/// The number of a new call on this line, counted from 0; empty when the caller withholds it. The box then
/// forgets the call. Throws DeviceError.
std::optional<QString> takeCall(MakerLibrary &library, int line);
}
