/*
 * Keeps a stream in one block of memory, first as a growing output and then, after
 * SetAsInputFilter, as a seekable input. Its user asks Begin and Size for a window at the current
 * position, reads or fills it, and reports the amount with Consume. mp_data points into the block
 * that mp_storage owns or at the caller's bytes. Reserve replaces the block, so a pointer from
 * Begin must not be kept across calls that may grow it.
 */
#include "Filters/MemoryFilter.h"

#include <algorithm>
#include <utility>

#include "Common/Exception.h"

namespace vnx::Filters {

MemoryFilter::MemoryFilter(size_t buf_sz, bool is_input) : m_is_input(is_input) {
    // Process doubles a full buffer, which would get nowhere from a capacity of 0.
    constexpr size_t min_capacity = 64;
    Reserve(std::max(buf_sz, min_capacity));
    if (is_input) {
        m_size = buf_sz;
        std::fill_n(mp_data, m_size, 0);
    }
}

// The window of an input is only ever read.
MemoryFilter::MemoryFilter(std::span<const uint8_t> bytes)
    : mp_data(const_cast<uint8_t*>(bytes.data())), m_capacity(bytes.size()), m_size(bytes.size()) {}

std::unique_ptr<MemoryFilter> MemoryFilter::FromCopy(std::span<const uint8_t> bytes) {
    auto filter = std::make_unique<MemoryFilter>(bytes);
    // Reserve copies from wherever mp_data points, so it swaps the caller's bytes for a block of
    // the filter's own.
    filter->Reserve(bytes.size());
    return filter;
}

std::unique_ptr<MemoryFilter> MemoryFilter::Holding(std::vector<uint8_t> bytes) {
    const auto held = std::make_shared<std::vector<uint8_t>>(std::move(bytes));
    auto filter = std::make_unique<MemoryFilter>(*held);
    // Shares ownership of the whole vector but points at its bytes, so they are not copied again.
    filter->mp_storage = std::shared_ptr<uint8_t[]>(held, held->data());
    return filter;
}

void MemoryFilter::Reserve(size_t capacity) {
    std::shared_ptr<uint8_t[]> storage(new uint8_t[capacity]);
    std::copy_n(mp_data, m_size, storage.get());
    mp_storage = std::move(storage);
    mp_data = mp_storage.get();
    m_capacity = capacity;
}

void MemoryFilter::SetAsInputFilter() {
    if (std::exchange(m_is_input, true))
        return;
    // The stream length and what remains of it are reset too, so that reading is bounded by m_size
    // alone.
    m_position = m_count = 0;
    m_remaining = m_stream_length = std::numeric_limits<uint64_t>::max();
}

void MemoryFilter::Reset() {
    m_position = m_count = 0;
    if (!m_is_input)
        m_size = 0;
}

size_t MemoryFilter::Process() {
    if (m_is_input)
        return 0;
    // A full buffer doubles, from 64 bytes to 128. After a seek to 5000 in those 64 bytes, it
    // grows to 6024.
    Reserve(m_position == m_capacity ? 2 * m_capacity : std::max(m_position + 1024, m_capacity + m_capacity / 2));
    return m_capacity - m_position;
}

uint8_t* MemoryFilter::Begin() {
    if (m_position >= m_capacity)
        Process();
    return mp_data + m_position;
}

size_t MemoryFilter::Size() {
    if (m_is_input)
        return std::min<uint64_t>(m_size - m_position, m_remaining);
    return m_position < m_capacity ? m_capacity - m_position : Process();
}

void MemoryFilter::Consume(size_t num_bytes) {
    if (m_is_input) {
        m_remaining -= std::min<uint64_t>(num_bytes, m_remaining);
    } else if (num_bytes > 0) {
        // The gap left by a seek holds leftovers of the allocation. With size 10 and position 20,
        // bytes 10 to 19 are cleared, before m_size moves past them.
        if (m_position > m_size)
            std::fill(mp_data + m_size, mp_data + m_position, 0);
        m_size = std::max(m_size, m_position + num_bytes);
    }
    m_position += num_bytes;
    m_count += num_bytes;
}

std::span<const uint8_t> MemoryFilter::PeekRest(size_t limit) {
    if (!m_is_input || Size() > limit)
        return {};
    return {Begin(), Size()};
}

uint64_t MemoryFilter::SetCount(uint64_t new_count) { return std::exchange(m_count, new_count); }

void MemoryFilter::Seek(int64_t offset, ReferencePos origin) {
    const size_t base = origin == e_begin ? 0 : origin == e_cur ? m_position : m_size;
    int64_t place = 0;
    // The builtin adds the unsigned base and signed offset exactly, so a sum that doesn't fit or
    // is negative fails.
    VNX_CHECK(!__builtin_add_overflow(base, offset, &place) && place >= 0, "File seek failed");
    VNX_CHECK(!m_is_input || static_cast<size_t>(place) <= m_size, "File seek failed");
    m_position = place;
    m_count = 0;
}

std::unique_ptr<Filter> MemoryFilter::CreateInputIterator() const {
    VNX_CHECK(CanSeek() && IsInputFilter(), "CreateInputIterator is not supported by this filter");
    auto iterator = std::make_unique<MemoryFilter>(GetData());
    iterator->mp_storage = mp_storage;
    iterator->SetStreamLength(m_stream_length);
    return iterator;
}

}  // namespace vnx::Filters
