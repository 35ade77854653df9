#pragma once

#include <map>
#include <set>

#include "PDF/Font/FontImpl.h"
#include "PDF/Font/RangeMap.h"

namespace vnx::PDF::Fnt {

/// The descendant of a Type 0 font, of either type. Where other fonts take a character code, it takes a CID.
class CIDFont final : public FontImpl {
public:
    CIDFont(SDF::Obj& font_dict, Font::Type type);

    Font::Type GetType() const override { return m_type; }
    bool IsCFF() const override { return GetProgramSubtype() == "CIDFontType0C"; }
    bool IsHorizontalMode() const override { return m_is_horizontal; }
    void SetHMode(bool horizontal) override { m_is_horizontal = horizontal; }

    double GetWidth(uint32_t cid) override;
    double GetMaxWidth() override;
    double GetMissingWidth() const override { return m_default_width; }
    double GetVerticalAdvance(uint32_t cid, double& pos_x, double& pos_y) override;

    std::optional<uint32_t> GetGlyphIndex(uint32_t cid) override;
    void SetGIDMap(bool is_glyph_index, uint32_t cid) override;
    /// The CIDs that have a glyph in the program, if that is open. Those that `parent` takes for white space count
    /// unless `skip_spaces`; any other needs an outline.
    std::set<uint32_t> GetDefinedCIDs(const Font& parent, bool skip_spaces);
    /// The decoded /CIDSet of a font's descriptor; empty when there is none.
    static std::vector<uint8_t> ReadCIDSet(const Font& font);

    // These throw: a CID font maps no character codes.
    UnicodeText MapToUnicode(uint32_t, std::span<char16_t>, bool) override;
    const char* const* GetEncoding() override;

private:
    using VerticalMetrics = std::array<float, 3>;  // the advance, then x and y of the origin

    char32_t GetCharacterToMeasure(uint32_t cid) const;
    bool IsTrickyFont() const override;
    void OnProgramOpened(FontProgram& program) override;
    std::optional<SubstGlyph> DescribeSubstGlyph(uint32_t code) override;

    const Font::Type m_type;
    std::atomic<bool> m_is_horizontal = true;

    double m_default_width;
    double m_default_vertical_origin = 880;
    double m_default_vertical_advance = -1000;
    RangeMap<std::array<float, 1>> m_widths;
    RangeMap<VerticalMetrics> m_vertical_metrics;
    const bool m_has_subst_widths;  ///< it was made for an installed font, whose widths it has until it is saved
    std::map<uint32_t, uint32_t> m_subst_widths;
    const std::u16string m_rare_characters;  ///< what the codes of surrogates stand for then

    std::vector<uint16_t> m_glyph_of_cid;  ///< empty: each CID is its own glyph index
    std::atomic<bool> m_has_subst_glyph_map = false;
    bool m_subst_code_is_glyph_index = false;
    uint32_t m_subst_cid = 0;
};

}  // namespace vnx::PDF::Fnt
