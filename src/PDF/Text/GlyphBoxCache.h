#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <unordered_map>
#include <vector>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "PDF/Content/TextOutline.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

class Element;
class Font;
class Page;

/// The boxes around the ink of glyphs, each measured once. They are in glyph units (see `GetGlyphUnitMatrix`). A
/// document has one; whoever likes makes another. Threads may share one.
class GlyphBoxCache : public SDF::DocAttachment {
public:
    /// The Type 3 procedures being measured, the outermost first. Null in calls from outside.
    using OpenGlyphs = std::vector<const SDF::Obj*>;

    static GlyphBoxCache& Of(SDF::SDFDoc& doc);

    /// In page space, around the ink of all glyphs and their strokes, whether the render mode shows them or not.
    /// False, with the box left alone, when no glyph has ink.
    bool GetTextElementBBox(const Element& text, CommonRect& box);

    /// None for a glyph without ink.
    std::optional<CommonRect> GetGlyphUnitBox(const Font& font, uint32_t char_code, OpenGlyphs* open = nullptr);
    /// From the origin to the advance or the end of the ink, and as high as the ink. Tells whether that has an area.
    bool GetGlyphCellBox(const Font& font, uint32_t char_code, CommonRect& box, OpenGlyphs* open = nullptr);

    /// Measures every glyph of the page and its forms.
    void CollectPageGlyphBoxes(const Page& page);

    // About the glyphs of a font that were measured so far.

    /// Around their ink; all zeros when there is none.
    CommonRect GetFontBox(const Font& font) const;
    /// How many have ink.
    size_t GetBoxCount(const Font& font) const;
    /// There are some, and none has ink: so it is with fonts made for the invisible text over scans.
    bool HasOnlyApproxBoxes(const Font& font) const;

private:
    struct FontSummary {
        CommonRect box;
        size_t measured = 0;
        size_t with_ink = 0;
    };
    struct FontBoxes {
        std::unordered_map<uint32_t, std::optional<CommonRect>> glyphs;
        FontSummary summary;
    };

    /// Under the mutex. In a full cache the oldest font makes room.
    FontBoxes& GetBoxes(const Font& font);
    std::optional<CommonRect> Measure(const Font& font, uint32_t char_code, OpenGlyphs* open);
    FontSummary GetSummary(const Font& font) const;

    mutable std::mutex m_mutex;
    std::map<uint64_t, FontBoxes> m_fonts;  // by serial number: an address may serve another font later
};

double GetGlyphUnitAdvance(const Font& font, uint32_t char_code);

/// For text that goes into another file: tells the document of letters that are to be seen, but in no installed font.
void NoteMissingLetters(const Element& text);

}  // namespace vnx::PDF
