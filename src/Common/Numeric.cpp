#include "Common/Numeric.h"

#include <algorithm>
#include <cmath>

namespace vnx::Common {
namespace {

double GetPrecision(double a, double b) {
    int exponent = 0;
    std::frexp(std::max(std::abs(a), std::abs(b)), &exponent);
    return std::ldexp(std::numeric_limits<double>::epsilon(), exponent);
}

}  // namespace

bool AlmostEqual(double a, double b) { return std::abs(b - a) < GetPrecision(a, b); }

bool DefinitelyLess(double a, double b) { return b - a > GetPrecision(a, b); }

}  // namespace vnx::Common
