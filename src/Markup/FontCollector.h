#pragma once

#include <unordered_map>

#include "Markup/ResourceTracker.h"
#include "PDF/Element.h"

namespace vnx::pdf2html {

/// How far the glyphs of each web font reach, on which browsers base the height of a line. All text of a document must
/// have been measured before the first page is written.
class FontCollector {
public:
    /// In the font's units; the descent is not positive.
    struct Extent {
        double ascent = 0, descent = 0;
    };

    explicit FontCollector(ResourceTracker& resources) : m_resources(resources) {}

    /// Registers the characters of a text element. Those of Type 3 fonts don't count.
    void MeasureText(const PDF::Element& text);

    /// As ResourceTracker::AddGlyph, for a character of the same font.
    pdf2xps::PDF2XPSFontMap::UsedChar AddGlyph(const PDF::Font& font, const PDF::CharData& character);
    /// Whether the glyph has an outline.
    bool IsVisible(const pdf2xps::XPSFont::CharRecord& record) const { return m_glyphs.at(&record); }
    Extent GetAscentDescent(const pdf2xps::XPSFont& font) const { return m_extents.at(font.index); }

private:
    bool Measure(const PDF::Font& font, uint32_t char_code, Extent& extent);

    ResourceTracker& m_resources;
    std::unordered_map<const pdf2xps::XPSFont::CharRecord*, bool> m_glyphs;
    std::unordered_map<uint32_t, Extent> m_extents;  ///< by the font's number
    PDF::PathData m_outline;
};

}  // namespace vnx::pdf2html
