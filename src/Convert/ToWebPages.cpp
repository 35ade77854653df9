// Web pages and e-books.

#include <cmath>

#include "Common/Exception.h"
#include "Convert/Convert.h"
#include "Convert/LostAnnots.h"
#include "Convert/Pdf2Html/Epub/EpubConverter.h"
#include "Convert/Pdf2Html/Reflow/WebPageReflowConverter.h"
#include "Convert/Pdf2Html/WebPageConverter.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

using convert_detail::NoteLostLinks;

namespace {

void Check(const HTMLOutputOptions& options) {
    VNX_CHECK(options.images.jpeg_quality >= -1 && options.images.jpeg_quality <= 100,
              "Invalid compression quality. Range is 0..100.");
    VNX_CHECK(options.dpi >= 1, "Invalid resolution.");
    VNX_CHECK(options.scale > 0 && std::isfinite(options.scale), "Invalid scale.");
}

}  // namespace

void Convert::ToHtml(PDFDoc& in_pdfdoc, const UString& output_path, const HTMLOutputOptions& options) {
    Common::TranslateExceptions([&] {
        VNX_CHECK(in_pdfdoc.GetPageCount() > 0, "There is no page to convert.");
        Check(options);
        if (options.reflow) {
            pdf2html::WebPageReflowConverter(in_pdfdoc, output_path, options).Convert();
            NoteLostLinks(in_pdfdoc, {});
        } else {
            pdf2html::WebPageConverter(in_pdfdoc, output_path, options).Convert();
            NoteLostLinks(in_pdfdoc, {Action::e_URI, Action::e_GoTo});
        }
    });
}

void Convert::ToEpub(PDFDoc& in_pdfdoc, const UString& output_path, const HTMLOutputOptions& html_options,
                     const EPUBOutputOptions& epub_options) {
    Common::TranslateExceptions([&] {
        VNX_CHECK(in_pdfdoc.GetPageCount() > 0, "There is no page to convert.");
        Check(html_options);
        pdf2html::EpubConverter(in_pdfdoc, output_path, html_options, epub_options).Convert();
        NoteLostLinks(in_pdfdoc, {Action::e_URI, Action::e_GoTo});
    });
}

}  // namespace vnx::PDF
