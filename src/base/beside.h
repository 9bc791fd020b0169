#pragma once
#include <functional>

/// Runs work in a thread of its own, and calls `meanwhile` in this one many times a second until it has
/// ended. Throws what the work throws.
void beside(const std::function<void()> &work, const std::function<void()> &meanwhile);
