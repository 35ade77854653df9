/*
 * Takes a job through three steps that share one Impl: BeginJob builds the surface, its clips and
 * the way to the pixels, DrawElements paints the reader's content, and EndRender hands over the
 * result and drops the job. With an own buffer the pixels reach the target through RenderOutput;
 * otherwise they are painted in place while a DirectAccess keeps the target in the compositor's
 * form. Borders and highlights bypass these steps with a short-lived surface of their own.
 */
#include "PDF/Render/PDFAGG/RenderPage.h"

#include <cmath>

#include "Common/Numeric.h"
#include "Common/ScopeExit.h"
#include "PDF/Render/PDFAGG/Compositor/OverlapAnalysis.h"
#include "PDF/Render/PDFAGG/Painters/AnnotationMarks.h"
#include "PDF/Render/PDFAGG/Painters/ContentPainter.h"
#include "PDF/Render/PDFAGG/Paths/PathHinter.h"
#include "PDF/Render/PDFAGG/RenderOutput.h"

namespace vnx::PDF {
namespace {

/// The scan converter counts in 256ths of a pixel, in 32 bits.
constexpr int e_max_buffer_side = 1 << 22;

void CheckTarget(const PixelBuffer& target) {
    // A null buffer passes only with an empty box. The limit applies to the far edges, not to the
    // width: 1 << 22 pixels times 256 is 1 << 30, which still fits a signed 32-bit number.
    VNX_CHECK(target || target.box.IsEmpty(), "The output buffer is missing");
    VNX_CHECK_AS(Common::BadAllocException, std::max(target.box.x2, target.box.y2) <= e_max_buffer_side,
                 "Bad Allocation");
}

/// Leaves only the margins open, unless they meet.
void ClipToStrips(Surface& surface, const BorderStrips& strips) {
    const auto pixels = [](double width) { return std::max(0.0, std::trunc(width)); };
    // Widths lose their fraction, and the left and top strips gain one pixel unless they are zero.
    // With left and right at 10.7 in a buffer from 0 to 100, the middle runs from 11 to 90, so
    // columns 0 to 10 and 90 to 99 stay open; a left of 0.5 opens nothing.
    const auto inner_edge = [&](double width) { return pixels(width) > 0 ? pixels(width) + 1 : 0; };
    const CommonRect whole = ToRect(surface.GetPixFmt().GetBuffer().box);
    const CommonRect middle(inner_edge(strips.left), inner_edge(strips.top), whole.x2 - pixels(strips.right),
                            whole.y2 - pixels(strips.bottom));
    if (!HasArea(middle))
        return;

    // Under the even-odd rule the middle, enclosed twice, becomes a hole in the whole, so one clip
    // path describes all the strips.
    ScanConverter& shape = surface.BeginShape(ScanConverter::e_even_odd);
    shape.AddQuad(TransformCorners(whole, {}));
    shape.AddQuad(TransformCorners(middle, {}));
    surface.GetClip().IntersectPath(shape, whole);
}

void ClipToJob(Surface& surface, const RenderJob& job) {
    if (const auto& box = job.clip_rect) {
        // x1 = 10 and x2 = 20 leave columns 11 to 19. With x2 = 11 no width remains, and a default
        // rectangle is used instead.
        const CommonRect rect(box->x1 + 1.0, box->y1 + 1.0, box->x2, box->y2);
        surface.GetClip().IntersectRect(HasArea(rect) ? rect : CommonRect{});
    }
    surface.ClipToContentBox(job.page_rect);
    if (job.strips)
        ClipToStrips(surface, *job.strips);
}

}  // namespace

struct RenderPage::Impl {
    RenderContext context;
    PathHinter hinter;
    CoverageTable gamma{};
    RenderOutput output;
    std::optional<OverlapAnalysis> analysis;

    // The present rasterization; after it, only `job` is left.
    RenderJob job;
    std::optional<Surface> surface;
    std::optional<SpotPlateSet> direct_plates;
    std::optional<RenderOutput::DirectAccess> direct_access;

