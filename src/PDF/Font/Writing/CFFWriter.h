#pragma once

#include <optional>
#include <set>
#include <string>

#include "Common/CommonRect.h"
#include "PDF/Font/Writing/CFFEncoder.h"
#include "PDF/PathData.h"

namespace vnx::CFF {

/// Makes a font program in the Compact Font Format from glyph outlines, without hints or subroutines.
/// Add the glyphs, the notdef first, then write the font: that empties the writer for the next one.
class CFFWriter {
public:
    static constexpr size_t e_max_glyphs = 0xFFFF;

    /// `outline` is as fonts give it, with cubic curves only.
    void AddCharString(double width, const PDF::PathData& outline);
    /// Around all points so far, control points included, the y axis pointing up. The zero box for none.
    CommonRect GetBBox() const { return m_bbox.value_or(CommonRect()); }

    // These give nothing when there are no glyphs, or too many.

    /// A font whose glyphs have names, which mean nothing: it is meant to be wrapped as OpenType.
    std::vector<uint8_t> WriteFont(const std::string& font_name, const std::string& family_name, int units_per_em,
                                   const CommonRect& bbox);
    /// A CID-keyed font of 1000 units to the em. `cids` are those of the glyphs after the first, in their order.
    std::vector<uint8_t> WriteCIDFont(const std::string& font_name, const std::string& family_name,
                                      const std::set<uint16_t>& cids);

    /// The same with names in place of CIDs. What is in StandardEncoding has its codes there.
    std::vector<uint8_t> WriteNamedFont(const std::string& font_name, const std::string& family_name,
                                        const std::vector<std::string>& glyph_names);

private:
    /// Where the parts of a program start.
    struct Layout {
        bool operator==(const Layout&) const = default;

        double charset = 0, fd_select = 0, char_strings = 0, fd_array = 0, private_dict = 0;
    };

    /// What the two kinds of font differ in.
    struct Parts {
        std::vector<std::string> strings;  ///< the first is the font's name
        CFFEncoder top_entries;            ///< those that hold no offset
        CFFEncoder charset;
        bool is_cid_keyed = false;
    };

    std::vector<uint8_t> Assemble(Parts& parts);
    CFFEncoder WriteFront(Parts& parts, const Layout& assumed, Layout& found);

    CFFEncoder m_char_strings;
    std::vector<uint32_t> m_char_string_ends;
    std::optional<CommonRect> m_bbox;
};

}  // namespace vnx::CFF
