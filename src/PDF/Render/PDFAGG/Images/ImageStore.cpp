#include "PDF/Render/PDFAGG/Images/ImageStore.h"

#include <cmath>

#include "Common/Numeric.h"
#include "PDF/IElementReader.h"
#include "PDF/Image/ImageThreads.h"
#include "PDF/Render/PDFAGG/Images/ImageSampler.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

constexpr uint64_t e_most_kept_bytes = 16 << 20;
/// An image that would need more for a modest output, being stretched or mostly out of sight, loses detail instead.
constexpr uint64_t e_most_level_bytes = 256 << 20;

/// Leaves out the rows that the clip hides.
void KeepVisibleRows(CachedImage& image, MipLevelRange levels, const ImagePlacement& placement) {
    const Common::Matrix2D to_image =
        GetImagePixelMatrix(image.GetWidth(), image.GetHeight(), placement.GetMatrix()).Inverse();
    const CommonRect visible = TransformRect(Grown(ToRect(placement.GetBox()), 2), to_image);
    const uint64_t most_bytes = std::max<uint64_t>(e_most_level_bytes, 64 * placement.GetBox().Area());
    for (;; ++levels.first, ++levels.last) {
        const double margin = std::ldexp(2, levels.last);
        image.SetMipLevels(levels, Common::SaturateCast<int>(visible.y1 - margin),
                           Common::SaturateCast<int>(visible.y2 + margin));
        if (image.GetBufferSize() <= most_bytes)
            return;
    }
}

}  // namespace

LockedCachedImage ImageStore::Get(RenderContext& context, Element& element, const ImageBase& image,
                                  const CachedImageFormat& format, const ImagePlacement& placement) {
    std::shared_ptr<CachedImage> cached;
    if (context.reader && element.GetType() != Element::e_inline_image)
        cached = context.reader->GetCachedImage(image, format);
    LockedCachedImage locked(cached ? std::move(cached) : FindOrMake(image, format, placement, context.options));
    if (!locked->IsComplete() && !locked->PaintsNothing())
        locked->Decode(image, PlanImageThreads(context.options.GetImageThreadRequest()), context.abort);
    if (!locked->GetErrorMessage().empty())
        context.Report(locked->GetErrorMessage());
    return locked;
}

std::shared_ptr<CachedImage> ImageStore::FindOrMake(const ImageBase& image, const CachedImageFormat& format,
                                                    const ImagePlacement& placement, const RenderOptions& options) {
    const auto choose_levels = [&](const CachedImage& cached) {
        return ChooseMipLevels(cached, placement.GetMatrix(), {0, cached.ComputeMipLevels().last}, options);
    };
    const SDF::Obj* key = SDF::Identity(image.GetImageXObject());
    const ColorSpace space = format.is_mask || !key ? ColorSpace() : image.GetImageColorSpace();
    const auto [first, end] = m_kept.equal_range(key);
    for (auto kept = first; kept != end; ++kept) {
        const CachedImage& candidate = *kept->second.image;
        if (candidate.GetFormat() == format && kept->second.color_space == space &&
            candidate.GetMipLevels() == choose_levels(candidate))
            return kept->second.image;
    }

    auto made = std::make_shared<CachedImage>(image, format);
    const MipLevelRange levels = choose_levels(*made);
    made->SetMipLevels(levels);
    // A small image is decoded whole, and so can be kept: the next drawing may show another part.
    if (made->GetBufferSize() > e_most_kept_bytes / 16)
        KeepVisibleRows(*made, levels, placement);
    if (key && made->HasAllRows() && made->GetBufferSize() <= e_most_kept_bytes) {
        if (m_kept_bytes + made->GetBufferSize() > e_most_kept_bytes)
            Clear();
        m_kept_bytes += made->GetBufferSize();
        m_kept.emplace(key, Kept{made, space});
    }
    return made;
}

void ImageStore::Clear() {
    m_kept.clear();
    m_kept_bytes = 0;
}

}  // namespace vnx::PDF
