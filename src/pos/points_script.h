#pragma once
#include "trade/customers/points.h"

/// The installation's script prg/set_point.js, as the save of a sale runs it.
PointsScript pointsScript(Shop &shop);
