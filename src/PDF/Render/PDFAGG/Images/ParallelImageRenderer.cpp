/*
 * Paints stencils and coloured images onto a surface. Render works out the placement, drops what
 * can't be seen and goes on to RenderStencil or RenderColors. Both get decoded pixels from the
 * store, split the placement into bands, prepare the pixels for a band and then build samplers
 * over them, in that order. PaintSpans calls a factory for each thread's painter: the samplers are
 * shared and read only, while scratch memory and colour rows belong to the painter.
 */
#include "PDF/Render/PDFAGG/Images/ParallelImageRenderer.h"

#include <algorithm>
#include <optional>

#include "PDF/Color/SpaceQueries.h"
#include "PDF/Element.h"
#include "PDF/Image/InkImage.h"
#include "PDF/Image/Matte.h"
#include "PDF/Render/PDFAGG/Images/ImageSampler.h"
#include "PDF/Render/PDFAGG/Images/SourcePixelMaker.h"
#include "PDF/Render/PDFAGG/Painters/PathPainter.h"
#include "PDF/Utility/Threads.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

using PaintSpan = ImagePlacement::PaintSpan;

int GetThreads(const Surface& surface) { return PlanThreads(surface.GetContext().options.GetImageThreadRequest()); }

bool HasPixels(const ImageBase& image) { return image.GetImageWidth() > 0 && image.GetImageHeight() > 0; }

/// The opacities of a stencil or of an image's mask.
class MaskSampler {
public:
    MaskSampler(const CachedImage& mask, const ImageBase& image, const ImagePlacement& placement,
                const Surface& surface)
        : m_sampler(mask, placement.GetMatrix(), placement.GetBox(), image.IsImageInterpolate(),
                    surface.GetContext().options),
          m_ramp(mask.GetRamp()) {}

    // Overwrites the scratch, so the result of an earlier call with it is gone. A ramp, if the
    // mask has one, turns each sampled value into an opacity.
    uint8_t* Sample(int y, const CoverSpan& span, ImageSampler::Scratch& scratch) const {
        const std::span values(m_sampler.Sample(span.x, y, span.length, scratch), span.length);
        if (const uint8_t* ramp = m_ramp.data())
            for (uint8_t& value : values)
                value = ramp[value];
        return values.data();
    }

    /// What the mask leaves of the span. The coverages lie in the scratch.
    CoverSpan Apply(int y, const CoverSpan& span, ImageSampler::Scratch& scratch) const {
        uint8_t* values = Sample(y, span, scratch);
        // A span without `covers` has one cover for all its pixels, and 255 changes nothing. A
        // value of 128 under a cover of 128 comes to about 64.
        if (span.covers || span.cover != 255)
            for (int i = 0; i < span.length; ++i)
                values[i] = static_cast<uint8_t>(Mul255(values[i], span.covers ? span.covers[i] : span.cover));
        // `covers` is set here in every case, which RenderStencil relies on when it copies them.
        return {span.x, span.length, values, 255};
    }

private:
    const ImageSampler m_sampler;
    const std::span<const uint8_t> m_ramp;
};

/// One thread's share of painting an image with colours of its own.
struct ColorPainter {
    void operator()(int y, const CoverSpan& span) {
        const bool is_opacity = mask && is_mask_opacity;
        // When the sampler repeats a row, `colors` still holds the right pixels from the row
        // above. Removing a matte or fading changes them in place, so then they have to be made
        // again for each row.
        if (is_opacity || matte || y != last_row + 1 || !sampler.RepeatsRowAbove(y)) {
            colors.resize(std::max(colors.size(), span.length * maker.GetPixelSize() + sizeof(SpanColor)));
            maker.Make(sampler.Sample(span.x, y, span.length, scratch), span.length, colors.data());
        }
        last_row = y;
        // The mask may reuse `scratch` now, as the colours have moved on to `colors`. The matte
        // goes first, since it is worked out from unfaded colours.
        if (matte)
            RemoveMatte(mask->Sample(y, span, scratch), span.length);
        if (is_opacity)
            Fade(mask->Sample(y, span, scratch), span.length);
        // As part of the shape the mask narrows the coverage; as opacity it is already in the
        // colours and must not count twice.
        surface.PaintRow(y, mask && !is_opacity ? mask->Apply(y, span, scratch) : span, colors.data());
    }

