#pragma once

#include <type_traits>

namespace vnx::Common {

/// Calls `work(value)`; if the value is one of `usual`, as a compile-time constant, so that loops over it unroll.
template <int... usual, class Work>
void WithConstant(int value, Work&& work) {
    if (!((value == usual && (work(std::integral_constant<int, usual>()), true)) || ...))
        work(value);
}

}  // namespace vnx::Common
