#pragma once

#include "PDF/ElementBuilder.h"
#include "PDF/ElementWriter.h"
#include "PDF/IPDFElementReader.h"
#include "PDF/Redact/Coverage.h"

namespace vnx::PDF::Redact {

/// Marks the places of redactions on a page.
class OverlayWriter {
public:
    /// Without a font, no texts are written.
    OverlayWriter(ElementWriter& writer, const Redactor::Appearance& appearance, const Font& font)
        : m_writer(writer), m_appearance(appearance), m_font(font) {}

    void Write(const CommonRect& page_box, const PageRedactions& redactions);
    /// Fills the box of a page that was blanked, and marks what the reader, which stands on its old content, tells of.
    void WriteBlankPage(const CommonRect& page_box, const std::vector<CommonRect>& regions);

private:
    struct Style {
        bool clips = false;
        const ColorPt* fill = nullptr;
        bool has_border = false;
    };

    void WritePath(const PathData& path, const Style& style);
    void WriteRect(const CommonRect& rect, const Style& style);
    void WriteText(const CommonRect& area, const UString& text, int vert_alignment, bool white_backing);
    void WriteKeptAreas(const CommonRect& page_box, const PageRedactions& redactions);
    void WriteBox(const CommonRect& box, const UString& text);

    ElementWriter& m_writer;
    const Redactor::Appearance& m_appearance;
    const Font& m_font;
    ElementBuilder m_builder;
};

/// Where a page shows text, images and shadings.
std::vector<CommonRect> ListContentRegions(const Page& page);

}  // namespace vnx::PDF::Redact
