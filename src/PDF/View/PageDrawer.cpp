#include "PDF/View/PageDrawer.h"

#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/IPDFElementReader.h"
#include "PDF/PDFDoc.h"
#include "PDF/Render/RasterizerBase.h"

namespace vnx::PDF {

PageDrawer::PageDrawer()
    : mp_rasterizer(RasterizerBase::Create(PDFRasterizer::e_BuiltIn)), mp_first_reader(ElementReaderImpl::Create()) {}

PageDrawer::~PageDrawer() = default;

void PageDrawer::SetRasterizerType(PDFRasterizer::Type type) { mp_rasterizer = RasterizerBase::Create(type); }

void PageDrawer::SetDoc(SDF::SDFDoc* doc) {
    mp_first_reader = ElementReaderImpl::Create();
    mp_recording_reader = doc ? ElementReaderImpl::CreateForDoc(*doc) : nullptr;
    m_drawn_pages.clear();
    mp_rasterizer.load()->ReleaseMemory();
}

void PageDrawer::DrawPage(const RenderPass& pass, const PagePlacement& placement, ViewBuffer& buffer,
                          const Common::CancelFlag& is_cancelled) {
    const PageIterator page = pass.doc->PageFind(placement.page_num);
    if (page == pass.doc->PageEnd() || !page->IsValid())
        return;
    IPDFElementReader& reader = m_drawn_pages.contains(placement.page_num) ? *mp_recording_reader : *mp_first_reader;
    const std::shared_ptr<RasterizerBase> rasterizer = mp_rasterizer;
    rasterizer->CopyOptionsFrom(pass.options);
    const PixelBox paper = pass.GetPaper(placement);
    const Common::Matrix2D matrix = pass.GetMatrix(placement);
    for (const PixelBox& part : pass.area.GetBoxes()) {
        const PixelBox box = part.Intersection(paper);
        if (box.IsEmpty())
            continue;
        // The rasterizer gets a buffer of just these pixels. What it asks of the page reaches a little farther, so that
        // nothing is cut there but by the buffer's edge.
        const PixelBuffer pixels = buffer.GetPixels();
        Common::Matrix2D to_part = matrix;
        to_part.Translate(-box.x1, -box.y1);
        const CommonRect clip = CommonRect(-1, -1, box.Width() + 1, box.Height() + 1);
        rasterizer->SetTransparencyGridOrigin(pass.look.grid_x - box.x1, pass.look.grid_y - box.y1);
        rasterizer->Rasterize({
            .reader = reader,
            .page = *page,
            .job = {.target = {pixels.At(box.x1, box.y1), pixels.stride, {0, 0, box.Width(), box.Height()}, 4},
                    .device_mtx = to_part,
                    .cancel = &is_cancelled},
            .clip = clip.GetTransformedBBox(to_part.Inverse())
        });
    }
    if (!is_cancelled)
        m_drawn_pages.insert(placement.page_num);
}

void PageDrawer::UpdateOutput() { mp_rasterizer.load()->UpdateOutputBuffer(false); }

}  // namespace vnx::PDF
