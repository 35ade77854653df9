/*
 * Gathers bytes that arrive in pieces of any length into rows, and writes each full row behind an
 * "up" predictor byte; m_column and the two row buffers carry an unfinished row over to the next
 * call.
 */
#include "Filters/PNGPredictorEncode.h"

#include <utility>

#include "Filters/PNGPredictor.h"
#include "Filters/RowSize.h"

namespace vnx::Filters {

PNGPredictorEncode::PNGPredictorEncode(std::unique_ptr<Filter> destination, int columns)
    : WritingFilter(std::move(destination)), m_above(RowSize(columns, 1, 8)), m_difference(m_above.size()) {}

void PNGPredictorEncode::Encode(std::span<const uint8_t> data) {
    for (const uint8_t byte : data) {
        // The exchange yields the byte above and stores this one for the next row. The difference
        // wraps: 4 below 250 gives 10.
        m_difference[m_column] = byte - std::exchange(m_above[m_column], byte);
        if (++m_column < m_above.size())
            continue;
        m_destination.WriteUChar(e_png_up);
        m_destination.WriteBuffer(m_difference);
        m_column = 0;
    }
}

}  // namespace vnx::Filters
