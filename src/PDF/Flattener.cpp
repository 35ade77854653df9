#include "PDF/Flattener.h"

#include "Common/Exception.h"
#include "PDF/Flatten/FlattenerImpl.h"
#include "PDF/PDFDoc.h"
#include "PDF/Pages/ResourceUsageScanner.h"

namespace vnx::PDF {

void Flattener::Process(PDFDoc& doc, FlattenMode mode) const { Process(doc.GetSDFDoc(), nullptr, mode); }

void Flattener::Process(const Page& page, FlattenMode mode) const {
    VNX_CHECK(page.IsValid() && page.GetSDFObj()->GetDoc(), "The page is not valid");
    Process(*page.GetSDFObj()->GetDoc(), page.GetSDFObj(), mode);
}

void Flattener::Process(SDF::SDFDoc& doc, const SDF::Obj* page, FlattenMode mode) const {
    VNX_CHECK(m_dpi > 0, "DPI must be larger than 0.");
    FlattenerImpl flattener(doc);
    if (m_has_max_image_pixels)
        flattener.m_max_image_pixels = m_max_image_pixels;
    flattener.m_dpi = m_dpi;
    flattener.SetSimple(mode == e_simple);
    flattener.m_keep_text_invisible = flattener.m_keep_all_text_invisible = true;
    flattener.SetImageCompression(m_prefer_jpg ? FlattenerImpl::e_jpeg : FlattenerImpl::e_flate);
    flattener.m_jpeg_quality = m_jpg_quality;
    flattener.SetThreshold(m_threshold);
    flattener.GetRasterizer().SetPathHinting(m_path_hinting);

    flattener.Prepare();
    flattener.SetPage(page);
    while (flattener.ProcessNextPage()) {
    }
    EraseUnusedInheritedResources(doc);
}

}  // namespace vnx::PDF
