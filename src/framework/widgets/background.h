#pragma once
#include <functional>

/// Runs work that blocks, such as a call to a server, in a thread of its own and waits for it. The windows
/// stay painted but take no input; `meanwhile` is called many times a second. Throws what the work throws.
/// The work must leave the windows, the messages and the shop's Store alone.
void inBackground(const std::function<void()> &work, const std::function<void()> &meanwhile = {});
