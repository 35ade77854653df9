#include "PDF/Font/CIDFont.h"

#include <freetype/freetype.h>
#include <freetype/ftcid.h>

#include <cmath>

#include "Common/Numeric.h"
#include "Common/Unicode.h"
#include "Filters/FilterReader.h"
#include "FontSupport/FontCommon.h"
#include "PDF/Font/CharacterCollection.h"
#include "PDF/Font/NewWidths.h"
#include "PDF/Font/RareCharacters.h"
#include "SDF/StreamFilters.h"

namespace vnx::PDF::Fnt {
namespace {

constexpr uint32_t e_max_cid = 0xFFFF;

using Elements = std::span<SDF::Obj* const>;

template <size_t count>
std::array<float, count> ReadNumbers(Elements elements) {
    std::array<float, count> numbers;
    for (size_t i = 0; i < count; ++i)
        numbers[i] = elements[i]->IsNumber() ? static_cast<float>(std::clamp(elements[i]->GetNumber(), -1e9, 1e9)) : 0;
    return numbers;
}

/// Reads /W or /W2, whose CIDs have `count` numbers each: "first last numbers" or "first [numbers numbers ...]".
/// What comes before a malformed entry is kept.
template <size_t count>
void ReadMetrics(const SDF::Obj* array, RangeMap<std::array<float, count>>& metrics) {
    const auto read_cid = [](const SDF::Obj* number) { return Common::SaturateCast<uint32_t>(number->GetNumber()); };
    size_t budget = 16 * (e_max_cid + 1);  // a long array may be referred to again and again

    for (Elements rest = array ? array->Elements() : Elements(); rest.size() >= 2 && rest[0]->IsNumber();) {
        uint32_t cid = read_cid(rest[0]);
        if (rest[1]->IsArray()) {
            for (Elements list = rest[1]->Elements(); list.size() >= count && cid <= e_max_cid && budget > 0;
                 ++cid, --budget) {
                metrics.Add(cid, cid, ReadNumbers<count>(list));
                list = list.subspan(count);
            }
            rest = rest.subspan(2);
        } else if (rest[1]->IsNumber() && rest.size() >= 2 + count) {
            metrics.Add(cid, std::min(read_cid(rest[1]), e_max_cid), ReadNumbers<count>(rest.subspan(2)));
            rest = rest.subspan(2 + count);
        } else {
            break;
        }
    }
    metrics.Finish();
}

std::vector<uint16_t> ReadCIDToGIDMap(const SDF::Obj& stream) {
    const auto data = stream.GetDecodedStream();
    std::vector<uint8_t> bytes(2 * (e_max_cid + 1));
    std::vector<uint16_t> glyphs(Filters::FilterReader(*data).Read(bytes) / 2);
    for (size_t cid = 0; cid < glyphs.size(); ++cid)
        glyphs[cid] = static_cast<uint16_t>(bytes[2 * cid] << 8 | bytes[2 * cid + 1]);
    return glyphs;
}

/// The inverse of the charset of a CID-keyed program.
std::vector<uint16_t> InvertCharset(FT_Face face) {
    std::vector<uint16_t> glyphs(1);
    for (FT_UInt glyph = 1, cid = 0; glyph < face->num_glyphs && !FT_Get_CID_From_Glyph_Index(face, glyph, &cid);
         ++glyph) {
        glyphs.resize(std::max<size_t>(glyphs.size(), std::min(cid, e_max_cid) + 1));
        glyphs[std::min(cid, e_max_cid)] = static_cast<uint16_t>(glyph);
    }
    return glyphs;
}

}  // namespace

CIDFont::CIDFont(SDF::Obj& font_dict, Font::Type type)
    : FontImpl(font_dict),
      m_type(type),
      m_default_width(font_dict.FindNumber("DW", 1000)),
      m_has_subst_widths(font_dict.FindObj("_CharSet")),
      m_rare_characters(ReadRareCharacters(font_dict)) {
    for (const auto [first_cid, last_cid, width] : ReadNewWidths(font_dict))
        if (std::abs(width) <= 1e9)  // a damaged file may have such an entry, too
            m_widths.Add(first_cid, last_cid, {width});
    ReadMetrics(font_dict.FindArray("W"), m_widths);
    ReadMetrics(font_dict.FindArray("W2"), m_vertical_metrics);
    if (const SDF::Obj* defaults = font_dict.FindArray("DW2"); defaults && defaults->Size() == 2) {
        const auto numbers = ReadNumbers<2>(defaults->Elements());
        m_default_vertical_origin = numbers[0];
        m_default_vertical_advance = numbers[1];
    }
}

FontImpl::UnicodeText CIDFont::MapToUnicode(uint32_t, std::span<char16_t>, bool) {
    VNX_THROW("MapToUnicode() can't be applied to CIDFont font.");
}

const char* const* CIDFont::GetEncoding() { VNX_THROW("GetEncoding() can't be applied to CIDFont font."); }

// ---- Metrics

double CIDFont::GetWidth(uint32_t cid) {
    if (const auto* range = m_widths.Find(cid))
        return range->value[0];
    if (!m_has_subst_widths)
        return m_default_width;

    const std::lock_guard lock(m_mutex);
    const auto known = m_subst_widths.find(cid);
    return known != m_subst_widths.end() ? known->second
                                         : m_subst_widths[cid] = GetSubstGlyphWidth(GetCharacterToMeasure(cid));
}

char32_t CIDFont::GetCharacterToMeasure(uint32_t cid) const {
    const size_t index = 2 * (size_t{cid} - e_first_rare_code);
    return cid >= e_first_rare_code && index + 1 < m_rare_characters.size()
               ? Uni::CombineSurrogates(m_rare_characters[index], m_rare_characters[index + 1])
               : cid;
}

double CIDFont::GetMaxWidth() {
    float max_width = 0;
    for (const auto& range : m_widths.GetRanges())
        max_width = std::max(max_width, range.value[0]);
    return max_width;
}

double CIDFont::GetVerticalAdvance(uint32_t cid, double& pos_x, double& pos_y) {
    const auto* range = m_vertical_metrics.Find(cid);
    pos_x = range ? range->value[1] : std::trunc(GetWidth(cid) / 2);
    pos_y = range ? range->value[2] : m_default_vertical_origin;
    return range ? range->value[0] : m_default_vertical_advance;
}

// ---- Glyphs

bool CIDFont::IsTrickyFont() const {
    if (m_type != Font::e_CIDType2)
        return false;
    // Such fonts are Chinese or Japanese; their names often are too, or their producers made up a collection.
    const CharacterCollection collection(m_dict);
    const auto contains = [&](const char* word) { return collection.registry.find(word) != std::string::npos; };
    const auto foreign_bytes =
        std::ranges::count_if(m_name, [](char c) { return static_cast<int8_t>(c) < 32 || c == 127; });
    return FontSupport::IsTrickyFontName(GetName()) || collection.ordering == "WinCharSetFFFF" ||
           (!collection.registry.empty() && (foreign_bytes >= 3 || !(contains("Adobe") || contains("Gelvane"))));
}

void CIDFont::OnProgramOpened(FontProgram& program) {
    const FT_Face face = program.GetFace();
    FT_Bool is_cid_keyed = false;
    FT_Get_CID_Is_Internally_CID_Keyed(face, &is_cid_keyed);

    // FreeType takes CIDs for the glyph indices of a bare CID-keyed program, but not of one wrapped as OpenType.
    const SDF::Obj* map = m_dict.FindStream("CIDToGIDMap");
    if (map && !(is_cid_keyed && !FT_IS_SFNT(face) && m_type == Font::e_CIDType0))
        m_glyph_of_cid = ReadCIDToGIDMap(*map);
    else if (is_cid_keyed && FT_IS_SFNT(face) && m_type == Font::e_CIDType0)
        m_glyph_of_cid = InvertCharset(face);
}

std::optional<uint32_t> CIDFont::GetGlyphIndex(uint32_t cid) {
    if (!LoadFace())
        return std::nullopt;
    if (m_glyph_of_cid.empty())
        return cid;
    return cid < m_glyph_of_cid.size() ? std::optional<uint32_t>(m_glyph_of_cid[cid]) : std::nullopt;
}

void CIDFont::SetGIDMap(bool is_glyph_index, uint32_t cid) {
    const std::lock_guard lock(m_mutex);
    m_subst_code_is_glyph_index = is_glyph_index;
    m_subst_cid = cid;
}

std::optional<SubstGlyph> CIDFont::DescribeSubstGlyph(uint32_t code) {
    if (m_subst_code_is_glyph_index) {
        Once(m_has_subst_glyph_map, [&] {
            if (const SDF::Obj* map = m_dict.FindStream("CIDToGIDMap"))
                m_glyph_of_cid = ReadCIDToGIDMap(*map);
        });
        code = code < m_glyph_of_cid.size() ? m_glyph_of_cid[code] : code;
    }
    return SubstGlyph{.code = code, .is_glyph_index = m_subst_code_is_glyph_index, .width = GetWidth(m_subst_cid)};
}

std::set<uint32_t> CIDFont::GetDefinedCIDs(const Font& parent, bool skip_spaces) {
    FontProgram* program = GetOpenFace();
    if (!program)
        return {};

    const auto is_defined = [&](uint32_t cid, uint32_t glyph) {
        char16_t unit = 0;
        int count = 0;
        const bool is_space = glyph == 0 || (parent.MapToUnicode(cid, &unit, 1, count) && Common::IsUnicodeSpace(unit));
        PathData outline;
        const std::lock_guard lock(m_mutex);
        return program->GetOutline(glyph, outline, false) && (is_space ? !skip_spaces : !outline.points.empty());
    };
    std::set<uint32_t> cids;
    const size_t cid_count = m_glyph_of_cid.empty() ? program->GetFace()->num_glyphs : m_glyph_of_cid.size();
    for (uint32_t cid = 0; cid < cid_count; ++cid)
        if (is_defined(cid, *GetGlyphIndex(cid)))
            cids.insert(cids.end(), cid);
    return cids;
}

std::vector<uint8_t> CIDFont::ReadCIDSet(const Font& font) {
    const SDF::Obj* cid_set = font.GetDescriptor() ? font.GetDescriptor()->FindStream("CIDSet") : nullptr;
    return cid_set ? SDF::ReadDecodedStream(*cid_set) : std::vector<uint8_t>();
}

}  // namespace vnx::PDF::Fnt
