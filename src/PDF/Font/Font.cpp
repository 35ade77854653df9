#include "PDF/Font/Font.h"

#include "Common/ScopeExit.h"
#include "PDF/Font/FontImpl.h"
#include "PDF/Font/FontName.h"
#include "PDF/Font/Writing/RestingFonts.h"

namespace vnx::PDF {
namespace {

/// The implementation behind a handle; `caller` is named when there is none.
FontImpl& Impl(const Font& font, const char* caller = __builtin_FUNCTION()) {
    FontImpl* mp_impl = font.GetImpl();
    if (!mp_impl) [[unlikely]]
        throw Common::Exception("mp_impl", __LINE__, __FILE__, std::string("vnx::PDF::Font::") + caller,
                                "Bad font: none was set, or it has left the document. Create it again.");
    return *mp_impl;
}

FontImpl& GlyphFont(const Font& font, const char* caller = __builtin_FUNCTION()) {
    return Impl(font, caller).GetGlyphFont();
}

bool Unwrap(const std::optional<uint32_t>& found, uint32_t& out) {
    out = found.value_or(0);
    return found.has_value();
}

}  // namespace

Font::Font(SDF::Obj* font_dict) {
    if (font_dict)
        m_handle = SDF::ResourceHandle::FindOrBuild<FontImpl>(*font_dict, [&] { return FontImpl::Create(*font_dict); });
}

FontImpl* Font::GetImpl() const { return m_handle.Get<FontImpl>(); }
SDF::Obj* Font::GetSDFObj() const {
    return IsValid() ? Fnt::RestingFonts::FindInDocument(*GetImpl()->GetSDFObj()) : nullptr;
}
uint64_t Font::GetSerialNumber() const { return Impl(*this).GetSerialNumber(); }
std::recursive_mutex& Font::GetFontMutex() const { return Impl(*this).GetFontMutex(); }

Font::Type Font::GetType(SDF::Obj* font_dict) {
    static constexpr struct {
        std::string_view subtype;
        Type type;
    } types[] = {
        {"TrueType",     e_TrueType},
        {"OpenType",     e_TrueType},
        {"Type0",        e_Type0   },
        {"Type3",        e_Type3   },
        {"MMType1",      e_MMType1 },
        {"CIDFontType0", e_CIDType0},
        {"CIDFontType2", e_CIDType2},
    };
    VNX_CHECK(font_dict, "Bad font");
    const std::string_view subtype = font_dict->GetValue("Subtype")->GetNameView();
    for (const auto& known : types)
        if (known.subtype == subtype)
            return known.type;
    return e_Type1;
}

Font::Type Font::GetType() const { return Impl(*this).GetType(); }
bool Font::IsSimple() const { return Impl(*this).IsSimple(); }
SDF::Obj* Font::GetDescriptor() const { return GlyphFont(*this).GetDescriptor(); }
void Font::ReadFontDescriptor() { GlyphFont(*this).ReadFontDescriptor(); }
const char* Font::GetName() const { return Impl(*this).GetName(); }
const char* Font::GetFamilyName() const { return GlyphFont(*this).GetFamilyName(); }
Font::StandardType1Font Font::GetStandardType1FontType() const { return Impl(*this).GetStandardType1FontType(); }

bool Font::IsFixedWidth() const { return GlyphFont(*this).HasFlag(FontImpl::e_fixed_width); }
bool Font::IsSerif() const { return GlyphFont(*this).HasFlag(FontImpl::e_serif); }
bool Font::IsSymbolic() const { return GlyphFont(*this).IsSymbolic(); }
bool Font::IsItalic() const { return GlyphFont(*this).HasFlag(FontImpl::e_italic); }
bool Font::IsAllCap() const { return GlyphFont(*this).HasFlag(FontImpl::e_all_cap); }
bool Font::IsForceBold() const { return GlyphFont(*this).HasFlag(FontImpl::e_force_bold); }
bool Font::IsSubsetted() const { return Fnt::HasSubsetTag(Impl(*this).GetName()); }
bool Font::IsHorizontalMode() const { return Impl(*this).IsHorizontalMode(); }
void Font::SetHMode(bool horizontal) { Impl(*this).SetHMode(horizontal); }

// ---- Metrics

FontChar Font::ReadChar(std::span<const uint8_t> text) const {
    VNX_CHECK(!text.empty(), "No character to read");
    return Impl(*this).ReadChar(text);
}

double Font::GetWidth(uint32_t char_code) const { return Impl(*this).GetWidth(char_code); }
double Font::GetMaxWidth() const { return Impl(*this).GetMaxWidth(); }
double Font::GetMissingWidth() const { return GlyphFont(*this).GetMissingWidth(); }
double Font::GetBuiltInWidth(uint32_t char_code) const { return Impl(*this).GetBuiltInWidth(char_code); }
const Rect& Font::GetBBox() const { return GlyphFont(*this).GetBBox(); }
double Font::GetAscent() const { return GlyphFont(*this).GetAscent(); }
double Font::GetDescent() const { return GlyphFont(*this).GetDescent(); }

double Font::GetVerticalAdvance(uint32_t char_code, double& pos_x, double& pos_y) const {
    return Impl(*this).GetVerticalAdvance(char_code, pos_x, pos_y);
}

// ---- The embedded program

bool Font::IsEmbedded() const { return GlyphFont(*this).IsEmbedded(); }
const char* Font::GetEmbeddedFontName() const { return Impl(*this).GetEmbeddedFontName(); }
SDF::Obj* Font::GetEmbeddedFont() const { return Impl(*this).GetEmbeddedFont(); }
int Font::GetEmbeddedFontBufSize() const { return Impl(*this).GetEmbeddedFontBufSize(); }
bool Font::IsCFF() const { return GlyphFont(*this).IsCFF(); }
void Font::GetCmapInfo(int& count, int& flags) const { Impl(*this).GetCmapInfo(count, flags); }

FontCharCodeIterator Font::CharCodeBegin() const {
    FontImpl& font = GlyphFont(*this);
    return font.LoadFace() ? FontCharCodeIterator(font) : FontCharCodeIterator();
}

FontCharCodeIterator Font::CharCodeEnd() const {
    Impl(*this);
    return {};
}

// ---- Glyphs

bool Font::GetGlyphPath(uint32_t char_code, std::vector<uint8_t>& operators, std::vector<double>& coordinates,
                        bool conics2cubics, const Common::Matrix2D* transform, bool char_code_is_glyph_index,
                        int* out_glyph_index) const {
    // The caller's vectors are borrowed, so that their memory serves glyph after glyph.
    PathData path{std::move(operators), std::move(coordinates)};
    const Common::ScopeExit give_back([&] {
        operators = std::move(path.operators);
        coordinates = std::move(path.points);
    });
    path.Clear();
    if (out_glyph_index)
        *out_glyph_index = 0;

    const bool found =
        Impl(*this).GetGlyphPath(char_code, path, conics2cubics, char_code_is_glyph_index, out_glyph_index);
    if (!found)
        path.Clear();
    if (transform)
        path.Transform(*transform);
    return found;
}

uint16_t Font::GetUnitsPerEm() const { return GlyphFont(*this).GetUnitsPerEm(); }

bool Font::IsVisible(uint32_t char_code) const {
    PathData path;
    return GetType() == e_Type3 ||
           (GetGlyphPath(char_code, path.operators, path.points, false) && path.operators.size() > 2);
}

bool Font::GetGlyphIndex(uint32_t char_code, uint32_t& out_glyph_index) const {
    return Unwrap(GlyphFont(*this).GetGlyphIndex(char_code), out_glyph_index);
}

double Font::GetGIDHorzAdvance(uint32_t glyph_index) const {
    return GlyphFont(*this).GetGlyphMetric(glyph_index, FontImpl::e_horizontal_advance);
}

double Font::GetGIDVertAdvance(uint32_t glyph_index) const {
    return GlyphFont(*this).GetGlyphMetric(glyph_index, FontImpl::e_vertical_advance);
}

double Font::GetGIDDescender(uint32_t glyph_index) const {
    return GlyphFont(*this).GetGlyphMetric(glyph_index, FontImpl::e_descender);
}

SDF::Obj* Font::GetType3GlyphStream(uint32_t char_code) const { return Impl(*this).GetType3GlyphStream(char_code); }
Common::Matrix2D Font::GetType3FontMatrix() const { return Impl(*this).GetType3FontMatrix(); }

// ---- Character codes

bool Font::MapToUnicode(uint32_t char_code, char16_t* out_unicode, int out_capacity, int& out_count,
                        bool use_tounicode) const {
    FontImpl& font = Impl(*this);
    out_count = 0;
    if (out_capacity < 1)
        return false;
    const auto text = font.MapToUnicode(char_code, std::span(out_unicode, out_capacity), use_tounicode);
    out_count = static_cast<int>(text.count);
    return text.is_known;
}

bool Font::MapUnicodeToCharCode(char16_t unicode, uint32_t& out_char_code) const {
    return Unwrap(Impl(*this).MapUnicodeToCharCode(unicode), out_char_code);
}

const char* const* Font::GetEncoding() const { return Impl(*this).GetEncoding(); }
Font Font::GetDescendant() const { return Impl(*this).GetDescendant(); }
uint32_t Font::MapToCID(uint32_t char_code) const { return Impl(*this).MapToCID(char_code); }

int Font::MapToCID(const uint8_t* data, int length, uint32_t& out_char_code, uint32_t& out_cid) const {
    const FontImpl& font = Impl(*this);
    const auto code = length > 0 ? font.MapToCID(std::span(data, length)) : Fnt::CMap::Code{};
    out_char_code = code.char_code;
    out_cid = code.cid;
    return code.length;
}

// ---- The substitute

void Font::SetGIDMap(bool is_glyph_index, uint32_t cid) { Impl(*this).SetGIDMap(is_glyph_index, cid); }
SDF::Obj* Font::InitSubstFontDescriptor() { return GlyphFont(*this).InitSubstFontDescriptor(); }
uint32_t Font::GetSubstGlyphWidth(uint32_t unicode) const { return GlyphFont(*this).GetSubstGlyphWidth(unicode); }

}  // namespace vnx::PDF
