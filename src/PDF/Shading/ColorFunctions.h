#pragma once

#include <vector>

#include "Common/ColorPt.h"
#include "PDF/Function/Function.h"

namespace vnx::PDF::Shd {

/// The /Function of a shading: one function for all components of a colour, or one for each.
class ColorFunctions {
public:
    /// Throws unless each takes `input_count` numbers. `shading_type` is the /ShadingType, for the message.
    ColorFunctions(SDF::Obj& entry, int input_count, int component_num, int shading_type);

    int GetOutputCount() const { return m_output_count; }

    /// The colour gets room for the components of its space; those beyond the outputs become 0.
    void Eval(const double* in, ColorPt& out_color) const;

private:
    std::vector<Function> m_functions;
    int m_component_num;
    int m_output_count = 0;
};

}  // namespace vnx::PDF::Shd
