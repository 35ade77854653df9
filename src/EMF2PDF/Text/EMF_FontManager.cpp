#include "EMF2PDF/Text/EMF_FontManager.h"

#include <algorithm>
#include <cmath>

#include "Common/Ascii.h"
#include "Common/Exception.h"
#include "FontSupport/SystemFontLookup.h"

namespace vnx::PDF::EMF {
namespace {

/// What a height of 0 stands for.
constexpr int32_t e_default_height = 14;

auto MakeKey(const Platform::SystemFontRequest& request) {
    return std::tuple(request.family, request.weight, request.italic, request.char_set, request.pitch_and_family);
}

bool HasFamily(const Platform::SystemFont& face, const std::string& name) {
    const auto is_it = [&](std::string_view other) { return Ascii::EqualsIgnoringCase(other, name); };
    return std::ranges::any_of(face.families, is_it) || is_it(face.full_name);
}

}  // namespace

EMF_FontEntry::EMF_FontEntry(const Platform::SystemFont& face)
    : m_system_font(face),
      m_face(FT::FreeTypeLibrary::GetShared(),
             std::make_shared<const std::vector<uint8_t>>(Platform::SystemFonts::ReadProgram(face)), face.index),
      m_metrics(Platform::SystemFonts::GetMetrics(face, e_metrics_em)) {}

double EMF_FontEntry::GetAverageWidth() const {
    constexpr int frequencies[] = {64, 14, 27, 35, 100, 20, 14, 42, 63, 3,  6, 35, 20,
                                   56, 56, 17, 4,  49,  56, 71, 31, 10, 18, 3, 18, 2};
    constexpr int e_blanks = 166;
    double width = GetAdvance(GetGlyphIndex(' ')) * e_blanks;
    for (size_t i = 0; i < std::size(frequencies); ++i)
        width += GetAdvance(GetGlyphIndex('a' + i)) * frequencies[i];
    return width > 0 ? width / 1000 : InEms(&Platform::SystemFontMetrics::average_width);
}

const Font& EMF_FontEntry::GetFont(SDF::SDFDoc& doc) {
    if (!m_font)
        m_font = Font::CreateCIDTrueTypeFont(doc, m_face);
    return m_font;
}

double EMF_FontEntry::GetWrittenWidth(uint32_t glyph) {
    if (glyph >= m_widths.size())
        m_widths.resize(glyph + 1, -1);
    if (m_widths[glyph] < 0)
        m_widths[glyph] = static_cast<float>(m_font.GetWidth(glyph) / 1000);
    return m_widths[glyph];
}

PathData EMF_FontEntry::GetOutline(uint32_t glyph) {
    PathData path;
    if (!mp_program)
        mp_program = Fnt::FontProgram::OpenFile(std::string(m_system_font.path), m_system_font.index);
    if (mp_program && mp_program->GetOutline(glyph, path, true))
        path.Transform({1.0 / mp_program->GetUnitsPerEm(), 0, 0, 1.0 / mp_program->GetUnitsPerEm(), 0, 0});
    return path;
}

double EMF_FontMetrics::GetEmHeight(int32_t height) const {
    if (height < 0)
        return -double(height);
    const double cell = entry->InEms(&Platform::SystemFontMetrics::cell_ascent) +
                        entry->InEms(&Platform::SystemFontMetrics::cell_descent);
    return (height == 0 ? e_default_height : height) / (cell > 0 ? cell : 1);
}

EMF_FontEntry* EMF_FontManager::GetEntry(const Platform::SystemFont* face) {
    if (!face)
        return nullptr;
    std::unique_ptr<EMF_FontEntry>& entry = m_entries[face];
    if (!entry)
        entry = std::make_unique<EMF_FontEntry>(*face);
    return entry.get();
}

const EMF_FontMetrics& EMF_FontManager::Load(const Platform::SystemFontRequest& request) {
    const auto [place, is_new] = m_requests.try_emplace(MakeKey(request));
    EMF_FontMetrics& font = place->second;
    if (is_new) {
        font.entry = GetEntry(Platform::SystemFonts::Match(request));
        if (font.entry && !request.family.Empty()) {
            const std::string name = request.family.ConvertToUtf8();
            font.is_substitute = !HasFamily(font.entry->GetSystemFont(), name);
            if (font.is_substitute && (request.char_set == Platform::SystemFontRequest::e_symbol ||
                                       FontSupport::SystemFontLookup::IsSymbolFontName(request.family.View())))
                font.symbol_font = Ascii::ToLowerCase(name);
            font.fits_the_room =
                font.is_substitute && font.symbol_font.empty() && !Platform::SystemFonts::FindFamily(name, 400, false);
        }
    }
    VNX_CHECK(font.entry, "Failed to load font");
    return font;
}

EMF_FontEntry* EMF_FontManager::FindCharacter(const Platform::SystemFontRequest& request, char32_t character) {
    const auto [place, is_new] = m_characters.try_emplace({MakeKey(request), character});
    if (is_new)
        place->second = GetEntry(Platform::SystemFonts::MatchCharacter(request, character));
    return place->second;
}

}  // namespace vnx::PDF::EMF
