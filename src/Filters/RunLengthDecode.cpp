/*
 * Expands length codes and their data into the buffer until code 128 or the end of the input.
 */
#include "Filters/RunLengthDecode.h"

#include <algorithm>

namespace vnx::Filters {

size_t RunLengthDecode::Process() {
    constexpr int end_of_data = 128;
    constexpr size_t longest_run = 128;
    size_t size = 0;
    // Starts a run only where the longest fits, so none is split between two calls.
    while (!m_is_finished && size + longest_run <= Buffer().size()) {
        uint8_t* const out = Buffer().data() + size;
        const int code = m_source.Get();
        if (code < 0 || code == end_of_data) {
            m_is_finished = true;
        } else if (code < end_of_data) {
            const size_t length = code + 1;
            std::fill(out + m_source.Read(out, length), out + length, 0xFF);
            size += length;
        } else {
            // Code 255 repeats the next byte twice, code 129 repeats it 128 times.
            const size_t length = 257 - code;
            std::fill_n(out, length, static_cast<uint8_t>(m_source.Get()));
            size += length;
        }
    }
    return size;
}

}  // namespace vnx::Filters
