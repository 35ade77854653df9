#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "Common/Export.h"
#include "Common/Matrix2D.h"
#include "PDF/Font/FontCharCodeIterator.h"
#include "SDF/ResourceHandle.h"

namespace vnx {
class UString;
namespace Filters {
class Filter;
class FilterWriter;
}  // namespace Filters
namespace FT {
class FreeTypeFace;
}
namespace Platform {
struct SystemFontRequest;
}
namespace SDF {
class Obj;
class SDFDoc;
}  // namespace SDF
}  // namespace vnx

namespace vnx::PDF {

class FontImpl;
class Rect;

/// One character of a shown string.
struct FontChar {
    uint32_t char_code;
    int length;    ///< bytes of the string that it takes: at least 1, never more than there are
    double width;  ///< what `Font::GetWidth` says of it
};

/// A font: a counted handle, cheap to copy. All handles on one font dictionary share one implementation, which any
/// number of threads may read. On an empty handle everything but `IsValid` and `GetSDFObj` throws "Bad font".
///
/// Metrics are in thousandths of an em (the widths of a Type 3 font: in its own glyph space).
class VNX_API Font {
public:
    /// Callers store the values of these four enumerations: never renumber them.
    enum Type { e_Type1, e_TrueType, e_MMType1, e_Type3, e_Type0, e_CIDType0, e_CIDType2 };

    enum StandardType1Font {
        e_times_roman,
        e_times_bold,
        e_times_italic,
        e_times_bold_italic,
        e_helvetica,
        e_helvetica_bold,
        e_helvetica_oblique,
        e_helvetica_bold_oblique,
        e_courier,
        e_courier_bold,
        e_courier_oblique,
        e_courier_bold_oblique,
        e_symbol,
        e_zapf_dingbats,
        e_null  ///< not a standard font
    };

    /// What the two-byte character codes of a created composite font are.
    enum Encoding {
        e_IdentityH,  ///< Unicode values
        e_Indices     ///< glyph indices
    };

    enum CharacterOrdering { e_Identity, e_Japan1, e_Japan2, e_GB1, e_CNS1, e_Korea1 };

    Font() = default;
    /// Null gives an empty handle. Throws when the dictionary describes no usable font.
    explicit Font(SDF::Obj* font_dict);

    // New fonts in a document. But for the standard fonts, asking twice for the same font gives the same dictionary
    // until the document is saved. Of a font made with `subset`, each save embeds the glyphs written since the last.

    /// Not embedded unless asked for.
    static Font Create(SDF::SDFDoc& doc, StandardType1Font type, bool embed = false);
    /// A composite font, its codes Unicode values, for the installed font `name` ("Arial,Bold") or one like it.
    /// `char_set` is a sample of the text to come.
    static Font Create(SDF::SDFDoc& doc, const char* name, const UString& char_set);
    /// A composite font of that kind, with the name and style of `from`.
    static Font Create(SDF::SDFDoc& doc, const Font& from, const UString& char_set);
    static Font CreateTrueTypeFont(SDF::SDFDoc& doc, const UString& font_path, bool embed = true, bool subset = true);
    static Font CreateType1Font(SDF::SDFDoc& doc, const UString& font_path, bool embed = true);
    static Font CreateCIDTrueTypeFont(SDF::SDFDoc& doc, const UString& font_path, bool embed = true, bool subset = true,
                                      Encoding encoding = e_IdentityH, uint32_t ttc_font_index = 0);
    /// Embedded whole. With `shared` false the caller gets a dictionary of its own, which it may change.
    static Font CreateCIDTrueTypeFont(SDF::SDFDoc& doc, std::unique_ptr<Filters::Filter> font_data, Encoding encoding,
                                      uint32_t ttc_font_index, bool shared = true);
    /// Embedded as a subset; the codes are the face's glyph indices.
    static Font CreateCIDTrueTypeFont(SDF::SDFDoc& doc, const FT::FreeTypeFace& face);
    static Font CreateTrueTypeFont2(SDF::SDFDoc& doc, const Platform::SystemFontRequest& request, bool embed,
                                    bool subset);
    /// The codes are Unicode values, whatever `encoding` says.
    static Font CreateCIDTrueTypeFont2Unicode(SDF::SDFDoc& doc, const Platform::SystemFontRequest& request, bool embed,
                                              bool subset, Encoding encoding = e_IdentityH);

    bool IsValid() const { return m_handle.Get() != nullptr; }
    explicit operator bool() const { return IsValid(); }
    bool operator==(const Font& other) const { return m_handle.Get() == other.m_handle.Get(); }
    SDF::Obj* GetSDFObj() const;
    /// Never 0 and never given to another font of this process: the key for caches that may outlive the font.
    uint64_t GetSerialNumber() const;

    /// Without building the font. An unknown /Subtype counts as Type 1.
    static Type GetType(SDF::Obj* font_dict);
    Type GetType() const;
    bool IsSimple() const;
    SDF::Obj* GetDescriptor() const;
    /// The names are never null, and stay good while the font lives.
    const char* GetName() const;
    const char* GetFamilyName() const;
    StandardType1Font GetStandardType1FontType() const;

