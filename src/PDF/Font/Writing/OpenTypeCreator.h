#pragma once

#include <map>
#include <memory>

#include "PDF/Font/Font.h"
#include "PDF/Font/Writing/CFFWriter.h"
#include "PDF/Font/Writing/XPSFont.h"

namespace vnx::CFF {

/// Writes the glyphs that a converter used of a PDF font as an OpenType font file. All is made anew from outlines and
/// widths; nothing of an embedded program is copied. One creator serves any number of fonts, one after the other.
class OpenTypeCreator {
public:
    OpenTypeCreator() = default;

    /// The file, named "Generic" and the font's number: glyph 0 is empty, the others follow in the order of first use.
    /// It has no bytes when no glyph has a cmap code.
    std::unique_ptr<Filters::Filter> CreateFont(const PDF::Font& font, const pdf2xps::XPSFont& used);

    /// In the font's units. U+FFFD, and a character that has a glyph already, get no entry in the cmap.
    void AddGlyph(char16_t unicode, double advance, const PDF::PathData& outline);
    /// The file of the glyphs added, which are then forgotten. Empty when there is nothing for the cmap.
    std::vector<uint8_t> BuildFont(const std::string& full_name, const std::string& family_name, uint16_t units_per_em);

protected:
    explicit OpenTypeCreator(bool fills_em) : m_fills_em(fills_em) {}

private:
    void Clear();

    bool m_fills_em = false;
    CFFWriter m_writer;
    std::map<char16_t, uint16_t> m_glyphs;
    std::vector<uint16_t> m_advances;
};

}  // namespace vnx::CFF
