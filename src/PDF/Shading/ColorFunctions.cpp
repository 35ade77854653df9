#include "PDF/Shading/ColorFunctions.h"

#include <algorithm>
#include <string>

#include "Common/Exception.h"
#include "PDF/Utility/Entries.h"
#include "SDF/Obj.h"

namespace vnx::PDF::Shd {

ColorFunctions::ColorFunctions(SDF::Obj& entry, int input_count, int component_num, int shading_type)
    : m_component_num(component_num) {
    SDF::Obj* const value = &entry;
    const std::span<SDF::Obj* const> objects = OneOrMany(value);
    for (SDF::Obj* object : objects) {
        const Function& funct = m_functions.emplace_back(object);
        m_output_count += funct.GetOutputCardinality();
        VNX_CHECK(funct.GetInputCardinality() == input_count && m_output_count <= Function::e_max_cardinality &&
                      (objects.size() == 1 || funct.GetOutputCardinality() == 1),
                  "Bad Function entry in Type " + std::to_string(shading_type) + " shading");
    }
}

void ColorFunctions::Eval(const double* in, ColorPt& out_color) const {
    out_color.SetColorantNum(std::max(m_output_count, m_component_num));
    double* const components = out_color.Data();
    for (size_t i = 0; i < m_functions.size(); ++i)
        m_functions[i].Eval(in, components + i);
    std::fill(components + m_output_count, components + out_color.GetColorantNum(), 0.0);
}

}  // namespace vnx::PDF::Shd