    bool IsFixedWidth() const;
    bool IsSerif() const;
    bool IsSymbolic() const;
    bool IsItalic() const;
    bool IsAllCap() const;
    bool IsForceBold() const;
    bool IsSubsetted() const;
    bool IsHorizontalMode() const;
    void SetHMode(bool horizontal);

    /// The first character of `text`, which must not be empty. Works for every kind of font that shows text.
    FontChar ReadChar(std::span<const uint8_t> text) const;
    double GetWidth(uint32_t char_code) const;
    double GetMaxWidth() const;
    double GetMissingWidth() const;
    /// The width in the embedded program, in its units; -1 when that is not open or lacks the glyph.
    double GetBuiltInWidth(uint32_t char_code) const;
    /// Composite fonts only. Usually negative; (pos_x, pos_y) leads from the horizontal origin to the vertical one.
    double GetVerticalAdvance(uint32_t char_code, double& pos_x, double& pos_y) const;
    const Rect& GetBBox() const;
    double GetAscent() const;
    double GetDescent() const;

    /// Turns false once the program has proved unreadable; the font is then drawn with a substitute.
    bool IsEmbedded() const;
    const char* GetEmbeddedFontName() const;
    /// Null when there is none. Of a Type 0 font, ask the descendant. Throws for Type 3 fonts.
    SDF::Obj* GetEmbeddedFont() const;
    int GetEmbeddedFontBufSize() const;
    bool IsCFF() const;
    /// The codes of the charmap selected in the embedded program.
    FontCharCodeIterator CharCodeBegin() const;
    FontCharCodeIterator CharCodeEnd() const;
    /// The program's charmaps; 0 until it is open. Flags: 1 Microsoft Unicode, 2 Microsoft Symbol, 4 Macintosh Roman.
    void GetCmapInfo(int& count, int& flags) const;

    /// Replaces `operators` and `coordinates` by the glyph's outline as `PathData` holds it: `GetUnitsPerEm` units to
    /// the em, the y axis pointing DOWN, to be filled by the non-zero rule. False: there is nothing to draw.
    /// Throws for Type 3 fonts.
    bool GetGlyphPath(uint32_t char_code, std::vector<uint8_t>& operators, std::vector<double>& coordinates,
                      bool conics2cubics, const Common::Matrix2D* transform = nullptr,
                      bool char_code_is_glyph_index = false, int* out_glyph_index = nullptr) const;
    /// Never 0. Throws for Type 3 fonts.
    uint16_t GetUnitsPerEm() const;
    bool IsVisible(uint32_t char_code) const;
    bool GetGlyphIndex(uint32_t char_code, uint32_t& out_glyph_index) const;
    /// -1 without an embedded program.
    double GetGIDHorzAdvance(uint32_t glyph_index) const;
    double GetGIDVertAdvance(uint32_t glyph_index) const;
    double GetGIDDescender(uint32_t glyph_index) const;

    /// Writes `out_count` UTF-16 units, never more than `out_capacity`. False: the font doesn't know the character,
    /// and the one unit is U+E000 plus the code, or U+FFFD for a large code.
    bool MapToUnicode(uint32_t char_code, char16_t* out_unicode, int out_capacity, int& out_count,
                      bool use_tounicode = true) const;
    /// Simple fonts only: the lowest code whose glyph name stands for `unicode`.
    bool MapUnicodeToCharCode(char16_t unicode, uint32_t& out_char_code) const;
    /// Simple fonts only: 256 glyph names, null for a code without one.
    const char* const* GetEncoding() const;

    /// Null for a code without a glyph procedure, and for other fonts than Type 3.
    SDF::Obj* GetType3GlyphStream(uint32_t char_code) const;
    Common::Matrix2D GetType3FontMatrix() const;

    /// Type 0 fonts only.
    Font GetDescendant() const;
    uint32_t MapToCID(uint32_t char_code) const;
    /// Reads one code from `data` and returns how many bytes it took.
    int MapToCID(const uint8_t* data, int length, uint32_t& out_char_code, uint32_t& out_cid) const;

    /// Tells a CID font without a program how to read the next `GetGlyphPath`: whether the code is a glyph index
    /// rather than a Unicode value, and the CID whose width applies. Hold `GetFontMutex` over both calls.
    void SetGIDMap(bool is_glyph_index, uint32_t cid);
    /// Reads the descriptor again after it was changed.
    void ReadFontDescriptor();
    /// Writes the substitute's metrics into the font's descriptor and returns that.
    SDF::Obj* InitSubstFontDescriptor();
    uint32_t GetSubstGlyphWidth(uint32_t unicode) const;
    /// Writes /CIDToGIDMap data for the embedded program: the glyph of each of the 65,536 Unicode values.
    void WriteFontEncodingSimple(Filters::FilterWriter& out) const;
    std::recursive_mutex& GetFontMutex() const;

    /// For the library's own use; null when the handle is empty.
    FontImpl* GetImpl() const;

private:
    SDF::ResourceHandle m_handle;
};

}  // namespace vnx::PDF
