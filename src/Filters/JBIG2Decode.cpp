/*
 * Decodes a JBIG2 page into an image of the size that the caller gives, all in one call of
 * Process. Global segments go to the decoder before the page's own, which may refer to them. The
 * page is then copied onto a white buffer, so that what it doesn't cover stays white.
 */
#include "Filters/JBIG2Decode.h"

#include <algorithm>
#include <utility>

#include "Filters/JBIG2/PageDecoder.h"
#include "Filters/RowSize.h"

namespace vnx::Filters {
namespace {

/// The page may have another size than the image. In JBIG2, 1 is black.
void CopyInverted(const JBIG2::Bitmap& page, std::span<uint8_t> image, size_t row_size) {
    // Rows and bytes are both limited to what page and image have in common.
    const int rows = static_cast<int>(std::min<size_t>(page.GetHeight(), image.size() / row_size));
    for (int y = 0; y < rows; ++y) {
        const std::span<const uint8_t> row = page.Row(y);
        std::ranges::transform(row.first(std::min(row.size(), row_size)), &image[y * row_size],
                               [](uint8_t byte) { return ~byte; });
    }
}

}  // namespace

JBIG2Decode::JBIG2Decode(std::unique_ptr<Filter> source, std::unique_ptr<Filter> globals, uint32_t width,
                         uint32_t height)
    : ReadingFilter(std::move(source), 0), mp_globals(std::move(globals)), m_width(width), m_height(height) {}

size_t JBIG2Decode::Process() {
    // Set before any decoding, so that a call after a failure doesn't start again.
    if (std::exchange(m_is_finished, true))
        return 0;
    VNX_CHECK(m_width > 0 && m_height > 0, JBIG2::e_damaged);
    const size_t row_size = RowSize(m_width, 1, 1), size = ImageSize(row_size, m_height);

    std::vector<uint8_t> global_segments, segments;
    if (const std::unique_ptr<Filter> globals = std::move(mp_globals))
        global_segments = ReadAll(*globals);
    ReadAllToBuffer(m_source, segments);
    JBIG2::PageDecoder decoder(m_width, m_height, global_segments.size() + segments.size());
    decoder.Read(global_segments);
    decoder.Read(segments);
    // A height of 0 means that no segment has described the page.
    m_is_damaged = decoder.IsDamaged() || decoder.GetPage().GetHeight() == 0;
    if (m_is_damaged)
        ReportDamage();

    AllocateBuffer(size);
    std::ranges::fill(Buffer(), 0xFF);
    CopyInverted(decoder.GetPage(), Buffer(), row_size);
    return size;
}

}  // namespace vnx::Filters
