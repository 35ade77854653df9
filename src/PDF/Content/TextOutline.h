#pragma once

#include "Common/CommonRect.h"

namespace vnx::PDF {

class Element;
class GlyphOutlineCache;

/// The box around the ink of a text element, in the space that its CTM maps into. False when it has none.
/// Type 3 glyphs have no outlines: for them it is the box that their font declares.
bool GetTextElementOutline(GlyphOutlineCache& glyphs, const Element& text, CommonRect& box);

}  // namespace vnx::PDF
