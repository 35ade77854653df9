#include "PDF/Function/Stitching.h"

#include <algorithm>

#include "Common/Limits.h"
#include "Common/Numeric.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Funct {

Stitching::Stitching(SDF::Obj* funct) : FunctionImpl(funct) {
    VNX_CHECK(m_input_sz == 1, "Stitching function expects a single input value");
    for (SDF::Obj* element : funct->GetValue("Functions")->Elements())
        AddFunction(Function(element));

    const SDF::Obj* bounds = funct->GetValue("Bounds");
    VNX_CHECK(bounds->IsArray() && bounds->Size() + 1 == m_functions.size(), "Invalid size of Stitching Bounds array");
    m_bounds = ReadNumbers(*bounds);
    m_bounds.insert(m_bounds.begin(), m_domain[0]);
    m_bounds.push_back(m_domain[1]);

    const SDF::Obj* encode = funct->GetValue("Encode");
    VNX_CHECK(encode->IsArray() && encode->Size() == 2 * m_functions.size(), "Invalid size of Stitching Encode array");
    m_encode = ReadNumbers(*encode);
}

void Stitching::AddFunction(Function function) {
    if (m_functions.empty())
        m_output_sz = function.GetOutputCardinality();
    VNX_CHECK(function.GetInputCardinality() == 1 && function.GetOutputCardinality() == m_output_sz,
              "Stitching functions must have the same cardinality");

    // A function that the document has cached is not built again, so the guard of the factory doesn't see its depth.
    m_depth = std::max(m_depth, function.Impl().GetDepth() + 1);
    VNX_CHECK(m_depth <= Common::Limits::e_max_resource_nesting, "Exceeds maximum nesting level");
    m_functions.push_back(std::move(function));
}

void Stitching::Eval(const double* in, double* out) const {
    const double x = ClipToDomain(in[0], 0);
    size_t i = 0;
    while (i + 1 < m_functions.size() && !(m_bounds[i + 1] > x))
        ++i;

    const double low = m_bounds[i], high = m_bounds[i + 1];
    const double fraction = Common::AlmostEqual(low, high) ? 0 : (x - low) / (high - low);
    const double encoded = m_encode[2 * i] + fraction * (m_encode[2 * i + 1] - m_encode[2 * i]);
    m_functions[i].Eval(&encoded, out);
}

}  // namespace vnx::PDF::Funct
