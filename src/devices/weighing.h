#pragma once
#include "framework/widgets/desk.h"
#include "trade/goods/weight.h"

/// Reads the till's scale. When that takes a while, a small window says so: any key or touch ends the wait
/// for the goods to settle, Esc and 取消 give up. Throws DeviceError.
std::optional<Weight> weigh(const Desk &desk, Setting port = Setting::scale_port);
