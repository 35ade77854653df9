#include "FontSupport/FreeTypeFace.h"

#include <freetype/freetype.h>
#include <freetype/ftsnames.h>
#include <freetype/ttnameid.h>

#include "Common/UString.h"
#include "FontSupport/FontCommon.h"
#include "FontSupport/FreeTypeException.h"
#include "FontSupport/ShaperFont.h"

namespace vnx::FT {

FreeTypeFace::FreeTypeFace(FreeTypeLibrary& library, FreeTypeLibrary::FontData program, long index)
    : FreeTypeFace(library, *program, index) {
    mp_program_owner = std::move(program);
}

FreeTypeFace::FreeTypeFace(FreeTypeLibrary& library, Common::ByteSpan program, long index)
    : m_program(program), m_face(library.OpenFace(program, index)) {
    SelectCharmap();
    ApplySize();
}

FreeTypeFace::~FreeTypeFace() = default;

void FreeTypeFace::SelectCharmap() {
    // platform and encoding: all of Unicode, its first 65536 characters, symbols
    constexpr std::pair<int, int> by_preference[] = {
        {3, 10},
        {0, 4 },
        {3, 1 },
        {0, 3 },
        {3, 0 }
    };
    for (const auto& [platform, encoding] : by_preference) {
        for (const FT_CharMap map : std::span(m_face->charmaps, m_face->num_charmaps)) {
            if (map->platform_id != platform || map->encoding_id != encoding)
                continue;
            if (const FT_Error error = FT_Set_Charmap(GetFace(), map))
                throw FreeTypeException("FT_Set_Charmap(mFace, mFace->charmaps[i])", error);
            return;
        }
    }
    throw FreeTypeException("Unable to select UC2 or symbol Charmap", 0);
}

std::string FreeTypeFace::GetPostScriptName() const {
    if (!FT_IS_SFNT(m_face)) {
        const char* name = FT_Get_Postscript_Name(GetFace());
        return name ? name : "";
    }
    for (const int platform : {TT_PLATFORM_MACINTOSH, TT_PLATFORM_MICROSOFT}) {
        for (FT_UInt i = 0; i < FT_Get_Sfnt_Name_Count(GetFace()); ++i) {
            FT_SfntName entry;
            if (const FT_Error error = FT_Get_Sfnt_Name(GetFace(), i, &entry))
                throw FreeTypeException("Sfnt string lookup failed", error);
            if (entry.platform_id != platform || entry.name_id != TT_NAME_ID_PS_NAME)
                continue;
            const std::string name = Common::ToStdString({entry.string, entry.string_len});
            return platform == TT_PLATFORM_MACINTOSH ? name : UString(name, UString::e_utf16be).ConvertToUtf8();
        }
    }
    return {};
}

void FreeTypeFace::SetCharSize(uint32_t width, uint32_t height) {
    if (width == m_char_width && height == m_char_height)
        return;
    mp_shaper_font.reset();
    m_char_width = width;
    m_char_height = height;
    FT_Set_Char_Size(GetFace(), width, height, e_resolution, e_resolution);
}

ShaperFont& FreeTypeFace::GetShaperFont() {
    if (!mp_shaper_font)
        mp_shaper_font = std::make_unique<ShaperFont>(*this);
    return *mp_shaper_font;
}

uint32_t FreeTypeFace::GetGlyphIndex(char32_t unicode) const { return FontSupport::FindGlyph(GetFace(), unicode); }

double FreeTypeFace::GetGlyphWidth(uint32_t glyph) const {
    return FontSupport::GetGlyphWidth(GetFace(), glyph).value_or(0);
}

void FreeTypeFace::LoadGlyph(uint32_t glyph, int32_t extra_flags) {
    if (const FT_Error error = FT_Load_Glyph(GetFace(), glyph, FT_LOAD_NO_HINTING | extra_flags))
        throw FreeTypeException("FT_Load_Glyph(mFace, indx, flags|flags_in)", error);
}

std::vector<ShapedGlyph> FreeTypeFace::GetGlyphRun(std::string_view bytes) {
    std::vector<ShapedGlyph> run;
    run.reserve(bytes.size());
    int32_t pen = 0;
    for (const uint8_t byte : Common::AsBytes(bytes)) {
        const uint32_t glyph = FT_Get_Char_Index(GetFace(), 0xF000 | byte);
        LoadGlyph(glyph);
        run.push_back({pen, 0, glyph, static_cast<int32_t>(m_face->glyph->advance.x)});
        pen += run.back().advance;
    }
    return run;
}

}  // namespace vnx::FT
