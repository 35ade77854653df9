#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "Filters/FilterWriter.h"
#include "PDF/PDFDraw.h"
#include "SDF/SDFDoc.h"

/// The parts of a package for the web viewer that are made from a page's text and pictures.
namespace vnx::PDF {

/// The package, as far as these parts need it. One part is open at a time.
class PartWriter {
public:
    virtual Filters::FilterWriter& BeginPart(const std::string& name) = 0;
    virtual void EndPart() = 0;
    /// Tells that a finished part belongs to the page at that place in the package.
    virtual void AddResourceReference(const std::string& name, int position) = 0;

protected:
    ~PartWriter() = default;
};

struct PackageSettings {
    std::string text_folder = "Text/";
    std::string thumbnail_folder = "Thumbs/";
    uint32_t thumbnail_size = 150;  ///< of the longer side, in pixels
    bool has_jpeg_thumbnails = false;
    bool uses_embedded_thumbnails = false;  ///< where a page has one; it is always written as PNG
    bool flattens_annotations = false;
    PDFDraw::OverprintPreviewMode overprint = PDFDraw::e_op_off;
};

/// `position`: the page's place in the package, from 1. False, and nothing is written, for a page that is not valid.
VNX_API bool WriteTextData(PartWriter& package, const PackageSettings& settings, const Page& page, int position);

VNX_API void WriteThumbnail(PartWriter& package, const PackageSettings& settings, const Page& page, int page_num);

/// Copies JPEG data and makes a PNG file of PNG, TIFF and JPEG XR data; of any other type it writes nothing.
/// The image is decoded in `scratch_doc`. `icc_profile` may be null.
VNX_API void WriteImageResource(Filters::FilterWriter& part, std::string_view content_type, SDF::SDFDoc& scratch_doc,
                                std::unique_ptr<Filters::Filter> data, std::unique_ptr<Filters::Filter> icc_profile);

}  // namespace vnx::PDF
