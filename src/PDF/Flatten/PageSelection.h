#pragma once

#include <set>

#include "PDF/Flatten/FlattenSettings.h"
#include "PDF/Flatten/GlyphEffects.h"
#include "PDF/IPDFElementReader.h"
#include "PDF/Image/ImageGeometry.h"

namespace vnx::PDF::Flatten {

/// Decides whether a page is worth flattening: because it has what other programs can't show, because the settings ask
/// for it, or because a picture of it takes less than its drawings. It reads no further than it must.
class PageSelection {
public:
    /// `picture` is the size of a picture of the whole page.
    PageSelection(const FlattenSettings& settings, bool overprint, const RasterSize& picture);

    /// Of the page that the reader has begun.
    bool NeedsFlattening(IPDFElementReader& reader);

private:
    void PrescanContent();
    void PrescanElement(const Element& element);
    void PrescanPattern(const GState& state, bool fill);
    bool HasEffects(const GState& state) const;
    bool IsFlattened(const Element& image) const;
    void AddImage(const Element& image);
    void ImageCost(const ImageBase& image, double scale);
    uint64_t ConvertedImageCost(const ImageBase& image, double scale) const;
    bool IsCostly() const;

    const FlattenSettings& m_settings;
    const bool m_overprint;
    const uint64_t m_picture_bytes;
    const bool m_counts_cost;
    IPDFElementReader* mp_reader = nullptr;
    uint64_t m_element_count = 0;
    uint64_t m_segment_count = 0;
    uint64_t m_image_cost = 0;
    bool m_has_images_to_join = false;
    bool m_has_clipping_text = false;
    bool m_has_text_clip = false;  ///< from the end of that text's object on
    bool m_is_needed = false;
    std::set<const SDF::Obj*> m_visited_patterns;
    GlyphEffects m_glyph_effects;
};

}  // namespace vnx::PDF::Flatten
