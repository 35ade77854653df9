#pragma once

#include <map>
#include <memory>
#include <tuple>

#include "FontSupport/FreeTypeFace.h"
#include "PDF/Font/Font.h"
#include "PDF/Font/FontProgram.h"
#include "Platform/SystemFonts.h"

namespace vnx::PDF::EMF {

/// A face of this machine that texts are written with.
class EMF_FontEntry {
public:
    explicit EMF_FontEntry(const Platform::SystemFont& face);

    const Platform::SystemFont& GetSystemFont() const { return m_system_font; }
    /// In ems, but for `em_square` and the angle.
    double InEms(int Platform::SystemFontMetrics::*metric) const { return m_metrics.*metric / double{e_metrics_em}; }
    uint32_t GetGlyphIndex(char32_t character) const { return m_face.GetGlyphIndex(character); }
    double GetAdvance(uint32_t glyph) const { return m_face.GetGlyphWidth(glyph) / 1000; }
    /// What fonts call their average width, in ems: of letters as often as they are in English.
    double GetAverageWidth() const;

    /// The document's font, whose codes are glyph indices. It is made at the first call.
    const Font& GetFont(SDF::SDFDoc& doc);
    /// What a viewer takes for the glyph's width, in ems.
    double GetWrittenWidth(uint32_t glyph);
    /// For an em of 1, with the y axis pointing down.
    PathData GetOutline(uint32_t glyph);

private:
    static constexpr int e_metrics_em = 100'000;

    const Platform::SystemFont& m_system_font;
    FT::FreeTypeFace m_face;
    Platform::SystemFontMetrics m_metrics;
    Font m_font;
    std::vector<float> m_widths;
    std::unique_ptr<Fnt::FontProgram> mp_program;
};

/// What a metafile's font became.
struct EMF_FontMetrics {
    EMF_FontEntry* entry = nullptr;
    std::string symbol_font;  ///< its name, in lower case, where it has signs for letters but isn't installed
    bool is_substitute = false;
    bool fits_the_room = false;  ///< its letters are to be as wide as those of the missing font

    /// Of a font as high as was asked: with its accents, or below 0 without.
    double GetEmHeight(int32_t height) const;
};

/// Finds faces for the fonts of one metafile, and makes fonts of the document of those that are used.
class EMF_FontManager {
public:
    /// Throws when the machine has no font at all.
    const EMF_FontMetrics& Load(const Platform::SystemFontRequest& request);
    /// A font that has the character, or null.
    EMF_FontEntry* FindCharacter(const Platform::SystemFontRequest& request, char32_t character);

private:
    using Key = std::tuple<UString, int32_t, bool, uint8_t, uint8_t>;

    EMF_FontEntry* GetEntry(const Platform::SystemFont* face);

    std::map<Key, EMF_FontMetrics> m_requests;
    std::map<std::pair<Key, char32_t>, EMF_FontEntry*> m_characters;
    std::map<const Platform::SystemFont*, std::unique_ptr<EMF_FontEntry>> m_entries;
};

}  // namespace vnx::PDF::EMF
