#include "PDF/Font/FontDescriptor.h"

#include <freetype/freetype.h>
#include <freetype/t1tables.h>
#include <freetype/tttables.h>

#include "Common/Numeric.h"
#include "PDF/Font/FontImpl.h"

namespace vnx::PDF::Fnt {
namespace {

/// The PostScript name, else the family without its blanks.
std::string ReadFontName(FT_Face face) {
    if (const char* name = FT_Get_Postscript_Name(face))
        return name;
    std::string name = face->family_name ? face->family_name : "TimesNewRoman";
    std::erase(name, ' ');
    return name;
}

double ReadItalicAngle(FT_Face face) {
    if (const auto* post = static_cast<const TT_Postscript*>(FT_Get_Sfnt_Table(face, FT_SFNT_POST)))
        return post->italicAngle / 65536.0;
    PS_FontInfoRec info;
    return FT_Get_PS_Font_Info(face, &info) ? 0 : static_cast<double>(info.italic_angle);
}

/// Good until another glyph is loaded; null when the font lacks the character.
const FT_Glyph_Metrics* Measure(FT_Face face, char character) {
    const FT_UInt glyph = FT_Get_Char_Index(face, character);
    return glyph && !FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) ? &face->glyph->metrics : nullptr;
}

}  // namespace

FontDescriptor::FontDescriptor(const FontProgram& program) {
    const FT_Face face = program.GetFace();
    const auto scale = [&](FT_Pos units) { return Common::SaturateCast<int>(program.ToThousandths(units)); };
    const auto measure = [&](char character, FT_Pos FT_Glyph_Metrics::*metric, int fallback) {
        const FT_Glyph_Metrics* metrics = Measure(face, character);
        return metrics ? scale(metrics->*metric) : fallback;
    };

    font_name = ReadFontName(face);
    flags = FontImpl::e_symbolic | (FT_IS_FIXED_WIDTH(face) ? FontImpl::e_fixed_width : 0) |
            (face->style_flags & FT_STYLE_FLAG_ITALIC ? FontImpl::e_italic : 0);
    bbox = {scale(face->bbox.xMin), scale(face->bbox.yMin), scale(face->bbox.xMax), scale(face->bbox.yMax)};
    italic_angle = ReadItalicAngle(face);
    ascent = scale(face->ascender);
    descent = scale(face->descender);
    cap_height = measure('X', &FT_Glyph_Metrics::height, ascent);
    stem_v = measure('l', &FT_Glyph_Metrics::width, 0);
    max_width = scale(face->max_advance_width);
    avg_width = measure('x', &FT_Glyph_Metrics::horiAdvance, scale(face->max_advance_width));
}

void FontDescriptor::Write(SDF::Obj& descriptor) const {
    descriptor.PutName("Type", "FontDescriptor");
    if (!font_name.empty())
        descriptor.PutName("FontName", font_name);
    descriptor.PutNumber("Flags", flags);
    descriptor.PutRect("FontBBox", bbox[0], bbox[1], bbox[2], bbox[3]);
    descriptor.PutNumber("ItalicAngle", italic_angle);
    descriptor.PutNumber("Ascent", ascent);
    descriptor.PutNumber("Descent", descent);
    descriptor.PutNumber("CapHeight", cap_height);
    descriptor.PutNumber("StemV", stem_v);
    descriptor.PutNumber("AvgWidth", avg_width);
    descriptor.PutNumber("MaxWidth", max_width);
}

}  // namespace vnx::PDF::Fnt
