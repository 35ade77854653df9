#include "PDF/Function/FunctionImpl.h"

#include <algorithm>

#include "Common/Ascii.h"
#include "Common/NestingGuard.h"
#include "PDF/Function/Exponential.h"
#include "PDF/Function/PostScript.h"
#include "PDF/Function/Sampled.h"
#include "PDF/Function/Stitching.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF {

namespace {

class Identity final : public FunctionImpl {
public:
    explicit Identity(SDF::Obj* name) : FunctionImpl(name) { m_input_sz = m_output_sz = 1; }

    Function::Type GetType() const override { return Function::e_identity; }
    void Eval(const double* in, double* out) const override { *out = *in; }
};

}  // namespace

std::unique_ptr<FunctionImpl> FunctionImpl::Create(SDF::Obj* funct) {
    const Common::NestingGuard guard(ResourceDepth(), Common::Limits::e_max_resource_nesting);
    if (funct->IsName()) {
        VNX_CHECK(Ascii::EqualsIgnoringCase(funct->GetNameView(), "identity"), "Unknown function type.");
        return std::make_unique<Identity>(funct);
    }
    switch (funct->GetValue("FunctionType")->GetInt()) {
        case Function::e_sampled:
            return std::make_unique<Funct::Sampled>(funct);
        case Function::e_exponential:
            return std::make_unique<Funct::Exponential>(funct);
        case Function::e_stitching:
            return std::make_unique<Funct::Stitching>(funct);
        case Function::e_postscript:
            return std::make_unique<Funct::PostScript>(funct);
        default:
            VNX_THROW("Unknown function type.");
    }
}

FunctionImpl::FunctionImpl(SDF::Obj* funct) : mp_obj(funct) {
    if (funct->IsName())
        return;

    m_domain = ReadNumbers(*funct->GetValue("Domain"));
    VNX_CHECK(m_domain.size() / 2 <= Function::e_max_cardinality, "Function has invalid number of inputs.");
    m_input_sz = static_cast<int>(m_domain.size() / 2);

    if (const SDF::Obj* range = funct->FindObj("Range")) {
        m_range = ReadNumbers(*range);
        VNX_CHECK(m_range.size() / 2 <= Function::e_max_cardinality, "Function has invalid number of outputs.");
        m_output_sz = static_cast<int>(m_range.size() / 2);
        m_clip_to_range = true;
    }
}

}  // namespace vnx::PDF
