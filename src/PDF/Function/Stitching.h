#pragma once

#include "PDF/Function/FunctionImpl.h"

namespace vnx::PDF::Funct {

/// Type 3: functions of one input, laid end to end. Each clips to its own range; that of the whole is not applied.
class Stitching final : public FunctionImpl {
public:
    explicit Stitching(SDF::Obj* funct);

    Function::Type GetType() const override { return Function::e_stitching; }
    int GetDepth() const override { return m_depth; }
    void Eval(const double* in, double* out) const override;

private:
    void AddFunction(Function function);

    std::vector<Function> m_functions;
    std::vector<double> m_bounds;  // with the ends of the domain
    std::vector<double> m_encode;
    int m_depth = 1;
};

}  // namespace vnx::PDF::Funct
