/*
 * Pulls packed rows out of the attached filter through SampleRows and delivers one unpacked row
 * for each call of Process.
 */
#include "PDF/Image/Converters/ImageByteNormalizer.h"

#include "PDF/Image/ImageGeometry.h"

namespace vnx::PDF {

ImageByteNormalizer::ImageByteNormalizer(std::unique_ptr<Filters::Filter> source, int width, int components,
                                         int bits_per_sample, bool scale)
    : BufFilter(std::move(source), ImageGeometry(width, 1, components, 8).GetRowBytes(), true),
      m_rows(*mp_attached, width, components, bits_per_sample),
      m_scale(scale) {}

void ImageByteNormalizer::Flush() {
    // The lent row must be consumed while the source's window still stands, so this comes before
    // the source's own flush.
    m_rows.Release();
    mp_attached->Flush();
}

size_t ImageByteNormalizer::Process() {
    if (!m_rows.HasKnownDepth())
        return 0;
    const std::span<const uint8_t> row = m_rows.Next();
    const size_t count = m_rows.CountSamples(row);
    m_rows.Unpack(row.data(), count, m_scale, Buffer().data());
    return count;
}

}  // namespace vnx::PDF