    void RemoveMatte(const uint8_t* opacities, int count) {
        const size_t channels = maker.GetPixelSize() - 1;
        for (uint8_t* pixel = colors.data(); count > 0; --count, pixel += channels + 1) {
            const int opacity = *opacities++;
            for (size_t i = 0; i < channels; ++i)
                pixel[i] = WithoutMatte(pixel[i], (*matte)[i], opacity);
        }
    }

    void Fade(const uint8_t* opacities, int count) {
        for (size_t i = 0; i < count * maker.GetPixelSize(); ++i)
            colors[i] = static_cast<uint8_t>(Mul255(colors[i], opacities[i / maker.GetPixelSize()]));
    }

    const Surface& surface;
    const ImageSampler& sampler;
    const SourcePixelMaker& maker;
    const MaskSampler* mask;
    bool is_mask_opacity;  ///< Otherwise the mask is a part of the shape.
    std::optional<SpanColor> matte;

    ImageSampler::Scratch scratch = {};
    std::vector<uint8_t> colors = {};
    // The first row never counts as a repeat, and adding 1 to this value can't overflow.
    int last_row = INT32_MIN;
};

ColorSpace GetPaintedSpace(const ImageBase& image) { return ResolveIndexed(image.GetImageColorSpace()); }

/// An image's soft mask, or else its stencil. The handle is empty when there is neither.
Image FindMask(const ImageBase& image) {
    // The soft mask is tried first. In PDF the other entry may be an array of colour ranges, which
    // is no stream and is passed over.
    for (SDF::Obj* mask : {image.GetSoftMask(), image.GetMask()})
        if (mask && mask->IsStream() && HasPixels(Image(mask)))
            return Image(mask);
    return Image();
}

}  // namespace

std::unique_ptr<ImageRenderer> CreateImageRenderer() { return std::make_unique<ParallelImageRenderer>(); }

void ParallelImageRenderer::Render(Surface& surface, Element& image) {
    const ImagePlacement placement(surface, image.GetCTM());
    if (placement.GetBox().IsEmpty() || !HasPixels(image))
        return;
    if (image.IsImageMask())
        RenderStencil(surface, image, placement);
    else
        RenderColors(surface, image, placement);
}

void ParallelImageRenderer::RenderColors(Surface& surface, Element& image, const ImagePlacement& placement) {
    RenderContext& context = surface.GetContext();
    PixFmt& pixels = surface.GetPixFmt();
    const GState& state = *image.GetGState();

    const Image mask_image = FindMask(image);
    std::optional<DecodedImage> mask;
    if (mask_image.GetSDFObj())
        mask.emplace(m_store.Get(context, image, mask_image, {.is_mask = true}, placement));
    const bool has_soft_mask = mask && mask_image.GetSDFObj() == image.GetSoftMask();
    // In PDF an image's own soft mask replaces the one in the graphics state, so the two must not
    // both apply.
    if (has_soft_mask)
        pixels.GetState().soft_mask.reset();
    pixels.SetFillAlpha(state.GetAISFlag(), state.GetFillOpacity(), false);

    const bool paints_inks = pixels.GetChannelCount() == 4 || pixels.SimulatesOverprint();
    // Has to live to the end of the function, because `source` may refer to it.
    const InkImage inks(paints_inks ? image.GetImageXObject() : nullptr);
    const ImageBase& source = inks.HasInks() ? static_cast<const ImageBase&>(inks) : image;

    const bool is_black = context.options.black_images || context.analysis;
    std::optional<PixFmt::PaintScope> overprint;
    if (pixels.SimulatesOverprint() && !is_black)
        overprint.emplace(pixels, GetPaintedSpace(source), state.GetFillOverprint(), state.GetOverprintMode(),
                          PixFmt::e_sampled_color);
    const CachedImageFormat format{pixels.GetChannelCount() == 4 ? 4 : 3, pixels.IsColorantSource()};
    DecodedImage colors = is_black
                              ? DecodedImage(context, CachedImage::CreatePlaceholder(), image, DecodedImage::e_whole)
                              : m_store.Get(context, image, source, format, placement);

    const SourcePixelMaker maker(colors.GetPixels(), pixels.GetSourceAlphaIndex());
    // Shape and opacity differ only where knockout groups are about, and coverage is the faster to paint.
    const PixFmt::GroupBuffers& group = pixels.GetGroupBuffers();
    // With the AIS flag set, alpha counts as shape, so the mask stays in the coverage then.
    const bool is_mask_opacity = has_soft_mask && !state.GetAISFlag() && (group.shape || group.knockout_result);
    std::optional<SpanColor> matte;
    if (const auto color = has_soft_mask && !is_black ? FindMatte(source) : std::nullopt)
        matte = pixels.PrepareSourceColorSpace(GetPaintedSpace(source), *color);

    // Colours and mask go through the same bands: if one asks for 8 and the other for 1, both are
    // prepared for up to 8. Should either fail, the bands painted so far remain.
    for (ImagePlacement& band : placement.Split(std::max(colors.GetBandCount(), mask ? mask->GetBandCount() : 1))) {
        if ((mask && !mask->Prepare(band)) || !colors.Prepare(band))
            return;
        const ImageSampler sampler(colors.GetPixels(), band.GetMatrix(), band.GetBox(), image.IsImageInterpolate(),
                                   context.options);
        std::optional<MaskSampler> mask_sampler;
        if (mask)
            mask_sampler.emplace(mask->GetPixels(), mask_image, band, surface);
        surface.NotePainted(band.GetBox());
        band.PaintSpans(GetThreads(surface), [&] {
            return ColorPainter{surface,         sampler, maker, mask_sampler ? &*mask_sampler : nullptr,
                                is_mask_opacity, matte};
        });
    }
}

