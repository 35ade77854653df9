#pragma once

#include "PDF/Function/FunctionImpl.h"

namespace vnx::PDF::Funct {

/// Type 2: from C0 to C1 along a power of the input.
class Exponential final : public FunctionImpl {
public:
    explicit Exponential(SDF::Obj* funct);

    Function::Type GetType() const override { return Function::e_exponential; }
    void Eval(const double* in, double* out) const override;

private:
    /// Without a Range, the array decides the number of outputs.
    std::vector<double> ReadEnd(const SDF::Obj& funct, const char* key, const char* message);

    std::vector<double> m_c0, m_c1;
    double m_exponent = 1;
};

}  // namespace vnx::PDF::Funct
