#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "Convert/Pdf2Html/HtmlOptions.h"
#include "PDF/Page.h"
#include "PDF/RasterizerOptions.h"
#include "PDF2SVG/SvgOptions.h"

namespace vnx::SDF {
class Obj;
}

// The settings of the conversions, as dictionaries bring them: booleans, numbers and names, each under the key that
// stands beside the setting. A missing key, and a name that isn't listed, leave the default; a number beyond what the
// setting can hold becomes the nearest that it can; a value of another kind throws.

namespace vnx::PDF::convert_detail {

/// How pages are simplified before they are written.
struct FlattenOptions {
    enum Content : uint32_t { e_off, e_fast, e_simple };
    enum Threshold : uint32_t { e_very_strict, e_strict, e_default, e_keep_most, e_keep_all };

    uint32_t dpi = 150;                   ///< DPI
    uint64_t max_image_pixels = 2000000;  ///< MAX_IMAGE_PIXELS
    Content content = e_fast;             ///< FLATTEN_CONTENT: "OFF", "FAST", "SIMPLE", or a boolean
    Threshold threshold =
        e_default;  ///< FLATTEN_THRESHOLD: "VERY_STRICT", "STRICT", "DEFAULT", "KEEP_MOST", "KEEP_ALL"
};

/// For XPS files and for packages for the web viewer.
struct XpsOptions {
    enum AnnotationOutput : uint32_t { e_flatten, e_internal, e_external };

    FlattenOptions flatten;
    uint32_t element_limit = 30000;                   ///< ELEMENTLIMIT
    bool render = true;                               ///< RENDER
    bool print_mode = false;                          ///< PRINTMODE
    bool thicken_lines = true;                        ///< THICKENLINES
    bool thumbnails = true;                           ///< the opposite of NOTHUMBS
    bool open_xps = false;                            ///< OPENXPS
    bool opacity_mask_workaround = false;             ///< MASKRENDER
    bool is_pdf_prime = false;                        ///< ISPDFPRIME
    uint32_t thumbnail_size = 400;                    ///< THUMB_SIZE
    bool prefer_jpeg = true;                          ///< PREFER_JPEG
    uint32_t jpeg_quality = UINT32_MAX;               ///< JPEG_QUALITY; this or -1: the writer's own
    bool remove_rotated_text = false;                 ///< REMOVE_ROTATED_TEXT
    bool url_links = false;                           ///< URL_LINKS
    AnnotationOutput annotation_output = e_internal;  ///< ANNOTATION_OUTPUT: "FLATTEN", "INTERNAL", "EXTERNAL"
    bool external_parts = false;                      ///< EXTERNAL_PARTS
    std::string encryption_password;                  ///< ENCRYPT_PASSWORD
    RasterizerOptions::OverprintPreviewMode overprint =
        RasterizerOptions::e_op_pdfx_on;  ///< OVERPRINT_MODE: "OFF", "ON", "PDFX"
};

/// Here a boolean setting passes over values of another kind.
struct SvgOptions : pdf2svg::PageOptions {
    FlattenOptions flatten;
    bool thumbnails = true;         ///< the opposite of NOTHUMBS
    bool xml_index = true;          ///< the opposite of NOXMLDOC
    uint32_t thumbnail_size = 400;  ///< THUMB_SIZE
};

struct TiffOptions {
    Page::Box box = Page::e_crop;     ///< BOX: "media", "crop", "bleed", "trim", "art"
    Page::Rotate rotate = Page::e_0;  ///< ROTATE: "0", "90", "180", "270"
    std::string pages = "-";          ///< PAGES, as ParsePages takes them
    RasterizerOptions::OverprintPreviewMode overprint =
        RasterizerOptions::e_op_pdfx_on;  ///< OVERPRINT: "off", "on", "pdfx"
    bool dither = false;                  ///< DITHER
    bool gray = false;                    ///< GRAY
    bool mono = false;                    ///< MONO
    bool annotations = true;              ///< ANNOTS
    bool smooth = true;                   ///< SMOOTH
    bool print_mode = false;              ///< PRINTMODE
    bool palettized = false;              ///< PALETTIZED
    double dpi = 92;                      ///< DPI
    double gamma = 0;                     ///< GAMMA; counts between 0 and 4
    int width = 0;                        ///< HRES, in pixels; 0: none
    int height = 0;                       ///< VRES
    std::optional<Rect> clip;             ///< CLIP_X1, CLIP_Y1, CLIP_X2, CLIP_Y2, in page space
};

// Null stands for an empty dictionary.

pdf2html::HtmlOptions ReadHtmlOptions(const SDF::Obj* options);
pdf2html::EpubOptions ReadEpubOptions(const SDF::Obj* options);
XpsOptions ReadXpsOptions(const SDF::Obj* options);
SvgOptions ReadSvgOptions(const SDF::Obj* options);
TiffOptions ReadTiffOptions(const SDF::Obj* options);

}  // namespace vnx::PDF::convert_detail
