#pragma once
#include "core/shop.h"
#include "trade/goods/weight.h"

/// What the cashier wants while the scale is being read.
enum class Patience { Waits, ReadNow, GivesUp };

/// One stable weight from the scale on that port, in the shop's unit. The goods get `scale_wait_seconds` to
/// settle, the scale a few seconds more to answer. `look` is asked several times a second meanwhile;
/// nothing when it gives up. Port 0 reads no weight. Throws DeviceError when the port can't be opened.
std::optional<Weight> readweight(const Shop &shop, int port, const std::function<Patience()> &look = {});
