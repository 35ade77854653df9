/*
 * Serves reads at any offset out of one buffered block, which the derived class fills through
 * ReadAt. Size and Begin offer what the block holds from m_position on and fetch a new one when
 * nothing is left; Consume then moves the position. Seek changes only the position and the count,
 * so the block is used again if the new place lies within it.
 */
#include "Filters/RandomAccessFilter.h"

#include <algorithm>
#include <utility>

#include "Common/Allocators.h"
#include "Common/Exception.h"

namespace vnx::Filters {
namespace {

constexpr size_t e_small_block = 4 * 1024;
constexpr size_t e_large_block = 64 * 1024;

}  // namespace

size_t RandomAccessFilter::BufferedSize() const {
    const uint64_t passed = m_position - m_block_offset;  // huge for a position before the block
    return passed < m_block_size ? std::min<uint64_t>(m_block_size - passed, m_remaining) : 0;
}

void RandomAccessFilter::ReadBlock(size_t size) {
    // Emptied first, so that a throw below leaves no block whose offset and bytes disagree.
    m_block_size = 0;
    if (size > m_block_capacity) {
        mp_block = std::make_unique_for_overwrite<uint8_t[]>(size);
        PrepareToFill(mp_block.get(), size);
        m_block_capacity = size;
    }
    m_block_offset = m_position;
    m_block_size = ReadAt(m_position, {mp_block.get(), size});
}

size_t RandomAccessFilter::Process() {
    if (m_remaining == 0)
        return 0;
    // Who states a length will read it all.
    const bool has_length = m_remaining < uint64_t{1} << 62;
    // After a block of 4 KB at offset 0, any position below 8192 goes straight on and gets 8 KB
    // next. A position before the block wraps to a huge number and starts small again.
    const bool goes_straight_on = static_cast<uint64_t>(m_position - m_block_offset) < 2 * m_block_size;
    if (has_length)
        ReadBlock(std::min<uint64_t>(m_remaining, e_large_block));
    else
        ReadBlock(goes_straight_on ? std::clamp(2 * m_block_size, e_small_block, e_large_block) : e_small_block);
    return BufferedSize();
}

size_t RandomAccessFilter::Size() {
    const size_t size = BufferedSize();
    return size > 0 ? size : Process();
}

uint8_t* RandomAccessFilter::Begin() {
    return mp_block.get() + (RandomAccessFilter::Size() > 0 ? m_position - m_block_offset : 0);
}

void RandomAccessFilter::Consume(size_t num_bytes) {
    m_position += num_bytes;
    m_count += num_bytes;
    // Stops at 0. Without a stated length it counts down from the maximum, and Process takes
    // anything from 2^62 up as unlimited.
    m_remaining -= std::min<uint64_t>(num_bytes, m_remaining);
}

std::span<const uint8_t> RandomAccessFilter::PeekRest(size_t limit) {
    if (!IsInputFilter() || m_remaining == 0 || m_remaining > limit)
        return {};
    // The whole rest has to lie in one block, even one larger than e_large_block.
    if (BufferedSize() < m_remaining)
        ReadBlock(m_remaining);
    const uint8_t* const rest = Begin();
    return {rest, BufferedSize()};
}

uint64_t RandomAccessFilter::SetCount(uint64_t new_count) { return std::exchange(m_count, new_count); }

int64_t RandomAccessFilter::Locate(int64_t offset, ReferencePos origin) const {
    const int64_t base = origin == e_begin ? 0 : origin == e_cur ? m_position : GetTotalSize();
    int64_t place = 0;
    VNX_CHECK(!__builtin_add_overflow(base, offset, &place) && place >= 0, "File seek failed");
    return place;
}

void RandomAccessFilter::Seek(int64_t offset, ReferencePos origin) {
    const int64_t place = Locate(offset, origin);
    VNX_CHECK(place <= GetTotalSize(), "File seek failed");
    m_position = place;
    m_count = 0;
}

}  // namespace vnx::Filters
