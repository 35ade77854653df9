#pragma once

#include <cstdint>

#include "Common/Export.h"
#include "PDF/Page.h"

namespace vnx::SDF {
class SDFDoc;
}

namespace vnx::PDF {

class PDFDoc;

/// Makes pages that every program shows alike: all that is hard to reproduce becomes one picture for each page, under
/// its text. Pages that need no flattening stay as they are, and so do those that can't be drawn whole.
class VNX_API Flattener {
public:
    /// How much of a text may be covered or cut off before it joins the picture. Callers store these values: never
    /// renumber them.
    enum Threshold { e_very_strict, e_strict, e_default, e_keep_most, e_keep_all };
    /// `e_simple` also puts drawings and images into the picture, and text in patterns or Type 3 fonts; `e_fast` leaves
    /// pages alone that have nothing else.
    enum FlattenMode { e_simple, e_fast };

    static constexpr uint32_t DPI_DEFAULT = 150;
    static constexpr uint32_t MAX_IMAGE_PIXELS_DEFAULT = 2'000'000;
    static constexpr bool PREFER_JPG_DEFAULT = true;
    static constexpr int32_t JPG_QUALITY_DEFAULT = -1;

    void SetDPI(uint32_t dpi) { m_dpi = dpi; }
    /// Until it is called, a picture may have any size.
    void SetMaximumImagePixels(uint32_t max_pixels) {
        m_max_image_pixels = max_pixels;
        m_has_max_image_pixels = true;
    }
    void SetPreferJPG(bool prefer_jpg) { m_prefer_jpg = prefer_jpg; }
    void SetJPGQuality(uint32_t quality) { m_jpg_quality = static_cast<int32_t>(quality); }
    void SetThreshold(Threshold threshold) { m_threshold = threshold; }
    void SetPathHinting(bool enable_hinting) { m_path_hinting = enable_hinting; }

    void Process(PDFDoc& doc, FlattenMode mode) const;
    void Process(const Page& page, FlattenMode mode) const;

private:
    void Process(SDF::SDFDoc& doc, const SDF::Obj* page, FlattenMode mode) const;

    uint32_t m_dpi = DPI_DEFAULT;
    uint32_t m_max_image_pixels = MAX_IMAGE_PIXELS_DEFAULT;
    bool m_has_max_image_pixels = false;
    bool m_prefer_jpg = PREFER_JPG_DEFAULT;
    int32_t m_jpg_quality = JPG_QUALITY_DEFAULT;
    bool m_path_hinting = true;
    Threshold m_threshold = e_default;
};

}  // namespace vnx::PDF
