#pragma once

#include <array>
#include <span>
#include <vector>

#include "Common/Export.h"

namespace vnx::PDF {

/// The components of a colour in any colour space. Up to four need no allocation.
class VNX_API ColorPt {
public:
    ColorPt(double x = 0, double y = 0, double z = 0, double w = 0) : m_inline{x, y, z, w} {}

    void Set(double x, double y, double z, double w = 0) {
        double* values = Data();
        values[0] = x;
        values[1] = y;
        values[2] = z;
        values[3] = w;
    }
    /// The index is not checked: keep it below GetColorantNum().
    void Set(int index, double value) { Data()[index] = value; }
    double Get(int index) const { return Data()[index]; }

    /// Makes room for `count` components. Set all of them afterwards: old values may be gone.
    void SetColorantNum(int count) {
        if (count > e_inline_count || !m_many.empty())
            Resize(count);
    }
    /// 4 until more were asked for.
    int GetColorantNum() const { return m_many.empty() ? e_inline_count : m_many_count; }

    double* Data() { return m_many.empty() ? m_inline.data() : m_many.data(); }
    const double* Data() const { return m_many.empty() ? m_inline.data() : m_many.data(); }
    std::span<const double> Values() const { return {Data(), static_cast<size_t>(GetColorantNum())}; }

    /// Exact. Of a small colour all four components count, also those that its colour space doesn't use.
    bool operator==(const ColorPt& other) const;

private:
    static constexpr int e_inline_count = 4;

    void Resize(int count);

    std::array<double, e_inline_count> m_inline;
    std::vector<double> m_many;  // empty, or longer than m_inline and used in its place
    int m_many_count = 0;
};

}  // namespace vnx::PDF
