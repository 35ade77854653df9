#include "Filters/FilterReader.h"

#include <algorithm>
#include <cstring>

#include "Common/Allocators.h"
#include "Common/Exception.h"
#include "Common/Limits.h"

namespace vnx::Filters {
namespace {

/// Growing to many megabytes in small pages took a quarter of the time for drawing a large map.
void MakeRoom(std::vector<uint8_t>& buffer, size_t size) {
    if (size <= buffer.capacity())
        return;
    if (size < e_huge_page_size / 2) {
        buffer.reserve(std::max(size, 2 * buffer.capacity()));
        PrepareToFill(buffer.data() + buffer.size(), size - buffer.size());
        return;
    }
    std::vector<uint8_t> larger;
    larger.reserve(std::max(size, 2 * buffer.capacity()) + 3 * e_huge_page_size);
    PreferHugePages(larger.data(), larger.capacity());
    larger.assign(buffer.begin(), buffer.end());
    buffer = std::move(larger);
}

}  // namespace

size_t FilterReader::Read(void* buf, size_t buf_size) {
    size_t total = 0;
    while (total < buf_size && (mp_cur != mp_end || FillBuffer())) {
        const size_t count = std::min<size_t>(buf_size - total, mp_end - mp_cur);
        std::memcpy(static_cast<uint8_t*>(buf) + total, mp_cur, count);
        mp_cur += count;
        total += count;
    }
    return total;
}

size_t FilterReader::Unread(size_t count) {
    count = std::min<size_t>(count, mp_cur - mp_begin);
    mp_cur -= count;
    return count;
}

uint64_t FilterReader::Skip(uint64_t count) {
    uint64_t total = 0;
    while (total < count && (mp_cur != mp_end || FillBuffer())) {
        const size_t step = std::min<uint64_t>(count - total, mp_end - mp_cur);
        mp_cur += step;
        total += step;
    }
    return total;
}

uint64_t FilterReader::TotalFilterSize() {
    VNX_CHECK(mp_filter && mp_filter->CanSeek(), "Need a seekable filter");
    CleanUp();
    return GetFileSize(*mp_filter);
}

size_t ReadAllToBuffer(FilterReader& reader, std::vector<uint8_t>& buffer, size_t chunk, uint64_t max_size) {
    constexpr size_t max_guess = 16 << 20;  // the guess may come from a file
    const uint64_t limit = std::min<uint64_t>(max_size, Common::Limits::max_stream_bytes);
    buffer.clear();
    buffer.reserve(std::min(chunk, max_guess));
    for (auto window = reader.Window(); !window.empty(); window = reader.Window()) {
        VNX_CHECK(buffer.size() + window.size() <= limit, "Stream exceeds the maximum size");
        MakeRoom(buffer, buffer.size() + window.size());
        buffer.insert(buffer.end(), window.begin(), window.end());
        reader.Advance(window.size());
    }
    return buffer.size();
}

std::vector<uint8_t> ReadAll(Filter& input, uint64_t max_size) {
    FilterReader reader(input);
    std::vector<uint8_t> bytes;
    ReadAllToBuffer(reader, bytes, 0, max_size);
    return bytes;
}

}  // namespace vnx::Filters
