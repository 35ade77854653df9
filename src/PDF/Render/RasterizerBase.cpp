#include "PDF/Render/RasterizerBase.h"

#include "Common/ScopeExit.h"
#include "PDF/IPDFElementReader.h"
#include "PDF/Image/PixelConversion.h"
#include "PDF/Render/AnnotationPass.h"
#include "PDF/Render/DrawnBox.h"
#include "PDF/Render/GraphicsStateVisitor.h"
#include "PDF/Render/RenderUtilities.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {
namespace {

SDF::SDFDoc* GetDoc(const Page& page) { return page.GetSDFObj() ? page.GetSDFObj()->GetDoc() : nullptr; }

void CheckBuffer(const RasterizeRequest& request) {
    if (!request.buffer)
        return;
    VNX_CHECK(request.width > 0 && request.height > 0,
              "Both the width and the height of the rasterizer's output image have to be greater than zero.");
    VNX_CHECK(request.stride == 0 || request.stride >= int64_t{request.width} * request.num_comps,
              "Bad image dimensions");
}

std::vector<PixelRect> GetPostProcessRects(const RasterizeRequest& request) {
    PixelMargins margins{};
    if (const auto& strips = request.scroll_strips)
        margins = {strips->left, strips->top, strips->right, strips->bottom};
    CommonRect bounds;
    if (const auto& box = request.page_bounds)
        bounds = CommonRect(box->x1, box->y1, box->x2, box->y2);
    return GetPostProcessRects(request.device_mtx, request.width, request.height,
                               request.clip ? &*request.clip : nullptr, request.scroll_strips ? &margins : nullptr,
                               request.page_bounds ? &bounds : nullptr);
}

}  // namespace

void RasterizerBase::Rasterize(const RasterizeRequest& request) {
    try {
        CheckFormat(m_options, request.num_comps);
        CheckBuffer(request);
        NoteDocument(request.page);
        DrawPage(request);
    } catch (const Common::Exception& error) {
        ReportError(error.ToString().c_str());
    }
}

void RasterizerBase::CheckFormat(const Values& options, int num_comps) {
    VNX_CHECK(options.post_process_mode == e_postprocess_none || num_comps == 4,
              "Rasterizer post process modes only supported for BGRA format");
    VNX_CHECK(num_comps == 4 || num_comps == 5, "The rasterizer supports only BGRA and CMYKA format.");
}

std::optional<CommonRect> RasterizerBase::GetVisibleArea(const RasterizeRequest& request) {
    const CommonRect crop_box = request.page.GetBox(GetDrawnBox(request.page, Page::e_crop)).Normalized();
    CommonRect area = crop_box;
    if (request.clip && !area.IntersectRect(crop_box, request.clip->Normalized()))
        return std::nullopt;
    return area;
}

void RasterizerBase::DrawPage(const RasterizeRequest& request) {
    const std::optional<CommonRect> area = GetVisibleArea(request);
    if (!area)
        return;

    const bool overprint = SimulatesOverprint(request.page);
    RenderJob job = MakeJob(request);
    job.page_rect = *area;
    job.clip_rect = request.page_bounds;
    job.reuse = request.recompose_only;
    job.target_is_blank = request.is_blank;
    // RGB colours don't come back from CMYK as they were, so a picture in RGB takes that way only to show overprint.
    const bool has_inks = overprint || request.num_comps != 4;
    job.render_components = has_inks ? GetPageBlendingModel(request.page.GetSDFObj(), overprint) : request.num_comps;
    if (overprint || request.demult || job.render_components != request.num_comps || MayBlend(request))
        job.mode = RenderJob::e_own_buffer;

    request.reader.SetCancelFlag(request.cancel);
    try {
        request.reader.Begin(request.page, m_options.oc_context);
        Draw(request, job, {.simulates_overprint = overprint});
    } catch (const Common::Exception& error) {  // content that can't be read doesn't hide the annotations
        ReportError(error.ToString().c_str());
    }

    if (m_options.draw_annotations && !AnnotationPass(*this, request, *area).Run())
        return;
    PostProcess(request);
}

void RasterizerBase::NoteDocument(const Page& page) {
    SDF::SDFDoc* doc = GetDoc(page);
    if (!doc || m_document == doc->GetImpl().GetIdentifier())
        return;
    if (m_document)
        OnDocumentChanged();
    m_document = doc->GetImpl().GetIdentifier();
    m_blend_verdict = {};
}

bool RasterizerBase::SimulatesOverprint(const Page& page) const {
    const SDF::SDFDoc* doc = GetDoc(page);
    if (m_options.overprint != e_op_pdfx_on || !doc)
        return m_options.overprint == e_op_on;
    const SDF::Obj* info = doc->GetTrailer()->FindDict("Info");
    const SDF::Obj* conformance = info ? info->FindString("GTS_PDFXConformance") : nullptr;
    return conformance && conformance->Size() > 0;
}

bool RasterizerBase::MayBlend(const RasterizeRequest& request) {
    const SDF::Obj* page = request.page.GetSDFObj();
    const SDF::SDFDoc* doc = GetDoc(request.page);
    const uint64_t change_count = doc ? doc->GetImpl().GetChangeCount() : 0;
    if (doc && m_blend_verdict.page == page && m_blend_verdict.change_count == change_count)
        return m_blend_verdict.may_blend;

    GraphicsStateVisitor visitor(request.cancel);
    const bool is_walked = SDF::SurviveDamage([&] { visitor.Visit(request.page.FindInheritedAttribute("Resources")); });
    const bool may_blend = !is_walked || visitor.MayUseBlending();
    if (!Common::IsCancelled(request.cancel))
        m_blend_verdict = {page, change_count, may_blend};
    return may_blend;
}

RenderJob RasterizerBase::MakeJob(const RasterizeRequest& request) {
    RenderJob job;
    job.target = PixelBuffer::Over(request.buffer, request.width, request.height, request.stride, request.num_comps);
    job.render_components = request.num_comps;
    job.straight_alpha = request.demult;
    job.reader = &request.reader;
    job.device_mtx = request.device_mtx;
    job.strips = request.scroll_strips;
    job.cancel = request.cancel;
    return job;
}

void RasterizerBase::Draw(const RasterizeRequest& request, const RenderJob& job, const Pass& pass) {
    const Common::ScopeExit end_reading([&request] {
        if (Common::IsCancelled(request.cancel))
            request.reader.EndAll();
        while (!request.reader.End()) {  // the reader outlives the document, and must keep nothing of it
        }
    });
    if (request.canvas)
        RasterizeToDevice(*request.canvas, job, request.dpi);
    else
        DrawContent(job, pass);
}

void RasterizerBase::PostProcess(const RasterizeRequest& request) const {
    if (m_options.post_process_mode != e_postprocess_invert || !request.buffer)
        return;
    const PixelBuffer target = MakeJob(request).target;
    VNX_CHECK(target.stride % 4 == 0, "This only works on stride alignments divisible by 4");
    for (const PixelRect& rect : GetPostProcessRects(request)) {
        const int width = std::min(rect.width, request.width - rect.x);
        for (int y = rect.y; y < std::min(rect.y + rect.height, request.height) && width > 0; ++y)
            InvertColors(target.At(rect.x, y), width);
    }
}

}  // namespace vnx::PDF
