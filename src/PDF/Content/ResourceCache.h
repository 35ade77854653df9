#pragma once

#include <unordered_map>

#include "PDF/Color/ColorSpace.h"
#include "PDF/Font/Font.h"

namespace vnx::PDF {

/// The fonts and colour spaces that one reading has met. Content selects the same few over and over, and asking the
/// document each time would make its readers wait for each other.
class ResourceCache {
public:
    void Clear();

    /// The document's default font stands in for a Type 1 or TrueType font that can't be built. For other kinds its
    /// letters would be wrong ones, so the handle is empty.
    const Font& GetFont(SDF::Obj* font_dict);
    /// The definition must outlive the reading.
    const ColorSpace& GetColorSpace(SDF::Obj* definition);

private:
    std::unordered_map<const SDF::Obj*, Font> m_fonts;
    std::unordered_map<const SDF::Obj*, ColorSpace> m_color_spaces;
};

}  // namespace vnx::PDF