void ParallelImageRenderer::RenderStencil(Surface& surface, Element& image, const ImagePlacement& placement) {
    // The stencil is locked only in here: a pattern may show this very image.
    const auto paint_coverage = [&](const auto& paint) {
        DecodedImage stencil = m_store.Get(surface.GetContext(), image, image, {.is_mask = true}, placement);
        for (ImagePlacement& band : placement.Split(stencil.GetBandCount())) {
            if (!stencil.Prepare(band))
                return;
            const MaskSampler sampler(stencil.GetPixels(), image, band, surface);
            band.PaintSpans(GetThreads(surface), [&] {
                // Each painter owns its scratch and needs `mutable` to write to it. `paint` is
                // shared by the threads, so it may write just to the row it is given.
                return [&, scratch = ImageSampler::Scratch()](int y, const CoverSpan& span) mutable {
                    paint(y, sampler.Apply(y, span, scratch));
                };
            });
        }
    };

    const PixelBox& box = placement.GetBox();
    if (!IsPattern(*image.GetGState(), GState::e_fill)) {
        const SolidPaint paint(surface, *image.GetGState(), GState::e_fill);
        surface.NotePainted(box);
        return paint_coverage([&](int y, const CoverSpan& span) { surface.PaintSolidRow(y, span, paint.GetColor()); });
    }

    // A pattern is painted through a mask that holds the stencil and the state's own soft mask.
    std::vector<uint8_t> coverage(box.Area());
    // One byte for each pixel of the box. The vector starts out as zeros, so pixels that no span
    // reaches keep the pattern out.
    const PixelBuffer bitmap{coverage.data(), box.Width(), box, 1};
    // Declared after `coverage`, so that it ends before the buffer that the new soft mask points
    // into.
    const PixFmt::StateScope scope(surface.GetPixFmt());
    std::optional<MaskView>& soft_mask = surface.GetPixFmt().GetState().soft_mask;
    paint_coverage([&](int y, const CoverSpan& span) {
        std::copy_n(span.covers, span.length, bitmap.At(span.x, y));
        if (soft_mask)
            soft_mask->ScaleRow(bitmap.At(span.x, y), span.x, y, span.length);
    });
    // Replaced only now, since the painting above still reads the state's own mask through this
    // reference.
    soft_mask = MaskView{bitmap, 0};
    // A plain rectangle is enough, as the mask carries the stencil's shape.
    surface.BeginShape().AddQuad(TransformCorners(ToRect(box), {}));
    PaintShape(surface, image, GState::e_fill);
}

}  // namespace vnx::PDF
