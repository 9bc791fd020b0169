#pragma once

/// Thrown out of a transaction to undo it when its user has stopped the work. Whoever began the work catches
/// it.
struct Stopped {};
