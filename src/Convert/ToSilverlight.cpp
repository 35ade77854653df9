#include <algorithm>

#include "Common/Exception.h"
#include "Convert/Convert.h"
#include "Silverlight/SilverlightStream.h"

namespace vnx::PDF {

using silverlight::SilverOptions;

namespace {

SilverOptions Translate(const ZBVOutputOptions& options) {
    SilverOptions::Flattening flattening = SilverOptions::e_off;
    if (options.flatten_content)
        flattening = options.flatten_content == Flattener::e_fast ? SilverOptions::e_fast : SilverOptions::e_simple;
    return {
        .page = {.dpi = options.dpi,
                 .max_image_pixels = std::min(options.max_image_pixels, pdf2xps::PageOptions().max_image_pixels),
                 .render = options.render,
                 .element_limit = options.element_limit,
                 .avoid_masks = options.opacity_mask_workaround,
                 .prefer_jpeg = options.prefer_jpeg,
                 .jpeg_quality = options.jpeg_quality,
                 .remove_rotated_text = options.remove_rotated_text,
                 .print_mode = options.print_mode,
                 .thicken_lines = options.thicken_lines,
                 .overprint = options.overprint},
        .flattening = flattening,
        .flatten_threshold = static_cast<int>(options.flatten_threshold),
        .annotations = static_cast<SilverOptions::AnnotationOutput>(options.annotation_output),
        .is_prepared = options.is_pdf_prime,
        .finds_links = options.url_links,
        .thumbnails = options.thumbnails,
        .thumbnail_size = options.thumbnail_size,
        .password = options.encryption_password,
    };
}

SilverOptions TranslateForStream(const ZBVOutputOptions& options) {
    VNX_CHECK(!options.external_parts, "A stream can't have parts of its own (EXTERNAL_PARTS).");
    return Translate(options);
}

}  // namespace

void Convert::ToSilverlight(PDFDoc& in_pdfdoc, const UString& out_filename, const ZBVOutputOptions& options) {
    Common::TranslateExceptions([&] {
        silverlight::SilverConverter::Convert(in_pdfdoc, out_filename, Translate(options), options.external_parts);
    });
}

void Convert::ToSilverlight(const UString& in_filename, const UString& out_filename, const ZBVOutputOptions& options) {
    ToSilverlight(*GetPDFDocFromFilename(in_filename), out_filename, options);
}

std::unique_ptr<Filters::Filter> Convert::ToSilverlight(PDFDoc& in_pdfdoc, const ZBVOutputOptions& options) {
    return std::make_unique<silverlight::SilverlightStream>(in_pdfdoc, TranslateForStream(options));
}

std::unique_ptr<Filters::Filter> Convert::ToSilverlight(const UString& in_filename, const ZBVOutputOptions& options) {
    return std::make_unique<silverlight::SilverlightStream>(GetPDFDocFromFilename(in_filename),
                                                            TranslateForStream(options));
}

}  // namespace vnx::PDF
