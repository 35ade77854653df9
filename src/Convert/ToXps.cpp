#include "Common/Exception.h"
#include "Convert/Convert.h"
#include "Convert/LostAnnots.h"
#include "PDF/Pages/PageImporter.h"
#include "PDF/Text/LinkifyPDF.h"
#include "PDF2XPS/PDF2XPS.h"
#include "SDF/DamageRelay.h"

namespace vnx::PDF {

void Convert::ToXps(PDFDoc& in_pdfdoc, const UString& in_filename, const XPSOutputOptions& options) {
    Common::TranslateExceptions([&] {
        VNX_CHECK(in_pdfdoc.GetPageCount() > 0, "There is no page to convert.");
        PDFDoc copy = CopyForConversion(in_pdfdoc);
        if (options.url_links)
            LinkifyPDF(copy).CreateLinkAnnots();
        xps::WriteContext context;
        context.is_open_xps = options.open_xps;
        const pdf2xps::PageOptions page_options{.dpi = options.dpi,
                                                .render = options.render,
                                                .print_mode = options.print_mode,
                                                .thicken_lines = options.thicken_lines,
                                                .overprint = options.overprint};

        pdf2xps::WritePackageFile(in_filename, [&](pdf2xps::PackageWriter& package) {
            PDF2XPS converter(copy, page_options, context, package);
            for (PageIterator page = copy.PageBegin(); page != copy.PageEnd(); ++page)
                converter.ProcessPage(copy.GetPage(page.GetPageNumber()));
            return converter.WriteDocumentParts(in_pdfdoc);
        });
        SDF::DamageRelay(copy.GetSDFDoc(), in_pdfdoc.GetSDFDoc()).PassOn();
        convert_detail::NoteLostLinks(in_pdfdoc, {Action::e_URI, Action::e_GoTo});
    });
}

}  // namespace vnx::PDF
