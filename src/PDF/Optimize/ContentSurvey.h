#pragma once

#include <map>
#include <set>
#include <tuple>
#include <unordered_set>
#include <vector>

#include "PDF/Content/ContentWalker.h"
#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Font/Writing/GlyphFontEmbedder.h"
#include "PDF/Page.h"

namespace vnx::PDF::Optimize {

/// Learns from the pages and their annotations how large each image is shown, and which codes each font shows. All
/// answers are by object number.
class ContentSurvey : private ContentVisitor {
public:
    struct ImageUse {
        double size = 0;  ///< in points, where it is largest
        bool is_collected = false;
    };
    using Fonts = std::map<uint32_t, GlyphFontEmbedder::CodeSet>;

    explicit ContentSurvey(const SDF::SDFDoc& doc);

    void ReadPage(const Page& page, bool collect_images);

    const std::map<uint32_t, ImageUse>& GetImages() const { return m_images; }
    const Fonts& GetFonts() const { return m_fonts; }
    /// The same codes, in the order in which the content first shows them.
    const std::map<uint32_t, std::vector<uint64_t>>& GetFirstUses() const { return m_first_uses; }
    /// Forms that pages draw, with the resources around them.
    const std::map<uint32_t, SDF::Obj*>& GetForms() const { return m_forms; }
    /// Whether there may be uses of that image or font which the survey hasn't seen.
    bool MustKeep(uint32_t number) const { return m_kept.contains(number); }
    const std::unordered_set<uint32_t>& GetKept() const { return m_kept; }

private:
    void Visit(ContentWalker& walker, Element& element) override;
    void VisitForm(ContentWalker& walker, Element& form) override;
    void VisitPaint(ContentWalker& walker, const GState& state);
    void VisitText(ContentWalker& walker, const Element& text);
    void ReadAppearance(SDF::Obj& appearance, const CommonRect& rect);
    void ReadLevel();
    void RecordImage(const SDF::Obj* image, double size);
    bool IsNew(const SDF::Obj* content, const Common::Matrix2D& matrix, const GState& state);
    void KeepAllReached(const SDF::Obj* start);

    ElementReaderImpl m_reader;
    std::map<uint32_t, ImageUse> m_images;
    Fonts m_fonts;
    std::map<uint32_t, std::vector<uint64_t>> m_first_uses;
    std::map<uint32_t, SDF::Obj*> m_forms;
    std::unordered_set<uint32_t> m_kept;

    // Of the page being read.
    Common::Matrix2D m_placement;  ///< from the space of the content to the page
    SDF::Obj* mp_resources = nullptr;
    bool m_collects_images = true;
    bool m_is_in_glyph = false;
    bool m_is_complete = true;
    /// Content that need not be read again, with the scale and the font that it had.
    std::set<std::tuple<const SDF::Obj*, const SDF::Obj*, double, double, double, double>> m_visited;
    std::set<std::pair<const SDF::Obj*, uint32_t>> m_visited_glyphs;
};

}  // namespace vnx::PDF::Optimize
