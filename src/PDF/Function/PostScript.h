#pragma once

#include "PDF/Function/FunctionImpl.h"
#include "PDF/Function/PostScriptProgram.h"

namespace vnx::PDF::Funct {

/// Type 4: a program in the calculator language, compiled once.
/// An operation without a result, such as a division by zero, leaves its first operand as it is.
class PostScript final : public FunctionImpl {
public:
    explicit PostScript(SDF::Obj* funct);

    Function::Type GetType() const override { return Function::e_postscript; }
    /// Throws if the operand stack runs empty or over.
    void Eval(const double* in, double* out) const override;

private:
    PostScriptProgram m_funct;
};

}  // namespace vnx::PDF::Funct
