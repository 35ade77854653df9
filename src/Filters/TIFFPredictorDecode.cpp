#include "Filters/TIFFPredictorDecode.h"

#include "Filters/BitStream.h"
#include "Filters/MemoryFilter.h"
#include "Filters/RowSize.h"

namespace vnx::Filters {

TIFFPredictorDecode::TIFFPredictorDecode(std::unique_ptr<Filter> source, int columns, int colors, int bpc)
    : ReadingFilter(std::move(source), 0), m_columns(columns), m_colors(colors), m_bpc(bpc) {
    VNX_CHECK(colors <= 256, "Bad image row");
    AllocateBuffer(RowSize(columns, colors, bpc));
}

size_t TIFFPredictorDecode::Process() {
    const std::span<uint8_t> row = Buffer();
    if (m_source.Read(row) == 0)
        return 0;
    if (m_bpc != 8) {
        AccumulatePacked();
        return row.size();
    }
    const size_t colors = m_colors;
    for (size_t component = 0; component < colors; ++component) {
        uint8_t sum = 0;
        for (size_t i = component; i < row.size(); i += colors)
            row[i] = sum += row[i];
    }
    return row.size();
}

/// In place: the writer stores a byte only after the reader has taken it.
void TIFFPredictorDecode::AccumulatePacked() {
    MemoryFilter row(Buffer());
    BitStreamReader differences(row, m_bpc);
    BitStreamBufWriter samples(Buffer().data(), m_bpc);
    std::vector<uint32_t> sums(m_colors);
    for (size_t x = 0; x < m_columns; ++x)
        for (uint32_t& sum : sums)
            samples.WriteBits(sum += differences.GetSample());
    samples.Flush();
}

}  // namespace vnx::Filters
