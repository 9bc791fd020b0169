#pragma once
#include <functional>

/// Hears the part of some long work that is done, 0 to 1; false stops the work.
using Going = std::function<bool(double)>;
