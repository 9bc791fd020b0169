#pragma once
#include <functional>

/// Long work reports its progress to this function, from 0 to 1, and stops when it gives false.
using Going = std::function<bool(double)>;
