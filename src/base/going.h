#pragma once
#include <functional>

/// Long work reports its progress to this function, from 0 to 1, and stops when it gives false.
using Going = std::function<bool(double)>;

/// For a step that is the stretch from `begin` to `end` of some longer work. `going` may be empty.
inline Going stretch(const Going &going, double begin, double end) {
    return [=](double part) { return !going || going(begin + part * (end - begin)); };
}
