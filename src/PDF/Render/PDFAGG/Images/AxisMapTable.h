#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "PDF/Render/PDFAGG/Images/SliceSampler.h"

namespace vnx::PDF {

/// For each device column, or each row, which of an image's it is made of and with what weights.
class AxisMapTable {
public:
    static constexpr int e_weight_bits = 15;

    /// Image pixel i begins at the device coordinate `offset + i * scale`. The table covers `first` up to `end`.
    AxisMapTable(double scale, double offset, int image_size, int first, int end, const SamplingRules& rules);

    /// The same for every device pixel: 1 for nearest, 2 for bilinear.
    int GetTapCount() const { return m_tap_count; }
    /// The first image pixel of each device pixel from `at` on; the others follow it.
    const int32_t* GetIndices(int at) const { return &m_indices[at - m_first]; }
    /// Their weights, which add up to `1 << e_weight_bits` for each.
    const uint16_t* GetWeights(int at) const { return &m_weights[static_cast<size_t>(at - m_first) * m_tap_count]; }
    bool RepeatsPrevious(int at) const;

private:
    /// A pixel's weight grows from 0 at `radius` from the centre until it reaches `peak`.
    struct Kernel {
        double radius, peak;
    };

    static Kernel ChooseKernel(double step, const SamplingRules& rules);
    void Append(double center, const Kernel& kernel, int image_size);

    int m_first, m_tap_count;
    std::vector<int32_t> m_indices;
    std::vector<uint16_t> m_weights;
};

}  // namespace vnx::PDF
