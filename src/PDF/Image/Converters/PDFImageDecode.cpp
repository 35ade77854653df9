/*
 * Maps each sample linearly onto the two Decode numbers of its component and packs the results at
 * the same depth, one row for each call of Process. The array is read once, at construction, and
 * SampleRows supplies the rows.
 */
#include "PDF/Image/Converters/PDFImageDecode.h"

#include <algorithm>

#include "Common/Numeric.h"
#include "Common/PackedSamples.h"
#include "Filters/BitStream.h"
#include "PDF/Image/ImageGeometry.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

PDFImageDecode::PDFImageDecode(std::unique_ptr<Filters::Filter> source, int width, int components, int bits_per_sample,
                               SDF::Obj* decode)
    : BufFilter(std::move(source), ImageGeometry(width, 1, components, bits_per_sample).GetRowBytes(), true),
      m_rows(*mp_attached, width, components, bits_per_sample) {
    // Callers rely on this text: never mend it.
    VNX_CHECK(bits_per_sample >= 1 && bits_per_sample <= 32, "BitsPerSample per sample is not valid.");
    // Without an array m_decode stays empty, which Process takes as the sign to deliver nothing.
    for (size_t i = 0; decode && i < 2 * size_t(components); ++i)
        m_decode.push_back(decode->GetAt(i)->GetNumber());
}

void PDFImageDecode::Flush() {
    m_rows.Release();
    mp_attached->Flush();
}

size_t PDFImageDecode::Process() {
    if (m_decode.empty())
        return 0;
    const std::span<const uint8_t> row = m_rows.Next();
    const int bits = m_rows.GetBitsPerSample();

    if (bits == 1 && m_decode.size() == 2) {
        // Whole bytes are flipped, padding included: [1 0] turns 0xA0 into 0x5F.
        const uint8_t inversion = m_decode[0] != 0 ? 0xFF : 0;
        std::ranges::transform(row, Buffer().data(), [=](uint8_t byte) { return byte ^ inversion; });
        return row.size();
    }

    // The shift is done in 64 bits because a depth of 32 would overflow a 32-bit one.
    const double max_sample = static_cast<double>((uint64_t{1} << bits) - 1);
    const size_t count = m_rows.CountSamples(row);
    Filters::BitStreamBufWriter writer(Buffer().data(), bits);
    // The pair follows the component and wraps at the end: 0, 2, 4, 0 for three components. At 8
    // bits, [1 0] turns sample 55 into 255 - 55 = 200.
    for (size_t i = 0, pair = 0; i < count; ++i, pair = pair + 2 < m_decode.size() ? pair + 2 : 0) {
        const double low = m_decode[pair], range = m_decode[pair + 1] - low;
        writer.WriteBits(Common::SaturateCast<int64_t>(max_sample * low + m_rows.GetSample(row.data(), i) * range));
    }
    writer.Flush();
    return Common::PackedSize(count, bits);
}

}  // namespace vnx::PDF
