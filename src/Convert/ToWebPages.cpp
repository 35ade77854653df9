// Web pages and e-books.

#include "Common/Exception.h"
#include "Convert/Convert.h"
#include "Convert/LostAnnots.h"
#include "Convert/OutputOptions.h"
#include "Convert/Pdf2Html/Epub/EpubConverter.h"
#include "Convert/Pdf2Html/Reflow/WebPageReflowConverter.h"
#include "Convert/Pdf2Html/WebPageConverter.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

using convert_detail::NoteLostComments, convert_detail::NoteLostLinks;

void Convert::ToHtml(PDFDoc& in_pdfdoc, const UString& output_path, const SDF::Obj* options) {
    const SDF::Obj* reflow = options ? options->FindObj("REFLOW") : nullptr;
    Common::TranslateExceptions([&] {
        const pdf2html::HtmlOptions settings = convert_detail::ReadHtmlOptions(options);
        if (reflow && reflow->GetBool()) {
            pdf2html::WebPageReflowConverter(in_pdfdoc, output_path, settings).Convert();
            NoteLostLinks(in_pdfdoc, {});
        } else {
            pdf2html::WebPageConverter(in_pdfdoc, output_path, settings).Convert();
            NoteLostLinks(in_pdfdoc, {Action::e_URI, Action::e_GoTo});
        }
        NoteLostComments(in_pdfdoc);
    });
}

void Convert::ToEpub(PDFDoc& in_pdfdoc, const UString& output_path, const SDF::Obj* html_options,
                     const SDF::Obj* epub_options) {
    Common::TranslateExceptions([&] {
        pdf2html::EpubConverter(in_pdfdoc, output_path, convert_detail::ReadHtmlOptions(html_options),
                                convert_detail::ReadEpubOptions(epub_options))
            .Convert();
        NoteLostLinks(in_pdfdoc, {Action::e_URI, Action::e_GoTo});
        NoteLostComments(in_pdfdoc);
    });
}

}  // namespace vnx::PDF
