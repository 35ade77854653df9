// Web pages and e-books.

#include "Common/Exception.h"
#include "Convert/Convert.h"
#include "Convert/OutputOptions.h"
#include "Convert/Pdf2Html/Epub/EpubConverter.h"
#include "Convert/Pdf2Html/Reflow/WebPageReflowConverter.h"
#include "Convert/Pdf2Html/WebPageConverter.h"
#include "PDF/Annots/Visibility.h"
#include "PDF/OCG/InitialContext.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

/// Of all annotations, web pages show links only.
bool HasUnshownAnnotations(const PDFDoc& doc) {
    const auto layers = OCG::MakeInitialContext(doc.GetSDFDoc());
    bool has_any = false;
    for (PageIterator page = doc.PageBegin(); !has_any && page != doc.PageEnd(); ++page)
        for (size_t i = 0; !has_any && i < page->GetNumAnnots(); ++i)
            SDF::SurviveDamage([&] {
                const Annot annot(page->GetAnnot(i));
                const Annot::Type type = annot.GetType();
                has_any = type != Annot::e_Link && type != Annot::e_Popup && Annots::IsShown(annot, layers.get());
            });
    return has_any;
}

void NoteUnshownAnnotations(const PDFDoc& doc) {
    if (HasUnshownAnnotations(doc))
        SDF::NoteDamage(doc.GetSDFDoc(), {.message = "Comments and form fields are left out: web pages show none"});
}

}  // namespace

void Convert::ToHtml(PDFDoc& in_pdfdoc, const UString& output_path, const SDF::Obj* options) {
    const SDF::Obj* reflow = options ? options->FindObj("REFLOW") : nullptr;
    Common::TranslateExceptions([&] {
        const pdf2html::HtmlOptions settings = convert_detail::ReadHtmlOptions(options);
        if (reflow && reflow->GetBool())
            pdf2html::WebPageReflowConverter(in_pdfdoc, output_path, settings).Convert();
        else
            pdf2html::WebPageConverter(in_pdfdoc, output_path, settings).Convert();
        NoteUnshownAnnotations(in_pdfdoc);
    });
}

void Convert::ToEpub(PDFDoc& in_pdfdoc, const UString& output_path, const SDF::Obj* html_options,
                     const SDF::Obj* epub_options) {
    Common::TranslateExceptions([&] {
        pdf2html::EpubConverter(in_pdfdoc, output_path, convert_detail::ReadHtmlOptions(html_options),
                                convert_detail::ReadEpubOptions(epub_options))
            .Convert();
        NoteUnshownAnnotations(in_pdfdoc);
    });
}

}  // namespace vnx::PDF
