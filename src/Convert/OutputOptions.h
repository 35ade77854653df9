#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Markup/ImageOptions.h"
#include "PDF/Flattener.h"
#include "PDF/Page.h"
#include "PDF/RasterizerOptions.h"
#include "PDF2SVG/SvgOptions.h"

// What the functions of `Convert` heed: `Convert::ToXps(doc, name, {.dpi = 300, .open_xps = true})`. `SVGOutputOptions`
// stand in PDF2SVG/SvgOptions.h.
//
// A dictionary sets the same, under the key that stands beside each setting: booleans, numbers, and names ("quoted"
// here). A missing key, and a name that isn't listed, leave the default; a number beyond what the setting can hold
// becomes the nearest that it can; a value of another kind throws, but for switches of SVG, which it leaves alone.

namespace vnx::PDF {

struct XPSOutputOptions {
    uint32_t dpi = 150;         ///< DPI, of what has to become a picture
    bool open_xps = false;      ///< OPENXPS
    bool render = true;         ///< RENDER: what XPS can't show becomes a picture
    bool print_mode = false;    ///< PRINTMODE: comments as they are printed
    bool thicken_lines = true;  ///< THICKENLINES: to about a pixel
    bool url_links = false;     ///< URL_LINKS: web addresses in the text become links
    RasterizerOptions::OverprintPreviewMode overprint =
        RasterizerOptions::e_op_pdfx_on;  ///< OVERPRINT_MODE: "OFF", "ON", "PDFX"
};

/// For packages for the web viewer.
struct ZBVOutputOptions {
    enum AnnotationOutput : uint32_t { e_flatten, e_internal, e_external };

    uint32_t dpi = 150;                     ///< DPI
    uint64_t max_image_pixels = 2'000'000;  ///< MAX_IMAGE_PIXELS; it wins over `dpi`, from A4 at 150 on
    bool render = true;                     ///< RENDER
    uint32_t element_limit = 30'000;        ///< ELEMENTLIMIT: a page with more becomes a picture
    bool opacity_mask_workaround = false;   ///< MASKRENDER: a page that takes opacity masks becomes a picture
    bool prefer_jpeg = true;                ///< PREFER_JPEG
    int jpeg_quality = -1;                  ///< JPEG_QUALITY; -1: the encoder's own
    bool remove_rotated_text = false;       ///< REMOVE_ROTATED_TEXT: it is drawn as paths
    bool print_mode = false;                ///< PRINTMODE
    bool thicken_lines = true;              ///< THICKENLINES
    bool url_links = false;                 ///< URL_LINKS
    RasterizerOptions::OverprintPreviewMode overprint =
        RasterizerOptions::e_op_pdfx_on;  ///< OVERPRINT_MODE: "OFF", "ON", "PDFX"
    /// FLATTEN_CONTENT: "OFF" (none), "FAST", "SIMPLE", or a boolean: how pages are simplified first
    std::optional<Flattener::FlattenMode> flatten_content = Flattener::e_fast;
    /// FLATTEN_THRESHOLD: "VERY_STRICT", "STRICT", "DEFAULT", "KEEP_MOST", "KEEP_ALL"
    Flattener::Threshold flatten_threshold = Flattener::e_default;
    bool thumbnails = true;                           ///< the opposite of NOTHUMBS
    uint32_t thumbnail_size = 400;                    ///< THUMB_SIZE
    AnnotationOutput annotation_output = e_internal;  ///< ANNOTATION_OUTPUT: "FLATTEN", "INTERNAL", "EXTERNAL"
    bool external_parts = false;                      ///< EXTERNAL_PARTS: a folder of parts in place of one file
    /// ENCRYPT_PASSWORD: it keeps honest people out, and nobody else. It is no encryption.
    std::string encryption_password;
    /// ISPDFPRIME: the document is small and simple already, and nothing in it is flattened or compressed anew.
    bool is_pdf_prime = false;
};

struct HTMLOutputOptions {
    /// REFLOW: flowing text in one page, that of a scan below its picture. It passes over all that follows but
    /// `images`.
    bool reflow = false;
    ImageOptions images;
    uint32_t dpi = 150;           ///< DPI, of the pictures behind the text
    double scale = 1;             ///< SCALE; at 1 a point is a pixel
    bool external_links = false;  ///< EXTERNAL_LINKS, also for addresses that are only text
    bool internal_links = false;  ///< INTERNAL_LINKS
    bool simplify_text = false;   ///< SIMPLIFY_TEXT: fewer elements, with less exact places
};

struct EPUBOutputOptions {
    bool is_expanded = false;   ///< EPUB_EXPANDED: a folder in place of one file
    bool reuses_cover = false;  ///< EPUB_REUSE_COVER: the first page is only the cover's picture
};

struct TiffOutputOptions {
    Page::Box box = Page::e_crop;     ///< BOX: "media", "crop", "bleed", "trim", "art"
    Page::Rotate rotate = Page::e_0;  ///< ROTATE: "0", "90", "180", "270"
    std::string pages = "-";          ///< PAGES: "1-3,7", "odd", "even"; all of them
    RasterizerOptions::OverprintPreviewMode overprint =
        RasterizerOptions::e_op_pdfx_on;  ///< OVERPRINT: "off", "on", "pdfx"
    bool cmyk = false;                    ///< CMYK, for printers; gray, mono and palettized win over it. Blue prints
                                          ///< violet unless `Corvix::SetColorManagement` was called
    bool dither = false;                  ///< DITHER, for mono and palettized
    bool gray = false;                    ///< GRAY
    bool mono = false;                    ///< MONO
    bool annotations = true;              ///< ANNOTS
    bool smooth = true;                   ///< SMOOTH: images that are turned, or have /Interpolate
    bool print_mode = false;              ///< PRINTMODE
    bool transparent_page = false;        ///< TRANSPARENT_PAGE: no paper beneath; RGB alone can do it
    bool palettized = false;              ///< PALETTIZED
    double dpi = 92;                      ///< DPI
    double gamma = 0;                     ///< GAMMA; counts between 0 and 4
    int width = 0;             ///< HRES, in pixels; 0: by the page's proportions before `rotate`, or else by `dpi`
    int height = 0;            ///< VRES
    std::optional<Rect> clip;  ///< CLIP_X1, CLIP_Y1, CLIP_X2, CLIP_Y2, in page space
};

}  // namespace vnx::PDF
