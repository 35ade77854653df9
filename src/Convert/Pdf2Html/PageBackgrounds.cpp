#include "Convert/Pdf2Html/PageBackgrounds.h"

#include "Filters/FilterReader.h"
#include "Filters/FilterWriter.h"
#include "Filters/WriteToMemory.h"
#include "PDF/Content/ContentWalker.h"
#include "PDF/ElementReader.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/OCG/InitialContext.h"
#include "PDF/PDFDraw.h"
#include "SDF/Damage.h"
#include "SDF/ObjSet.h"

namespace vnx::pdf2html {
namespace {

/// Looks for anything but text.
class GraphicsFinder final : public PDF::ContentVisitor {
public:
    bool HasFound() const { return m_has_found; }

private:
    void Visit(PDF::ContentWalker& walker, PDF::Element& element) override {
        if (element.GetType() != PDF::Element::e_text && ElementMarksPage(element)) {
            m_has_found = true;
            walker.Stop();
        }
    }
    void OnDamage(PDF::ContentWalker&, const Common::Exception&, const PDF::Element*) override { m_has_found = true; }

    bool m_has_found = false;
};

bool ShowsOnlyText(const PDF::Page& page) {
    GraphicsFinder finder;
    const bool is_readable = SDF::SurviveDamage([&] {
        PDF::ElementReader reader;
        reader.Begin(page);
        PDF::ContentWalker(reader, finder).Walk();
    });
    return is_readable && !finder.HasFound();
}

}  // namespace

PageBackgrounds::PageBackgrounds(PDF::PDFDoc& doc, const PDF::HTMLOutputOptions& options)
    : m_doc(doc), m_options(options), m_flattener(doc.GetSDFDoc()), m_page(doc.PageBegin()) {
    m_flattener.SetSimple(true);
    m_flattener.m_rasterize_stroked_text = true;
    m_flattener.m_joins_cut_text = true;
    m_flattener.m_dpi = options.dpi;
    m_flattener.m_max_image_pixels = options.images.max_pixels;
    m_flattener.SetImageCompression(options.images.prefers_jpeg ? PDF::FlattenerImpl::e_jpeg
                                                                : PDF::FlattenerImpl::e_png);
    m_flattener.m_jpeg_quality = options.images.jpeg_quality;
    m_flattener.m_render_rotated = true;
    m_flattener.m_accepts_gaps = true;
    m_flattener.m_keep_text_invisible = true;
    m_flattener.Prepare();
    // Only now, or text that overprints would join the picture.
    m_flattener.GetRasterizer().SetOverprint(PDF::RasterizerOptions::e_op_pdfx_on);
}

std::optional<PageBackgrounds::Picture> PageBackgrounds::Make(int page_num) {
    for (; m_page.GetPageNumber() > 0 && m_page.GetPageNumber() <= page_num; ++m_page) {
        m_flattener.QueuePage(m_page);
        m_flattener.ProcessNextPage();
    }
    for (const PDF::RasterRecord& record : m_flattener.GetPageRecords(page_num)) {
        Picture picture{Filters::ReadAll(*record.image->GetRawStream(true)), record.region, false};
        record.image->SetStreamData(nullptr, 0);  // nobody draws this page any more
        return picture;
    }
    const PDF::Page page = m_doc.GetPage(page_num);
    if (ShowsOnlyText(page))
        return std::nullopt;
    return Draw(page);
}

PageBackgrounds::Picture PageBackgrounds::Draw(const PDF::Page& page) const {
    const PDF::RasterSize size =
        PDF::ComputeRasterSize(page.GetPageWidth(), page.GetPageHeight(), m_options.dpi, m_options.images.max_pixels);
    PDF::PDFDraw draw;
    draw.SetImageSize(size.width, size.height, false);
    draw.SetDrawAnnotations(false);
    const auto layers = PDF::OCG::MakeInitialContext(m_doc.GetSDFDoc());
    draw.SetOCGContext(layers.get());
    SDF::ObjSet objects;
    SDF::Obj* hints = nullptr;
    if (m_options.images.jpeg_quality >= 0) {
        hints = objects.CreateDict();
        hints->PutNumber("Quality", m_options.images.jpeg_quality);
    }

    const auto draw_page = [&](Filters::FilterWriter& file) {
        draw.Export(page, file, m_options.images.prefers_jpeg ? "JPEG" : "PNG", hints);
    };
    return {Filters::WriteToMemory(draw_page), page.GetCropBox(), true};
}

}  // namespace vnx::pdf2html
