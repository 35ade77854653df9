#include "PDF/Function/Exponential.h"

#include <cmath>

#include "Common/Exception.h"
#include "PDF/Utility/ObjReading.h"

namespace vnx::PDF::Funct {

Exponential::Exponential(SDF::Obj* funct) : FunctionImpl(funct) {
    VNX_CHECK(m_input_sz == 1, "Exponential function expects a single input.");
    if (!m_clip_to_range)
        m_output_sz = 1;
    m_c0 = ReadEnd(*funct, "C0", "Invalid size of function's C0 array.");
    m_c1 = ReadEnd(*funct, "C1", "Invalid size of function's C1 array.");
    m_c0.resize(m_output_sz, 0.0);
    m_c1.resize(m_output_sz, 1.0);
    m_exponent = funct->GetValue("N")->GetNumber();
}

std::vector<double> Exponential::ReadEnd(const SDF::Obj& funct, const char* key, const char* message) {
    const SDF::Obj* array = funct.FindObj(key);
    if (!array)
        return {};
    const size_t size = array->Size();
    VNX_CHECK(m_clip_to_range ? size == size_t(m_output_sz) : size <= Function::e_max_cardinality, message);
    m_output_sz = static_cast<int>(size);
    return ReadNumbers(*array);
}

void Exponential::Eval(const double* in, double* out) const {
    const double x = ClipToDomain(in[0], 0);
    const double weight = m_exponent == 1 ? x : std::pow(x, m_exponent);
    for (int j = 0; j < m_output_sz; ++j)
        out[j] = ClipToRange(m_c0[j] + weight * (m_c1[j] - m_c0[j]), j);
}

}  // namespace vnx::PDF::Funct
