/*
 * Moves a window through a buffer: unread data for an input, free room for an output. Begin and
 * Size call Process through Drain once the window is empty, and Consume shortens it from the front
 * while it counts.
 */
#include "Filters/BufFilter.h"

#include <utility>

namespace vnx::Filters {

BufFilter::BufFilter(std::unique_ptr<Filter> attached, size_t buf_sz, bool is_input, uint8_t* buffer)
    : Filter(std::move(attached)), m_is_input(is_input) {
    if (!buffer && buf_sz > 0)
        mp_storage = std::make_unique_for_overwrite<uint8_t[]>(buf_sz);
    UseBuffer({buffer ? buffer : mp_storage.get(), buf_sz});
}

uint8_t* BufFilter::Begin() {
    if (m_window_size == 0)
        Drain();
    return mp_window;
}

size_t BufFilter::Size() {
    if (m_window_size == 0)
        Drain();
    return m_window_size;
}

void BufFilter::Consume(size_t num_bytes) {
    m_count += num_bytes;
    mp_window += num_bytes;
    m_window_size -= num_bytes;
}

uint64_t BufFilter::SetCount(uint64_t new_count) { return std::exchange(m_count, new_count); }

void BufFilter::Reset() {
    m_count = 0;
    UseBuffer(m_buffer);
}

void BufFilter::AllocateBuffer(size_t size) {
    mp_storage = std::make_unique<uint8_t[]>(size);
    UseBuffer({mp_storage.get(), size});
}

void BufFilter::UseBuffer(std::span<uint8_t> memory) {
    m_buffer = memory;
    mp_window = memory.data();
    // An input starts with an empty window, so the first Begin or Size fetches data; an output
    // starts with the whole buffer as room.
    m_window_size = m_is_input ? 0 : memory.size();
}

void BufFilter::Drain() {
    m_window_size = Process();
    // Must follow Process, which may have replaced the buffer.
    mp_window = m_buffer.data();
}

}  // namespace vnx::Filters
