#pragma once

#include <memory>
#include <vector>

#include "PDF/Function/Function.h"
#include "SDF/SharedResource.h"

namespace vnx::PDF {

/// What all kinds of function have in common. Nothing changes after construction.
class FunctionImpl : public SDF::SharedResource {
public:
    static std::unique_ptr<FunctionImpl> Create(SDF::Obj* funct);

    SDF::Obj* GetSDFObj() const override { return mp_obj; }
    virtual Function::Type GetType() const = 0;
    int GetInputCardinality() const { return m_input_sz; }
    int GetOutputCardinality() const { return m_output_sz; }
    /// How many functions lie inside each other here.
    virtual int GetDepth() const { return 1; }

    /// `in` and `out` may be the same.
    virtual void Eval(const double* in, double* out) const = 0;

protected:
    /// Reads Domain and Range, unless the object is a name.
    explicit FunctionImpl(SDF::Obj* funct);

    /// Unlike std::clamp it allows `low` above `high`. NaN passes.
    static double Clip(double value, double low, double high) {
        return low > value ? low : value > high ? high : value;
    }
    double ClipToDomain(double value, int input) const {
        return Clip(value, m_domain[2 * input], m_domain[2 * input + 1]);
    }
    double ClipToRange(double value, int output) const {
        return m_clip_to_range ? Clip(value, m_range[2 * output], m_range[2 * output + 1]) : value;
    }

    int m_input_sz = 0;
    int m_output_sz = 0;
    std::vector<double> m_domain;
    std::vector<double> m_range;
    bool m_clip_to_range = false;

private:
    SDF::Obj* mp_obj;
};

}  // namespace vnx::PDF
