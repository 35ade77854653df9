#pragma once

#include <vector>

#include "EMF2PDF/Text/EMF_FontManager.h"
#include "EMF2PDF/Text/EMF_TextRequest.h"

namespace vnx::PDF::EMF {

/// A text as glyphs side by side, from the origin to the right, in points.
struct EMF_TextLine {
    struct Glyph {
        EMF_FontEntry* font;
        uint32_t index;  ///< 0: nothing to show
        double width;    ///< in ems
        double advance;  ///< to the next one, before the line is stretched
    };

    double InPoints(int Platform::SystemFontMetrics::*metric) const { return font->InEms(metric) * size; }

    const EMF_FontEntry* font = nullptr;  ///< the one that was asked for, or stands for it
    double size = 0;                      ///< of the font
    double width = 0;                     ///< of the whole, as it is shown
    double stretch = 1;                   ///< how much wider the letters are shown than the font has them
    std::vector<Glyph> glyphs;
};

/// Sets the texts of a metafile in fonts that this machine has.
class EMF_Typesetter {
public:
    /// The document is told which characters are missing.
    explicit EMF_Typesetter(const SDF::SDFDoc& doc) : m_doc(doc) {}

    /// The scales lead from logical units to points: along the line, and across it. Without glyphs, nothing would show.
    EMF_TextLine SetLine(EMF_TextRequest request, const Platform::SystemFontRequest& logfont, double line_scale,
                         double height_scale);

private:
    using Glyph = EMF_TextLine::Glyph;

    std::vector<Glyph> ConvertCharacters(const EMF_TextRequest& request, const Platform::SystemFontRequest& logfont,
                                         const EMF_FontMetrics& font);
    /// Another font than the one asked for, which lacks the character.
    void UseFontWith(char32_t character, const Platform::SystemFontRequest& logfont, Glyph& glyph);

    const SDF::SDFDoc& m_doc;
    EMF_FontManager m_fonts;
};

}  // namespace vnx::PDF::EMF
