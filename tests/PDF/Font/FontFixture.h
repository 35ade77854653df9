#pragma once

#include <gtest/gtest.h>

#include "PDF/Font/Font.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/PathData.h"
#include "Support/MakeSDFDoc.h"

namespace vnx::Test {

/// A font in a document of its own. The font is object 2; `more` follow from 3 on.
struct TestFont {
    explicit TestFont(const std::string& entries, std::vector<std::string> more = {}) {
        more.insert(more.begin(), {"/Type /Catalog", entries});
        doc = MakeSDFDoc(more);
        font = PDF::Font(doc->GetObj(2));
    }
    const PDF::Font* operator->() const { return &font; }

    std::unique_ptr<SDF::SDFDoc> doc;
    PDF::Font font;
};

/// A Type 0 font with TrueType outlines. `more` follow from object 3 on.
inline TestFont Composite(const std::string& entries, const std::string& descendant,
                          const std::vector<std::string>& more = {}) {
    return TestFont(
        "/Subtype /Type0 " + entries + " /DescendantFonts [<< /Subtype /CIDFontType2 " + descendant + " >>]", more);
}

/// What a code stands for; "?" and the stand-in when the font doesn't know.
inline std::u16string TextOf(const PDF::Font& font, uint32_t code, int capacity = 8) {
    char16_t units[8];
    int count = 0;
    const bool is_known = font.MapToUnicode(code, units, capacity, count);
    return (is_known ? u"" : u"?") + std::u16string(units, count);
}

/// In thousandths of an em, the y axis pointing up. The zero box when there is no outline.
inline CommonRect InkOf(const PDF::Font& font, uint32_t code) {
    const double scale = 1000.0 / font.GetUnitsPerEm();
    const Common::Matrix2D upright(scale, 0, 0, -scale, 0, 0);
    PDF::PathData path;
    CommonRect box;
    font.GetGlyphPath(code, path.operators, path.points, true, &upright);
    return PDF::CalcPathBBox(path.points, path.operators, box) ? box : CommonRect();
}

}  // namespace vnx::Test
