#pragma once

#include "Common/ColorPt.h"
#include "Common/Export.h"
#include "Common/UString.h"
#include "PDF/Rect.h"

namespace vnx::PDF {

class ElementWriter;
class Font;

/// The part of a redaction's appearance that concerns the text over it.
struct OverlayTextAppearance {
    double MinFontSize = 2;
    double MaxFontSize = 24;
    ColorPt TextColor;            ///< RGB
    int HorizTextAlignment = -1;  ///< negative: left, 0: centred, positive: right
};

/// Writes one line of text into `area`, as large as fits, and returns its box. Text that doesn't fit even at the least
/// size overflows. `vert_alignment` is negative for the bottom, 0 for the middle, positive for the top.
VNX_API Rect WriteRedactionOverlayText(const Rect& area, ElementWriter& writer, const UString& text, const Font& font,
                                       const OverlayTextAppearance& appearance, int vert_alignment, bool white_backing);

}  // namespace vnx::PDF
