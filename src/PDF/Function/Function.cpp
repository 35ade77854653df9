#include "PDF/Function/Function.h"

#include "Common/Exception.h"
#include "PDF/Function/FunctionImpl.h"

namespace vnx::PDF {

Function::Function(SDF::Obj* funct) {
    if (funct)
        m_handle = SDF::ResourceHandle::FindOrBuild<FunctionImpl>(*funct, [=] { return FunctionImpl::Create(funct); });
}

bool Function::IsNull() const { return !m_handle; }

SDF::Obj* Function::GetSDFObj() const { return m_handle ? Impl().GetSDFObj() : nullptr; }

Function::Type Function::GetType() const { return Impl().GetType(); }

int Function::GetInputCardinality() const { return Impl().GetInputCardinality(); }

int Function::GetOutputCardinality() const { return Impl().GetOutputCardinality(); }

void Function::Eval(const double* in, double* out) const { Impl().Eval(in, out); }

const FunctionImpl& Function::Impl() const {
    const auto* impl = m_handle.Get<FunctionImpl>();
    VNX_CHECK(impl, "Operation on invalid object");
    return *impl;
}

}  // namespace vnx::PDF
