#pragma once

#include "PDF/Element.h"

namespace vnx::PDF {

/// Presents glyph outlines as a path element, so that whatever paints paths paints text too.
/// Its clip, stroke and fill flags are its own; it always uses the winding rule.
class GlyphPathElement final : public Element {
public:
    GlyphPathElement() {
        m_type = e_path;
        m_is_winding_fill = m_is_winding_clip = true;
    }

    /// Borrows the state of a text element.
    void SetSource(Element& text) {
        mp_state = text.GetGState();
        m_text_matrix = text.GetTextMatrix();
    }

    /// In user space. Fill it in place, or swap another path in.
    PathData& GetOutline() { return m_path; }
};

}  // namespace vnx::PDF
