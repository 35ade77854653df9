#pragma once

#include <cstdint>
#include <vector>

#include "Common/ColorPt.h"
#include "PDF/GState.h"
#include "PDF/Shading/PatternColor.h"
#include "Platform/SystemFonts.h"

namespace vnx::PDF::EMF {

enum EMF_ObjectKind { e_solid_brush, e_null_brush, e_pattern_brush, e_font, e_pen, e_null_pen };

/// A pen, brush or font of a metafile.
struct EMF_GdiObject {
    EMF_ObjectKind m_kind;
    ColorPt m_color{};  ///< of a pen or brush; an uncoloured pattern is painted in it

    double m_width = 0;  ///< in logical units
    GState::LineCap m_line_cap = GState::e_round_cap;
    GState::LineJoin m_line_join = GState::e_round_join;
    std::vector<double> m_dash{};  ///< in points
    bool m_scales_dash = false;    ///< the dashes are in logical units, like the width

    PatternColor m_pattern{};
    bool m_has_text_color = false;  ///< it is painted in the colour that texts have by then
    double m_brush_alpha = 1;

    Platform::SystemFontRequest m_font{};
};

}  // namespace vnx::PDF::EMF
