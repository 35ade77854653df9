#pragma once

#include <span>
#include <vector>

#include "Filters/FilterRWBase.h"

namespace vnx::Filters {

/// Reads bytes from an input filter.
class VNX_API FilterReader : public FilterRWBase {
public:
    FilterReader() : FilterRWBase(nullptr) {}
    explicit FilterReader(Filter& input) : FilterRWBase(&input) {}

    /// -1 at the end of the data.
    int Get() { return mp_cur != mp_end || FillBuffer() ? *mp_cur++ : -1; }
    int Peek() { return mp_cur != mp_end || FillBuffer() ? *mp_cur : -1; }

    /// Less than `buf_size` only at the end of the data.
    size_t Read(void* buf, size_t buf_size);
    size_t Read(std::span<uint8_t> buffer) { return Read(buffer.data(), buffer.size()); }

    /// The next bytes, in the filter's own memory; none only at the end of the data. Say with Advance how many you
    /// took.
    std::span<const uint8_t> Window() {
        if (mp_cur == mp_end)
            FillBuffer();
        return {mp_cur, mp_end};
    }
    /// At most the size of the last Window().
    void Advance(size_t count) { mp_cur += count; }
    /// Gives back up to `count` bytes, as far as they lie in the present window. Returns how many.
    size_t Unread(size_t count);
    /// Passes over any number of bytes. Returns how many there were.
    uint64_t Skip(uint64_t count);

    /// The size of an input that can seek.
    uint64_t TotalFilterSize();
};

/// Reads all that is left into `buffer` and returns its size. `chunk` is a guess at that size.
/// Throws when the data passes `max_size` or `Common::Limits::max_stream_bytes`.
VNX_API size_t ReadAllToBuffer(FilterReader& reader, std::vector<uint8_t>& buffer, size_t chunk = 0,
                               uint64_t max_size = UINT64_MAX);
VNX_API std::vector<uint8_t> ReadAll(Filter& input, uint64_t max_size = UINT64_MAX);

}  // namespace vnx::Filters
