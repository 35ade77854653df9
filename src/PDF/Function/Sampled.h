#pragma once

#include <cstdint>

#include "PDF/Function/FunctionImpl.h"

namespace vnx::PDF::Funct {

/// Type 0: a table of samples, interpolated multilinearly whatever its /Order says.
class Sampled final : public FunctionImpl {
public:
    explicit Sampled(SDF::Obj* funct);

    Function::Type GetType() const override { return Function::e_sampled; }
    void Eval(const double* in, double* out) const override;

private:
    /// Each input doubles the samples that an evaluation visits.
    static constexpr int e_max_inputs = 16;

    struct Axis {
        double last;    ///< the highest index in the table
        double origin;  ///< the index for the start of the domain
        double scale;   ///< indices per unit of input
        size_t stride;  ///< samples from one index to the next
    };
    /// An input that falls between two samples.
    struct Step {
        size_t stride;
        double fraction;
    };

    /// Returns the number of samples in the table.
    uint64_t ReadAxes(const SDF::Obj& funct);
    double Interpolate(size_t sample, const Step* steps, int step_count) const;

    std::vector<Axis> m_axes;
    std::vector<double> m_decode;
    std::vector<uint8_t> m_samples;  // packed, as in the stream
    int m_bits_per_sample = 0;
    double m_max_sample = 0;
};

}  // namespace vnx::PDF::Funct
