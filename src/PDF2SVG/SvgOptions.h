#pragma once

#include <cstdint>

namespace vnx::pdf2svg {

/// How pages are written as SVG.
struct PageOptions {
    bool embed_images = false;  ///< EMBEDIMAGES: into the pages, rather than files of their own
    bool write_fonts = true;    ///< the opposite of NOFONTS: without, viewers show the text with fonts of their own
    bool unicode = true;        ///< the opposite of NOUNICODE: text as the document says that it reads
    bool individual_character_placement = false;  ///< INDIVIDUALCHARPLACEMENT: an element for each character
    bool character_placement = true;  ///< the opposite of REMOVECHARPLACEMENT: a place for each, not for each run
    bool svg_fonts = false;           ///< SVGFONTS, which no current browser shows, in place of OpenType fonts
    bool embed_fonts = false;         ///< EMBEDFONTS: into each page, with what that uses
    bool compress = false;            ///< SVGZ
    bool omit_dtd = false;            ///< OMITDTD
    bool annotations = true;          ///< the opposite of NOANNOTS

    // For shadings that have to become pictures.
    uint32_t dpi = 150;
    uint64_t max_image_pixels = 2'000'000;
};

}  // namespace vnx::pdf2svg
