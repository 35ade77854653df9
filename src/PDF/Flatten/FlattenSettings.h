#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace vnx::SDF {
class Obj;
}

namespace vnx::PDF {

/// What `Flattener` and the converters want of a flattened document.
struct FlattenSettings {
    // Which pages are flattened, apart from those with transparency, and which of their text joins the picture.

    bool m_check_text_patterns = false;  ///< what is painted with a pattern
    bool m_check_type3_text = false;
    bool m_rasterize_stroked_text = false;
    /// For output that shows all text in full, unless it is in the picture: some pages need one only to cut text off.
    bool m_joins_cut_text = false;
    bool m_flatten_paths = false;
    bool m_flatten_images = false;
    /// All of these: nothing but plain text stays beside the picture.
    void SetSimple(bool is_simple) {
        m_check_text_patterns = m_check_type3_text = m_flatten_paths = m_flatten_images = is_simple;
    }
    /// Weighs images as large as the output will have them.
    bool m_output_image_cost = false;
    /// A picture that would have less isn't made only because the page's drawings take more room or time.
    double m_least_dpi = 0;

    // The picture.

    uint32_t m_dpi = 96;
    uint64_t m_max_image_pixels = UINT64_MAX;
    std::string m_image_encoding = "Flate";  ///< the name of an encoder, as in the hints for `Image::Create`
    int m_jpeg_quality = -1;                 ///< -1: the encoder's own
    bool m_render_rotated = false;           ///< as the page is displayed
    /// For a copy that is only converted: a picture with gaps is better than none. Otherwise a page that can't be drawn
    /// whole stays as it is.
    bool m_accepts_gaps = false;

    // The text.

    /// Finds the text that only drawing shows to be covered or cut. Off: draws the whole page for it.
    bool m_analyse_regions = true;
    bool m_keep_text_invisible = false;  ///< text in the picture can still be searched and selected
    /// So can, without `m_check_type3_text` too, text that is in the picture for another reason than its group.
    bool m_keep_all_text_invisible = false;
    bool m_keep_color_spaces = false;

    /// Gets every page that was processed, flattened or not.
    std::vector<SDF::Obj*>* m_pages_out = nullptr;
};

}  // namespace vnx::PDF