    // Takes the job as an argument because Render publishes an earlier drawing again without
    // storing the new job here.
    Composition GetComposition(const RenderJob& of) const {
        return {.straight_alpha = of.straight_alpha, .background = context.options.background, .cancel = of.cancel};
    }

    void BeginJob(const RenderJob& new_job);
    void DropJob();

    /// Fills the shape that `add_shape(Surface&)` makes, on a finished page.
    template <class AddShape>
    void PaintMark(const RenderJob& mark, CompOp op, const ColorPt& color, AddShape add_shape);
};

void RenderPage::Impl::BeginJob(const RenderJob& new_job) {
    DropJob();
    CheckTarget(new_job.target);
    job = new_job;
    const RenderOptions& options = context.options;
    analysis.reset();
    if (options.overlap_analysis)
        context.analysis = &analysis.emplace(job.target.box, options.analysis);
    context.page_box = job.whole.IsEmpty() ? job.target.box : job.whole;
    context.reader = job.reader;
    context.budget = job.reader ? job.reader->GetRepeatBudget() : nullptr;
    context.cancel = job.cancel;
    hinter.BeginPage();

    // An annotation leaves the page's own buffer alone, so that it can be published again.
    if (job.mode == RenderJob::e_direct)
        output.Release();
    const bool has_own_buffer = job.mode == RenderJob::e_own_buffer;
    surface.emplace(context, hinter, has_own_buffer ? output.BeginDrawing(job, options) : job.target, job.device_mtx);
    surface->GetPixFmt().SetAnalysis(context.analysis);
    // The clips must be set before the direct access below, which covers just the pixel box that
    // they leave.
    ClipToJob(*surface, job);

    if (has_own_buffer) {
        surface->GetPixFmt().SetPlates(output.GetPlates());
        return;
    }
    if (options.overprint_simulation && job.target.components >= 4)
        surface->GetPixFmt().SetPlates(&direct_plates.emplace(job.target));
    direct_access.emplace(output, job.target, surface->GetClip().GetPixelBox(),
                          job.straight_alpha && job.mode == RenderJob::e_direct_locked);
}

// Undoes BeginJob, starting with the direct access, which was made last. Resetting what is already
// empty does nothing, so it may be called when no job is set up.
void RenderPage::Impl::DropJob() {
    direct_access.reset();
    direct_plates.reset();
    surface.reset();
    context.EndJob();
}

template <class AddShape>
void RenderPage::Impl::PaintMark(const RenderJob& mark, CompOp op, const ColorPt& color, AddShape add_shape) {
    CheckTarget(mark.target);
    Surface page(context, hinter, mark.target, mark.device_mtx);
    ClipToJob(page, mark);
    page.SetCompOp(op);
    add_shape(page);
    // The shape must be complete by now, since its pixel box limits the part of the target that is
    // converted. Declared after the surface, the access also ends before it.
    const RenderOutput::DirectAccess access(output, mark.target, page.GetShape().Rewind(), mark.straight_alpha);
    page.FillSolid(page.PrepareColor(ColorSpace::CreateDeviceRGB(), color, color.Get(3)));
}

RenderPage::RenderPage() : mp_impl(std::make_unique<Impl>()) {}
RenderPage::~RenderPage() = default;

RenderOptions& RenderPage::GetOptions() { return mp_impl->context.options; }

void RenderPage::SetGamma(double gamma) {
    // Written this way round, the test also turns away NaN.
    if (!(gamma >= 1e-8))
        return;
    for (int i = 0; i < 256; ++i)
        mp_impl->gamma[i] = ToByte(std::pow(i / 255.0, gamma));
    mp_impl->context.gamma = &mp_impl->gamma;
    mp_impl->context.ReleaseGlyphs();
}

void RenderPage::SetOption(std::string_view name, int value) {
    RenderOptions& options = GetOptions();
    // substr(1) throws on an empty string, hence the test before it.
    if (!name.empty() && name.substr(1) == "egacy")
        options.legacy_images = value != 0;
    else if (name == "parallel render")
        options.parallel_images = value != 0;
    else if (name == "threads")
        options.thread_count = value;
    else if (name == "black images")
        options.black_images = value != 0;
}

void RenderPage::Render(const RenderJob& job) {
    // This must come before BeginJob, which would start a new drawing in place of the finished
    // one.
    if (job.reuse && job.mode == RenderJob::e_own_buffer && mp_impl->output.HasDrawingFor(job.target))
        return mp_impl->output.Publish(mp_impl->GetComposition(job));

    // Dismissed only once everything went well; an exception that leaves the function drops the
    // job and releases the output, so no half-made drawing is kept.
    Common::ScopeExit on_failure([this] {
        mp_impl->DropJob();
        mp_impl->output.Release();
    });
    Common::TranslateExceptions([&] {
        if (SetupRender(job)) {
            DrawElements();
            EndRender();
        }
    });
    on_failure.Dismiss();
}

Surface* RenderPage::SetupRender(const RenderJob& job) {
    Impl& engine = *mp_impl;
    engine.BeginJob(job);
    // With an overlap analysis the elements are still run through, even if the clip leaves no
    // pixel.
    if (!engine.surface->GetClip().IsEmpty() || engine.context.analysis)
        return &*engine.surface;

    engine.DropJob();
    if (job.mode == RenderJob::e_own_buffer)
        engine.output.Release();
    return nullptr;
}

void RenderPage::DrawElements() {
    VNX_CHECK(mp_impl->surface && mp_impl->context.reader, "There is nothing to draw");
    ContentPainter(*mp_impl->surface).DrawElements();
    // Running out of budget is reported rather than thrown, so what was painted until then still
    // reaches EndRender.
    if (mp_impl->context.IsBudgetUsedUp())
        mp_impl->context.Report("Error: The page repeats its content too often");
}

void RenderPage::EndRender() {
    Impl& engine = *mp_impl;
    if (!engine.surface)
        return;
    // Runs on leaving, even by an exception, and so after the plates below were applied: DropJob
    // destroys them and ends the access to the target.
    const Common::ScopeExit drop([&engine] { engine.DropJob(); });
    if (engine.job.mode == RenderJob::e_own_buffer)
        engine.output.EndDrawing(engine.GetComposition(engine.job));
    else if (engine.direct_plates && !engine.context.IsCancelled())
        engine.direct_plates->ApplyToBuffer(engine.job.target);
}

void RenderPage::DrawBorder(const RenderJob& job, const CommonRect& rect, const ColorPt& color,
                            const LinkBorder& border) {
    mp_impl->PaintMark(job, CompOp::e_src_over, color, [&](Surface& page) { AddBorderShape(page, rect, border); });
}

void RenderPage::DrawHighlight(const RenderJob& job, const CommonRect& rect, const ColorPt& color) {
    // The shape is in pixels, so the rectangle is transformed here. Multiplying keeps dark text
    // dark under the colour.
    mp_impl->PaintMark(job, CompOp::e_multiply, color,
                       [&](Surface& page) { page.BeginShape().AddQuad(TransformCorners(rect, job.device_mtx)); });
}

void RenderPage::LockOutput() { mp_impl->output.lock(); }
void RenderPage::UnlockOutput() { mp_impl->output.unlock(); }
void RenderPage::UpdateOutput(bool straight_alpha) { mp_impl->output.PublishProgress(straight_alpha); }

uint32_t RenderPage::GetElementId(int x, int y) const {
    return mp_impl->analysis ? mp_impl->analysis->GetElementId(x, y) : OverlapAnalysis::e_no_element;
}

// The states belong to the analysis, which the next BeginJob resets, so the span must not be kept
// beyond that.
std::span<int8_t> RenderPage::GetElementStates() {
    return mp_impl->analysis ? mp_impl->analysis->GetStates() : std::span<int8_t>();
}

void RenderPage::ReleaseMemory() {
    mp_impl->context.ReleaseMemory();
    mp_impl->output.Release();
}

}  // namespace vnx::PDF
