#pragma once

#include <string>

#include "PDF/Content/ElementBuilderImpl.h"

namespace vnx::PDF {

/// Reads the default appearance (/DA) of a field or annotation: content that only sets the graphics state.
class VNX_API DAParser {
public:
    /// Resets the element and applies the string to its state. The second resource dictionary wins over the first; both
    /// may be null. An operator that fails, or has not exactly its operands, is skipped. Bad syntax throws.
    void Parse(ElementBuilderImpl& element, const SDF::Obj& default_appearance, SDF::Obj* resources1 = nullptr,
               SDF::Obj* resources2 = nullptr);

    /// What the last "Tf" asked for, whether the resources have that font or not.
    std::string m_font_name;
    double m_font_size = 0;
};

}  // namespace vnx::PDF
