#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "PDF/PDFDoc.h"
#include "PDF2XPS/PageOptions.h"

namespace vnx::silverlight {

/// How a document becomes a package for the web viewer.
struct SilverOptions {
    enum Flattening { e_off, e_fast, e_simple };
    enum AnnotationOutput {
        e_drawn,     ///< as part of the pages; only links are apart
        e_internal,  ///< in the package, apart from the pages
        e_external,  ///< the viewer gets them from elsewhere, but for links
    };

    pdf2xps::PageOptions page = {
        .dpi = 150, .max_image_pixels = 2'000'000, .element_limit = 30'000, .prefer_jpeg = true, .thicken_lines = true};
    Flattening flattening = e_fast;
    int flatten_threshold = 2;  ///< a `PDF::Flattener::Threshold`
    AnnotationOutput annotations = e_internal;
    /// Somebody has made the document small and simple already: nothing is flattened or recompressed, and pages have
    /// the thumbnails that come with them.
    bool is_prepared = false;
    bool finds_links = false;  ///< web addresses in the text become links
    bool thumbnails = true;
    uint32_t thumbnail_size = 400;  ///< of the longer side, in pixels
    std::string password;           ///< encrypts the package; empty for none
    /// Is asked to open a document that takes a password, and answers whether it did.
    std::function<bool(PDF::PDFDoc& doc)> open_document;

    /// The thumbnails that come with pages are written as PNG files.
    bool HasJpegThumbnails() const { return page.prefer_jpeg && !is_prepared; }
};

}  // namespace vnx::silverlight
