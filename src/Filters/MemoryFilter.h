#pragma once

#include <limits>
#include <span>
#include <vector>

#include "Filters/Filter.h"

namespace vnx::Filters {

/// Bytes in memory: a buffer that grows while it is written, and is read back after SetAsInputFilter.
class VNX_API MemoryFilter : public Filter {
public:
    /// An output starts with room for `buf_sz` bytes. An input delivers `buf_sz` bytes, which its creator puts
    /// into GetBuffer() first.
    explicit MemoryFilter(size_t buf_sz = 0, bool is_input = false);
    /// Reads bytes that it doesn't own; they must outlive it.
    explicit MemoryFilter(std::span<const uint8_t> bytes);
    /// An input that owns a copy of the bytes.
    static std::unique_ptr<MemoryFilter> FromCopy(std::span<const uint8_t> bytes);
    static std::unique_ptr<MemoryFilter> Holding(std::vector<uint8_t> bytes);

    /// The buffer moves when it grows.
    uint8_t* GetBuffer() const { return mp_data; }
    /// All that was written, or all that an input holds.
    std::span<const uint8_t> GetData() const { return {mp_data, m_size}; }

    /// From now on, reads what was written, from its start.
    void SetAsInputFilter();
    /// An output forgets what was written; an input goes back to its start.
    virtual void Reset();

    const char* GetName() const override { return "MemoryFilter"; }
    bool IsInputFilter() const override { return m_is_input; }
    uint8_t* Begin() override;
    size_t Size() override;
    void Consume(size_t num_bytes) override;
    std::span<const uint8_t> PeekRest(size_t limit) override;
    /// Of an output: the size of its data.
    uint64_t Count() const override { return m_is_input ? m_count : m_size; }
    uint64_t SetCount(uint64_t new_count) override;
    void SetStreamLength(uint64_t bytes) override { m_remaining = m_stream_length = bytes; }
    void Flush() override {}

    bool CanSeek() const override { return true; }
    /// An output may seek beyond its end; the gap is filled with zeros when something is written there.
    void Seek(int64_t offset, ReferencePos origin = e_begin) override;
    int64_t Tell() override { return static_cast<int64_t>(m_position); }
    /// Starts at 0, with the same stream length. It shares a buffer that this filter owns, and may outlive the filter.
    std::unique_ptr<Filter> CreateInputIterator() const override;

protected:
    size_t Process() override;

private:
    void Reserve(size_t capacity);

    std::shared_ptr<uint8_t[]> mp_storage;  // null for the caller's bytes
    uint8_t* mp_data = nullptr;
    size_t m_capacity = 0;
    size_t m_size = 0;
    size_t m_position = 0;
    uint64_t m_count = 0;
    uint64_t m_stream_length = std::numeric_limits<uint64_t>::max();
    uint64_t m_remaining = m_stream_length;
    bool m_is_input = true;
};

/// An input over the caller's bytes, which must outlive it.
class VNX_API ExtBufInputFilter : public MemoryFilter {
public:
    explicit ExtBufInputFilter(std::span<const uint8_t> bytes) : MemoryFilter(bytes) {}
    ExtBufInputFilter(const void* buffer, size_t size) : MemoryFilter({static_cast<const uint8_t*>(buffer), size}) {}

    const char* GetName() const override { return "ExtBufInputFilter"; }
};

}  // namespace vnx::Filters
