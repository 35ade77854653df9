#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <vector>

#include "Common/ColorPt.h"
#include "Common/CommonRect.h"
#include "Common/UString.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/Page.h"

namespace vnx::PDF::Replace {

/// Of a document that may be gone.
using DocIdentifier = std::array<uint8_t, 16>;

/// Of text that a region held. Handles on fonts and colour spaces turn empty when the document is saved, so the font
/// is kept as its dictionary and the colour in two forms.
struct CapturedStyle {
    SDF::Obj* font = nullptr;  ///< made for the new text
    double font_size = 0;
    Page::Rotate orientation = Page::e_0;  ///< of a page on which it reads upright
    ColorSpace color_space;
    ColorPt color, rgb;
    bool is_of_removed_text = false;  ///< and not just of a neighbour that touches the region
};

struct TextRect {
    CommonRect rect;  ///< normalised
    UString text;
    CapturedStyle style;
    bool was_processed = false;  ///< What is added for the same region from now on is for another letter.
};

struct ImageRect {
    CommonRect rect;  ///< normalised
    SDF::Obj* image;
    DocIdentifier doc;  ///< of the image, which goes with it
};

struct Replacements {
    std::vector<TextRect> texts;
    std::vector<ImageRect> images;
    std::map<UString, UString> strings;
    UString start = u"[", end = u"]";
    DocIdentifier doc{};  ///< whose styles were captured

    /// A text with its placeholders filled in.
    UString FillIn(std::u16string_view text) const;
};

}  // namespace vnx::PDF::Replace
