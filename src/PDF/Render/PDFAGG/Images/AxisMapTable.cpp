/*
 * Works out in advance which image pixels make up each device pixel along one axis. Each device
 * centre is led back into the image, and a kernel chosen from the step weighs the pixels around
 * it. Every position gets one index and the same number of weights, so the getters find them by
 * multiplication.
 */
#include "PDF/Render/PDFAGG/Images/AxisMapTable.h"

#include <algorithm>
#include <cmath>

namespace vnx::PDF {

AxisMapTable::AxisMapTable(double scale, double offset, int image_size, int first, int end, const SamplingRules& rules)
    : m_first(first) {
    const double step = 1 / scale;
    // Pixel for pixel, but for rounding: there is nothing to interpolate.
    const auto center_of = [&](int at) { return (at + 0.5 - offset) * step; };
    const auto is_centered = [&](int at) {
        return std::abs(center_of(at) - std::floor(center_of(at)) - 0.5) < 1.0 / 256;
    };
    // Testing both ends is not enough: a step of 1.01 over 101 pixels drifts by a whole pixel and
    // is centred at both, but not between. The first condition rules that out.
    const bool is_copy =
        std::abs(std::abs(step) - 1) * (end - first) < 0.5 && is_centered(first) && is_centered(end - 1);
    const Kernel kernel = is_copy ? Kernel{} : ChooseKernel(std::abs(step), rules);

    m_tap_count = std::clamp(static_cast<int>(std::ceil(2 * kernel.radius)), 1, image_size);
    m_indices.reserve(end - first);
    m_weights.reserve(static_cast<size_t>(end - first) * m_tap_count);
    for (int at = first; at < end; ++at)
        Append(std::clamp(center_of(at), 0.5, image_size - 0.5), kernel, image_size);
}

AxisMapTable::Kernel AxisMapTable::ChooseKernel(double step, const SamplingRules& rules) {
    if (rules.TakesNearest(step))
        return {};
    // At a step of 3, resampling gives a tent of radius 3; the other kernel has a radius of 2 and
    // gives full weight up to a distance of 1.
    step = std::clamp(step, 1.0, SamplingRules::e_max_radius);
    // The second weighs each pixel by how much of it the device pixel covers; at a step of 1 both are bilinear.
    return rules.resamples ? Kernel{step, step} : Kernel{(step + 1) / 2, 1};
}

void AxisMapTable::Append(double center, const Kernel& kernel, int image_size) {
    constexpr int e_one = 1 << e_weight_bits;
    if (m_tap_count == 1) {
        m_indices.push_back(static_cast<int>(center));
        m_weights.push_back(e_one);
        return;
    }
    // At the edges the window is moved inward, so that all taps stay in the image.
    const int index = std::clamp(static_cast<int>(center + 0.5 - kernel.radius), 0, image_size - m_tap_count);
    const auto nearness = [&](int tap) {
        return std::clamp(kernel.radius - std::abs(index + tap + 0.5 - center), 0.0, kernel.peak);
    };
    double total = 0;
    for (int tap = 0; tap < m_tap_count; ++tap)
        total += nearness(tap);

    m_indices.push_back(index);
    double sum = 0;
    // For a centre of 5.2 and a radius of 1, pixels 4 and 5 have 0.3 and 0.7, which become 9830
    // and 22938, together 32768.
    for (int tap = 0, given = 0; tap < m_tap_count; ++tap) {  // rounding the running sum leaves nothing over
        sum += nearness(tap);
        const int due = static_cast<int>(sum / total * e_one + 0.5);
        m_weights.push_back(static_cast<uint16_t>(due - given));
        given = due;
    }
}

bool AxisMapTable::RepeatsPrevious(int at) const {
    return at > m_first && *GetIndices(at) == *GetIndices(at - 1) &&
           std::equal(GetWeights(at - 1), GetWeights(at), GetWeights(at));
}

}  // namespace vnx::PDF
