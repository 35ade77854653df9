/*
 * Finds or creates the decoded image for one drawing. Get tries the reader's copy, then those kept
 * here, and at last sets up a new one with just the levels, and for larger images the rows, that
 * the placement needs. It then either keeps the new image for later drawings or hands it out to be
 * used whole or in bands. Kept images, their total size and the set of images seen before are
 * reset together.
 */
#include "PDF/Render/PDFAGG/Images/ImageStore.h"

#include "PDF/IElementReader.h"
#include "PDF/Render/PDFAGG/Images/ImageSampler.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

constexpr uint64_t e_most_kept_bytes = 16 << 20;
/// Beyond this only what is shown twice is kept: some scans come in hundreds of strips.
constexpr uint64_t e_most_kept_on_trust = 2 << 20;
constexpr uint64_t e_least_banded_bytes = 2 << 20;
/// An image that would need more for a modest output, being stretched or mostly out of sight, loses detail instead.
constexpr uint64_t e_most_level_bytes = 256 << 20;

// Chooses from the full range of levels, not from those that `image` holds, so that callers can
// tell whether it holds the right ones.
MipLevelRange ChooseLevels(const CachedImage& image, const ImagePlacement& placement, const RenderOptions& options) {
    return ChooseMipLevels(image, placement.GetMatrix(), {0, image.ComputeMipLevels().last}, options);
}

/// Leaves out the rows that the clip hides.
void KeepVisibleRows(CachedImage& image, const ImagePlacement& placement) {
    // A box of 2000 by 3000 pixels allows 64 * 6,000,000 = 384,000,000 bytes, more than the fixed
    // 256 MiB.
    const uint64_t most_bytes = std::max<uint64_t>(e_most_level_bytes, 64 * placement.GetBox().Area());
    // Each round moves one level coarser and finds the rows again, as they depend on the level.
    for (MipLevelRange levels = image.GetMipLevels();; ++levels.first, ++levels.last) {
        const auto [first, end] = placement.FindRows(image.GetHeight(), levels.last);
        image.SetMipLevels(levels, first, end);
        if (image.GetBufferSize() <= most_bytes)
            return;
    }
}

// Masks get an empty colour space, so theirs never keeps them from matching in Find.
ColorSpace GetColorSpace(const ImageBase& image, const CachedImageFormat& format) {
    return format.is_mask ? ColorSpace() : image.GetImageColorSpace();
}

}  // namespace

DecodedImage ImageStore::Get(RenderContext& context, Element& element, const ImageBase& image,
                             const CachedImageFormat& format, const ImagePlacement& placement) {
    std::shared_ptr<CachedImage> pixels;
    if (context.reader && element.GetType() != Element::e_inline_image)
        pixels = context.reader->GetCachedImage(image, format);
    if (pixels && pixels->GetMipLevels().first > ChooseLevels(*pixels, placement, context.options).first)
        pixels = nullptr;  // of a huge image the reader keeps the coarser levels only
    if (pixels || (pixels = Find(image, format, placement, context.options)))
        return {context, pixels, image, DecodedImage::e_whole};

    pixels = std::make_shared<CachedImage>(image, format);
    context.Spend(uint64_t(pixels->GetWidth()) * pixels->GetHeight(), RenderContext::e_copied_pixels);
    pixels->SetMipLevels(ChooseLevels(*pixels, placement, context.options));
    // A small image is decoded whole, and so can be kept: the next drawing may show another part.
    if (pixels->GetBufferSize() > e_most_kept_bytes / 16)
        KeepVisibleRows(*pixels, placement);

    const SDF::Obj* key = SDF::Identity(image.GetImageXObject());
    const bool can_keep = key && pixels->HasAllRows() && pixels->GetBufferSize() <= e_most_kept_bytes;
    // With 1.5 MiB kept, an image of 0.4 MiB is kept at once; one of 0.6 MiB is just noted in the
    // set and kept when it is drawn again. The set is touched only when the first test fails.
    if (can_keep &&
        (m_kept_bytes + pixels->GetBufferSize() < e_most_kept_on_trust || !m_drawn_before.insert(key).second))
        Keep(image, pixels);
    else if (pixels->GetBufferSize() >= e_least_banded_bytes && placement.IsAlongAxes())
        return {context, pixels, image, DecodedImage::e_in_bands};
    return {context, pixels, image, DecodedImage::e_whole};
}

std::shared_ptr<CachedImage> ImageStore::Find(const ImageBase& image, const CachedImageFormat& format,
                                              const ImagePlacement& placement, const RenderOptions& options) const {
    const auto [first, end] = m_kept.equal_range(SDF::Identity(image.GetImageXObject()));
    for (auto kept = first; kept != end; ++kept) {
        const CachedImage& candidate = *kept->second.image;
        if (candidate.GetFormat() == format && kept->second.color_space == GetColorSpace(image, format) &&
            candidate.GetMipLevels() == ChooseLevels(candidate, placement, options))
            return kept->second.image;
    }
    return nullptr;
}

void ImageStore::Keep(const ImageBase& image, const std::shared_ptr<CachedImage>& pixels) {
    // Get lets in nothing above the limit, so after clearing the image is sure to fit. Images
    // still in use elsewhere live on through their shared pointers.
    if (m_kept_bytes + pixels->GetBufferSize() > e_most_kept_bytes)
        Clear();
    m_kept_bytes += pixels->GetBufferSize();
    m_kept.emplace(SDF::Identity(image.GetImageXObject()), Kept{pixels, GetColorSpace(image, pixels->GetFormat())});
}

void ImageStore::Clear() {
    m_kept.clear();
    m_kept_bytes = 0;
    m_drawn_before.clear();
}

}  // namespace vnx::PDF
