#pragma once

namespace vnx {

struct Point {
    double x = 0;
    double y = 0;

    friend constexpr bool operator==(const Point&, const Point&) = default;
};

}  // namespace vnx
