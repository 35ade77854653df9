/*
 * Decodes an image for drawing, either whole when first needed or one band at a time, and cuts the
 * placement down to what the data covers. Whether the band pipeline was made decides which way
 * Prepare goes.
 */
#include "PDF/Render/PDFAGG/Images/DecodedImage.h"

#include <utility>

#include "PDF/Image/Levels/ImagePipeline.h"
#include "PDF/Utility/Threads.h"

namespace vnx::PDF {
namespace {

constexpr uint64_t e_band_bytes = 1 << 20;

}  // namespace

DecodedImage::DecodedImage(RenderContext& context, std::shared_ptr<CachedImage> pixels, const ImageBase& source,
                           Extent extent)
    : m_context(context), m_pixels(std::move(pixels)), m_source(source) {
    if (extent == e_whole || m_pixels->PaintsNothing())
        return;
    // A buffer of two and a half megabytes gives 3 bands.
    m_band_count = static_cast<int>(m_pixels->GetBufferSize() / e_band_bytes + 1);
    mp_bands = std::make_unique<ImagePipeline>(*m_pixels, source);
}

DecodedImage::DecodedImage(DecodedImage&&) = default;
DecodedImage::~DecodedImage() = default;

bool DecodedImage::Prepare(ImagePlacement& band) {
    if (m_pixels->PaintsNothing())
        return false;
    const int threads = PlanThreads(m_context.options.GetImageThreadRequest());
    if (mp_bands) {
        const auto [first, end] = band.FindRows(m_pixels->GetHeight(), m_pixels->GetMipLevels().last);
        m_pixels->DecodeBand(*mp_bands, first, end, threads, m_context.cancel);
    } else if (!m_pixels->IsComplete()) {
        m_pixels->Decode(m_source, threads, m_context.cancel);
    }
    // The flag is set only once there is a message, so an error that first shows in a later band
    // is still reported, and just once.
    if (!m_pixels->GetErrorMessage().empty() && !std::exchange(m_has_reported, true))
        m_context.Report(m_pixels->GetErrorMessage());

    // Pixels still incomplete after decoding count as nothing, which empties the box and makes the
    // result false.
    band.KeepTop(m_pixels->IsComplete() ? m_pixels->GetValidFraction() : 0);
    return !band.GetBox().IsEmpty();
}

}  // namespace vnx::PDF
