#pragma once

#include <functional>
#include <map>
#include <set>

#include "PDF/ElementReader.h"
#include "PDF/ElementWriter.h"
#include "PDF/Font/Writing/GlyphFontEmbedder.h"

namespace vnx::PDF::Redact {

/// Gives the characters of some fonts other codes in all content that shows them. The fonts must follow.
class TextRecoder {
public:
    using NewCodes = GlyphFontEmbedder::NewCodes;

    void AddFont(uint32_t number, NewCodes codes) { m_fonts[number] = std::move(codes); }
    bool HasFonts() const { return !m_fonts.empty(); }
    /// Null for a font that keeps its codes.
    const NewCodes* FindNewCodes(uint32_t number) const;

    /// Its content, and the appearances of its annotations.
    void RewritePage(const Page& page);

private:
    void Rewrite(ElementWriter& writer);
    void RewriteStream(SDF::Obj& stream, const std::function<void()>& enter);
    void WriteElement(Element& element, ElementWriter& writer);
    void WriteText(Element& text, ElementWriter& writer) const;

    std::map<uint32_t, NewCodes> m_fonts;
    ElementReader m_reader;
    std::set<const SDF::Obj*> m_done;
};

}  // namespace vnx::PDF::Redact
