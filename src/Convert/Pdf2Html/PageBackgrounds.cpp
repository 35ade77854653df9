#include "Convert/Pdf2Html/PageBackgrounds.h"

#include "Filters/FilterWriter.h"
#include "Filters/MemoryFilter.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/PDFDraw.h"
#include "SDF/ObjSet.h"

namespace vnx::pdf2html {

std::optional<PDF::OCG::Context> GetInitialLayers(const PDF::PDFDoc& doc) {
    if (!doc.HasOC() || !doc.GetOCGConfig().GetSDFObj())
        return std::nullopt;
    return PDF::OCG::Context(doc.GetOCGConfig());
}

PageBackgrounds::Picture PageBackgrounds::Make(int page_num) {
    const PDF::Page page = m_doc.GetPage(page_num);
    const PDF::RasterSize size =
        PDF::ComputeRasterSize(page.GetPageWidth(), page.GetPageHeight(), m_options.dpi, m_options.images.max_pixels);
    PDF::PDFDraw draw;
    draw.SetImageSize(size.width, size.height, false);
    draw.SetDrawAnnotations(false);
    std::optional<PDF::OCG::Context> layers = GetInitialLayers(m_doc);
    draw.SetOCGContext(layers ? &*layers : nullptr);
    SDF::ObjSet objects;
    SDF::Obj* hints = nullptr;
    if (m_options.images.jpeg_quality >= 0) {
        hints = objects.CreateDict();
        hints->PutNumber("Quality", m_options.images.jpeg_quality);
    }

    Filters::MemoryFilter file;
    Filters::FilterWriter writer(file);
    draw.Export(page, writer, m_options.images.prefers_jpeg ? "JPEG" : "PNG", hints);
    writer.Flush();
    const auto bytes = file.GetData();
    return {
        {bytes.begin(), bytes.end()},
        page.GetCropBox(), true
    };
}

}  // namespace vnx::pdf2html
