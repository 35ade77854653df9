#pragma once

#include <functional>
#include <string>

#include "PDF/Font/Writing/XPSFont.h"

namespace vnx::pdf2svg {

/// The used characters of a font as a `font` element. `draw_glyph` writes what a procedure of a Type 3 font shows.
std::string MakeSvgFont(const pdf2xps::XPSFont& font, const std::string& family,
                        const std::function<std::string(SDF::Obj* procedure)>& draw_glyph);

}  // namespace vnx::pdf2svg
