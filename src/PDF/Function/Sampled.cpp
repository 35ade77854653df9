#include "PDF/Function/Sampled.h"

#include <algorithm>
#include <cmath>

#include "Common/ExtractBits.h"
#include "Common/Numeric.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Funct {

Sampled::Sampled(SDF::Obj* funct) : FunctionImpl(funct) {
    VNX_CHECK(m_clip_to_range, "Sampled function is missing the range");
    VNX_CHECK(m_input_sz <= e_max_inputs, "Function has invalid number of inputs.");
    const uint64_t sample_count = ReadAxes(*funct);

    const SDF::Obj* decode = funct->FindObj("Decode");
    for (size_t i = 0; i < m_range.size(); ++i)
        m_decode.push_back(NumberAt(decode, i, m_range[i]));

    m_bits_per_sample = funct->GetValue("BitsPerSample")->GetInt();
    // Callers rely on this text: never mend it.
    VNX_CHECK(m_bits_per_sample >= 1 && m_bits_per_sample <= 32, "BitsPerSample per sample is not valid.");
    m_max_sample = std::ldexp(1.0, m_bits_per_sample) - 1;

    const uint64_t byte_count = (Common::CheckedProduct(sample_count, m_bits_per_sample) + 7) / 8;
    m_samples = ReadBytes(*funct, byte_count);
    VNX_CHECK(m_samples.size() == byte_count, "BitsPerSample per sample is not valid.");
}

uint64_t Sampled::ReadAxes(const SDF::Obj& funct) {
    const SDF::Obj* sizes = funct.GetValue("Size");
    VNX_CHECK(sizes->Size() == size_t(m_input_sz), "The function has invalid sample size.");
    const SDF::Obj* encode = funct.FindObj("Encode");
    VNX_CHECK(!encode || encode->Size() >= 2 * size_t(m_input_sz), "The function has invalid Encode array.");

    uint64_t stride = m_output_sz;
    for (int i = 0; i < m_input_sz; ++i) {
        const int size = sizes->GetAt(i)->GetInt();
        VNX_CHECK(size >= 1, "The function has invalid sample size.");
        const double last = size - 1;
        const double from = encode ? encode->GetAt(2 * i)->GetNumber() : 0;
        const double to = encode ? encode->GetAt(2 * i + 1)->GetNumber() : last;
        const double width = m_domain[2 * i + 1] - m_domain[2 * i];
        m_axes.push_back({last, from, width != 0 ? (to - from) / width : 0, stride});
        stride = Common::CheckedProduct(stride, size);
    }
    return stride;
}

void Sampled::Eval(const double* in, double* out) const {
    Step steps[e_max_inputs];
    int step_count = 0;
    size_t first_sample = 0;
    for (int i = 0; i < m_input_sz; ++i) {
        const Axis& axis = m_axes[i];
        const double unclamped = (in[i] - m_domain[2 * i]) * axis.scale + axis.origin;
        const double position = unclamped > 0 ? std::min(unclamped, axis.last) : 0;
        const int index = static_cast<int>(position);
        first_sample += index * axis.stride;
        if (position > index)
            steps[step_count++] = {axis.stride, position - index};
    }
    for (int j = 0; j < m_output_sz; ++j) {
        const double sample = Interpolate(first_sample + j, steps, step_count) / m_max_sample;
        out[j] = ClipToRange(m_decode[2 * j] + sample * (m_decode[2 * j + 1] - m_decode[2 * j]), j);
    }
}

double Sampled::Interpolate(size_t sample, const Step* steps, int step_count) const {
    if (step_count == 0) {
        return m_bits_per_sample == 8
                   ? m_samples[sample]
                   : Common::ExtractBits(m_samples.data(), sample * m_bits_per_sample, m_bits_per_sample);
    }
    const double low = Interpolate(sample, steps + 1, step_count - 1);
    const double high = Interpolate(sample + steps->stride, steps + 1, step_count - 1);
    return low + steps->fraction * (high - low);
}

}  // namespace vnx::PDF::Funct
