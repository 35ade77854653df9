#pragma once

#include <optional>
#include <span>
#include <vector>

#include "PDF/Element.h"
#include "PDF/Flatten/CoveredText.h"
#include "PDF/Flatten/FlattenSettings.h"
#include "PDF/Flatten/GlyphEffects.h"
#include "PDF/Flatten/PageElements.h"
#include "PDF/Flatten/PlaceMap.h"
#include "PDF/IElementReader.h"

namespace vnx::PDF {

class GlyphBoxCache;

namespace Flatten {

/// The walk through a page that tells text which can stay from what joins the picture, as far as boxes show it.
class PageAnalysis {
public:
    PageAnalysis(const FlattenSettings& settings, bool overprint, GlyphBoxCache& glyphs, const CommonRect& page);

    /// Reads the page that the reader has begun.
    void Run(IElementReader& reader);

    const PageElements& GetElements() const { return m_elements; }
    /// What must be drawn to judge the rest of the text; none when all is clear.
    std::optional<CommonRect> GetDoubtfulRegion() const;
    /// `states` is what drawing that has found out about each element.
    void ApplyDrawing(std::span<const int8_t> states);
    /// The box around what is painted and isn't kept as text; none when there is nothing.
    std::optional<CommonRect> GetPictureBox() const;

private:
    struct Clip {
        CommonRect box;
        bool is_empty = false;
        bool is_rect = true;  ///< otherwise the box says only roughly what it lets through
    };
    struct KeptText {
        uint32_t number;
        CommonRect box;
    };
    struct PaintedPlace {
        uint32_t number;
        PlaceMap::Place place;
    };
    static constexpr uint32_t e_no_number = OverlapAnalysis::e_no_element;

    static void Narrow(Clip& clip, const std::optional<CommonRect>& box, bool is_rect);
    std::optional<CommonRect> FindVisible(const CommonRect& box, const Clip& clip) const;

    void AnalyseContent(Clip clip, bool is_numbered);
    void AnalyseText(const Element& text, const Clip& clip, uint32_t number);
    void AnalysePath(const Element& path, Clip& clip, uint32_t number);
    void AnalyseForm(const Element& form, Clip clip, uint32_t number);
    int8_t ClassifyText(const Element& text);
    bool IsDoubtful(const GState& state) const;
    void Paint(const CommonRect& box, uint32_t number);
    void FindIdleElements();

    const FlattenSettings& m_settings;
    const bool m_overprint;
    GlyphBoxCache& m_glyphs;
    const CommonRect m_page;

    IElementReader* mp_reader = nullptr;
    PageElements m_elements;
    CoveredText m_covered;
    PlaceMap m_places;
    GlyphEffects m_glyph_effects;
    std::vector<PaintedPlace> m_painted;
    uint32_t m_group_number = e_no_number;  ///< of the transparency group being read
    std::vector<KeptText> m_kept_texts;
    std::optional<CommonRect> m_picture;
    std::optional<CommonRect> m_cut_text;   ///< one that can't be seen at all
    std::optional<CommonRect> m_text_clip;  ///< takes effect at the end of the text object
    size_t m_text_count = 0;
};

}  // namespace Flatten
}  // namespace vnx::PDF
