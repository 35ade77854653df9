#pragma once

#include <cstdint>

#include "PDF/RasterizerOptions.h"

namespace vnx::pdf2xps {

/// How pages are written as markup for XPS and for the web viewer. What only concerns the markup's form stands in the
/// `xps::WriteContext`.
struct PageOptions {
    uint32_t dpi = 96;  ///< of all that is drawn as a picture
    uint64_t max_image_pixels = 100'000'000;
    bool render = true;                ///< markup that can't show a page gets help from pictures
    uint32_t element_limit = 3000;     ///< for the web viewer: a page with more elements becomes a picture
    bool avoid_masks = false;          ///< for the web viewer: a page that takes opacity masks becomes a picture
    bool keep_font_programs = false;   ///< complete TrueType and OpenType files are written as they are
    bool prefer_jpeg = false;          ///< for pictures of whole pages
    int jpeg_quality = -1;             ///< -1: the encoder's own
    bool remove_rotated_text = false;  ///< it is drawn as paths
    bool draw_annotations = true;
    bool print_mode = false;     ///< annotations as they are printed
    bool thicken_lines = false;  ///< lines are at least about a pixel wide
    PDF::RasterizerOptions::OverprintPreviewMode overprint = PDF::RasterizerOptions::e_op_pdfx_on;
};

}  // namespace vnx::pdf2xps
