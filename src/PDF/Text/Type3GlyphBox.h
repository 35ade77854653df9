#pragma once

#include "PDF/Text/GlyphBoxCache.h"

namespace vnx::PDF {

/// The box in glyph space around what a glyph procedure paints. None when that is nothing, or the procedure is open.
std::optional<CommonRect> GetType3GlyphBox(GlyphBoxCache& cache, const SDF::Obj& font_dict, SDF::Obj& procedure,
                                           GlyphBoxCache::OpenGlyphs& open);

}  // namespace vnx::PDF
