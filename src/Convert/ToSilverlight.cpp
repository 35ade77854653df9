#include <algorithm>

#include "Common/Exception.h"
#include "Convert/Convert.h"
#include "Convert/OutputOptions.h"
#include "Silverlight/SilverlightStream.h"

namespace vnx::PDF {

using silverlight::SilverOptions;

namespace {

SilverOptions ReadOptions(const SDF::Obj* dict) {
    const convert_detail::XpsOptions options = convert_detail::ReadXpsOptions(dict);
    return {
        .page = {.dpi = options.flatten.dpi,
                 .max_image_pixels =
                     std::min(options.flatten.max_image_pixels, pdf2xps::PageOptions().max_image_pixels),
                 .render = options.render,
                 .element_limit = options.element_limit,
                 .avoid_masks = options.opacity_mask_workaround,
                 .prefer_jpeg = options.prefer_jpeg,
                 .jpeg_quality = static_cast<int>(options.jpeg_quality),
                 .remove_rotated_text = options.remove_rotated_text,
                 .print_mode = options.print_mode,
                 .thicken_lines = options.thicken_lines,
                 .overprint = options.overprint},
        .flattening = static_cast<SilverOptions::Flattening>(options.flatten.content),
        .flatten_threshold = static_cast<int>(options.flatten.threshold),
        .annotations = static_cast<SilverOptions::AnnotationOutput>(options.annotation_output),
        .is_prepared = options.is_pdf_prime,
        .finds_links = options.url_links,
        .thumbnails = options.thumbnails,
        .thumbnail_size = options.thumbnail_size,
        .password = options.encryption_password,
    };
}

bool AsksForFolder(const SDF::Obj* options) { return convert_detail::ReadXpsOptions(options).external_parts; }

SilverOptions ReadStreamOptions(const SDF::Obj* options) {
    VNX_CHECK(!AsksForFolder(options), "A stream can't have parts of its own (EXTERNAL_PARTS).");
    return ReadOptions(options);
}

}  // namespace

void Convert::ToSilverlight(PDFDoc& in_pdfdoc, const UString& out_filename, const SDF::Obj* options) {
    Common::TranslateExceptions([&] {
        silverlight::SilverConverter::Convert(in_pdfdoc, out_filename, ReadOptions(options), AsksForFolder(options));
    });
}

void Convert::ToSilverlight(const UString& in_filename, const UString& out_filename, const SDF::Obj* options) {
    ToSilverlight(*GetPDFDocFromFilename(in_filename), out_filename, options);
}

std::unique_ptr<Filters::Filter> Convert::ToSilverlight(PDFDoc& in_pdfdoc, const SDF::Obj* options) {
    return std::make_unique<silverlight::SilverlightStream>(in_pdfdoc, ReadStreamOptions(options));
}

std::unique_ptr<Filters::Filter> Convert::ToSilverlight(const UString& in_filename, const SDF::Obj* options) {
    return std::make_unique<silverlight::SilverlightStream>(GetPDFDocFromFilename(in_filename),
                                                            ReadStreamOptions(options));
}

}  // namespace vnx::PDF
