#include "PDF/PDFRasterizer.h"

#include "PDF/Content/ElementReaderImpl.h"
#include "PDF/Render/Canvas/CanvasDevice.h"
#include "PDF/Render/RasterizerBase.h"

namespace vnx::PDF {
namespace {

/// For a buffer whose first row is the last in memory.
void TurnUpsideDown(RenderJob& job) {
    const int height = job.target.box.Height();
    job.device_mtx = Common::Matrix2D(1, 0, 0, -1, 0, height) * job.device_mtx;
    if (job.strips)
        std::swap(job.strips->top, job.strips->bottom);
    if (std::optional<PixelBox>& bounds = job.clip_rect) {
        const int last_row = std::max(height, 0) - 1;
        *bounds = {bounds->x1, last_row - bounds->y2, bounds->x2, last_row - bounds->y1};
    }
}

}  // namespace

PDFRasterizer::PDFRasterizer(Type type)
    : mp_reader(ElementReaderImpl::Create()), mp_back_end(RasterizerBase::Create(type)) {}

PDFRasterizer::~PDFRasterizer() = default;

void PDFRasterizer::SetRasterizerType(Type type) {
    if (type != GetRasterizerType())
        mp_back_end = RasterizerBase::Create(type);
}

PDFRasterizer::Type PDFRasterizer::GetRasterizerType() const { return mp_back_end->GetRasterizerType(); }

void PDFRasterizer::Rasterize(const Page& page, uint8_t* in_out_image_buffer, int width, int height, int stride,
                              int num_comps, bool demult, const Common::Matrix2D& device_mtx, const Rect* clip,
                              const double* scroll_strips, const Common::CancelFlag* cancel,
                              const uint32_t* page_bounds) {
    RenderJob job{
        .target = PixelBuffer::Over(in_out_image_buffer, width, height, std::abs(ptrdiff_t{stride}), num_comps),
        .straight_alpha = demult,
        .device_mtx = device_mtx,
        .cancel = cancel};
    if (scroll_strips)
        job.strips = {scroll_strips[0], scroll_strips[1], scroll_strips[2], scroll_strips[3]};
    if (page_bounds) {
        const auto at = [page_bounds](int i) { return static_cast<int>(std::min<uint32_t>(page_bounds[i], 1 << 30)); };
        job.clip_rect = {at(0), at(1), at(2), at(3)};
    }
    if (stride < 0)
        TurnUpsideDown(job);
    Draw(page, job, clip);
}

void PDFRasterizer::Draw(const Page& page, const RenderJob& job, const Rect* clip) {
    RasterizeRequest request{.reader = *mp_reader, .page = page, .job = job};
    if (clip)
        request.clip = *clip;
    mp_back_end->CopyOptionsFrom(*this);
    Common::TranslateExceptions([&] { mp_back_end->Rasterize(request); });
}

void PDFRasterizer::Rasterize(const Page& page, Platform::OutputDevice& device, const Common::Matrix2D& device_mtx,
                              int dpi) {
    const RasterizeRequest request{.reader = *mp_reader, .page = page, .job = {.device_mtx = device_mtx}, .dpi = dpi};
    mp_back_end->CopyOptionsFrom(*this);
    Common::TranslateExceptions([&] {
        if (GetPrintMode() && GetRasterizerType() != e_GDIPlus)
            mp_back_end->RasterizeToPrinter(request, device);
        else
            mp_back_end->RasterizeOnDevice(request, device);
    });
}

void PDFRasterizer::Rasterize(const Page& page, Platform::Canvas& canvas, const Common::Matrix2D& canvas_mtx, int dpi) {
    constexpr int e_default_dpi = 300;
    RasterizeRequest request{.reader = *mp_reader, .page = page, .job = {.device_mtx = canvas_mtx}, .dpi = dpi};
    mp_back_end->CopyOptionsFrom(*this);
    Common::TranslateExceptions([&] {
        if (GetRasterizerType() == e_GDIPlus) {
            request.canvas = &canvas;
            mp_back_end->Rasterize(request);
        } else {
            CanvasDevice device(canvas, dpi > 0 ? dpi : e_default_dpi);
            mp_back_end->RasterizeOnDevice(request, device);
        }
    });
}

}  // namespace vnx::PDF
