#pragma once

#include <array>

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF::Color {

/// The white of a CIE-based space, and the way from XYZ to RGB on which it becomes (1, 1, 1).
class WhitePoint {
public:
    using XYZ = std::array<double, 3>;

    /// Reads /WhitePoint. Daylight stands in for one that is missing or impossible.
    explicit WhitePoint(const SDF::Obj& dict);

    const XYZ& Get() const { return m_white; }
    /// The results lie in [0, 1].
    void ToRGB(const XYZ& color, double* rgb) const;

private:
    XYZ m_white;
    std::array<double, 3> m_linear_white;
};

}  // namespace vnx::PDF::Color
