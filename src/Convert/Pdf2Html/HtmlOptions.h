#pragma once

#include "Markup/ResourceTracker.h"

namespace vnx::pdf2html {

/// Each has the key of the option dictionary that sets it.
struct HtmlOptions {
    ResourceTracker::ImageOptions images;  ///< PREFER_JPEG, JPEG_QUALITY, MAX_IMAGE_PIXELS
    uint32_t dpi = 150;                    ///< DPI, of the pictures behind the text
    double scale = 1;                      ///< SCALE; at 1 a point is a pixel
    bool external_links = false;           ///< EXTERNAL_LINKS, also for addresses that are only text
    bool internal_links = false;           ///< INTERNAL_LINKS
    bool simplify_text = false;            ///< SIMPLIFY_TEXT: fewer elements, with less exact places
};

struct EpubOptions {
    bool is_expanded = false;   ///< EPUB_EXPANDED: a folder in place of one file
    bool reuses_cover = false;  ///< EPUB_REUSE_COVER: the first page is only the cover's picture
};

}  // namespace vnx::pdf2html
