#include "EMF2PDF/Text/EMF_Typesetter.h"

#include <algorithm>
#include <cmath>

#include "Common/Unicode.h"
#include "PDF/Font/Subst/AbsentFonts.h"
#include "SDF/Damage.h"

namespace vnx::PDF::EMF {
namespace {

using Glyph = EMF_TextLine::Glyph;

bool IsControl(char32_t character) { return character < 0x20 || (character >= 0x7F && character < 0xA0); }

/// Some programs draw "fi" as one sign, and say so only by giving all its room to the "f".
void ShareRoomOfLigatures(std::vector<Glyph>& glyphs, double em) {
    for (size_t first = 0, end = 1; first < glyphs.size(); first = end++) {
        double width = glyphs[first].width;
        for (; end < glyphs.size() && glyphs[end].advance == 0 && glyphs[end].width > 0; ++end)
            width += glyphs[end].width;
        const double room = glyphs[first].advance;
        if (end == first + 1 || room < (glyphs[first].width + width) / 2 * em)
            continue;
        for (size_t i = first; i < end; ++i)
            glyphs[i].advance = room * glyphs[i].width / width;
    }
}

/// How wide the letters are drawn, beside what their font has: a substitute takes the room that the missing one had.
double FitLetters(const std::vector<Glyph>& glyphs, double size, double asked_stretch, const EMF_FontMetrics& font) {
    constexpr double e_least_room = 0.5, e_most_room = 1.5;  // beyond these, texts are set so on purpose
    constexpr double e_unseen = 0.05;
    const uint32_t blank = font.entry->GetGlyphIndex(' ');
    double room = 0, width = 0;
    for (const Glyph& glyph : glyphs) {
        if (glyph.index != blank) {
            room += glyph.advance;
            width += glyph.width * size;
        }
    }
    if (room < e_least_room * width || room > e_most_room * width || width == 0)
        return asked_stretch;
    const double stretch = font.fits_the_room ? room / width : std::min(room / width, asked_stretch);
    return std::abs(stretch - 1) < e_unseen ? 1 : stretch;
}

}  // namespace

void EMF_Typesetter::UseFontWith(char32_t character, const Platform::SystemFontRequest& logfont, Glyph& glyph) {
    EMF_FontEntry* const font = m_fonts.FindCharacter(logfont, character);
    if (!font)
        return SDF::NoteDamage(m_doc, {.message = "Characters are missing that no installed font has"});
    glyph.font = font;
    glyph.index = font->GetGlyphIndex(character);
}

std::vector<Glyph> EMF_Typesetter::ConvertCharacters(const EMF_TextRequest& request,
                                                     const Platform::SystemFontRequest& logfont,
                                                     const EMF_FontMetrics& font) {
    std::vector<Glyph> glyphs;
    const std::u16string_view text = request.text;
    for (size_t i = 0; i < text.size(); ++i) {
        Glyph glyph{font.entry, 0, 0, 0};
        char32_t character = text[i];
        size_t units = 1;
        const bool is_index = request.options & EMF_TextRequest::e_glyph_indices;
        if (is_index && font.is_substitute) {
            character = Fnt::GuessCharacterOfGlyph(character);
        } else if (!is_index && i + 1 < text.size() && Uni::IsHighSurrogate(text[i]) &&
                   Uni::IsLowSurrogate(text[i + 1])) {
            character = Uni::CombineSurrogates(text[i], text[i + 1]);
            units = 2;
        } else if (!font.symbol_font.empty() && character > 0x20) {
            const bool is_known = font.symbol_font == "symbol" || font.symbol_font == "wingdings";
            const char32_t code = character <= 0xFF ? 0xF000 + character : character;
            const char32_t sign = is_known ? Fnt::TranslateSymbol(font.symbol_font, code) : 0;
            EMF_FontEntry* const other = !sign                             ? nullptr
                                         : font.entry->GetGlyphIndex(sign) ? font.entry
                                                                           : m_fonts.FindCharacter(logfont, sign);
            if (other) {
                glyph.font = other;
                character = sign;
            } else {
                SDF::NoteDamage(m_doc, {.message = "The font " + font.symbol_font +
                                                   " isn't installed: letters stand for its signs"});
            }
        }
        glyph.index = is_index && !font.is_substitute ? character : glyph.font->GetGlyphIndex(character);
        if (IsControl(character) && !is_index)
            glyph.index = 0;  // a font would show a box
        else if (glyph.index == 0 && !is_index)
            UseFontWith(character, logfont, glyph);
        glyph.width = glyph.font->GetAdvance(glyph.index);
        for (size_t unit = i; unit < i + units && !request.spacing.empty(); ++unit)
            glyph.advance += request.spacing[unit];
        glyphs.push_back(glyph);
        i += units - 1;
    }
    return glyphs;
}

EMF_TextLine EMF_Typesetter::SetLine(EMF_TextRequest request, const Platform::SystemFontRequest& logfont,
                                     double line_scale, double height_scale) {
    const EMF_FontMetrics& font = m_fonts.Load(logfont);
    const double em = font.GetEmHeight(logfont.height), size = em * height_scale;
    EMF_TextLine line{.font = font.entry, .size = size};
    if (!(line_scale > 0 && size > 0))
        return line;

    if (!(request.options & EMF_TextRequest::e_glyph_indices)) {
        if (!request.is_wide && font.symbol_font.empty() && logfont.char_set != Platform::SystemFontRequest::e_symbol)
            request.DecodeBytes(logfont.char_set);
        request.ArrangeFromLeftToRight();
    }
    line.glyphs = ConvertCharacters(request, logfont, font);
    ShareRoomOfLigatures(line.glyphs, em);

    const double wanted_stretch =
        logfont.width         ? std::abs(double(logfont.width)) * line_scale / (font.entry->GetAverageWidth() * size)
        : request.is_advanced ? line_scale * em / size
                              : 1;
    const double asked_stretch = std::clamp(wanted_stretch, 0.01, 100.0);  // nobody could read more
    for (Glyph& glyph : line.glyphs) {
        glyph.advance = request.spacing.empty() ? glyph.width * size * asked_stretch : glyph.advance * line_scale;
        line.width += glyph.advance;
    }
    const bool is_as_asked = request.spacing.empty() || (logfont.width == 0 && !font.fits_the_room);
    line.stretch = is_as_asked ? asked_stretch : FitLetters(line.glyphs, size, asked_stretch, font);
    for (Glyph& glyph : line.glyphs)
        glyph.advance /= line.stretch;
    return line;
}

}  // namespace vnx::PDF::EMF
