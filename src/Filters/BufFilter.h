#pragma once

#include <span>

#include "Filters/Filter.h"

namespace vnx::Filters {

/// A filter whose window lies in a buffer. A subclass needs only GetName and Process:
/// - an input fills Buffer() from its start and returns how many bytes it put there, 0 at the end;
/// - an output passes Pending() on and returns Buffer().size(); its Flush calls Drain.
class VNX_API BufFilter : public Filter {
public:
    /// Large enough to make the calls per window vanish, small enough to stay in the cache.
    static constexpr size_t e_default_size = 16 * 1024;

    /// Without a `buffer` of the caller's, it allocates one and leaves it uninitialised.
    BufFilter(std::unique_ptr<Filter> attached, size_t buf_sz, bool is_input, uint8_t* buffer = nullptr);

    bool IsInputFilter() const override { return m_is_input; }

    uint8_t* Begin() override;
    size_t Size() override;
    void Consume(size_t num_bytes) override;
    uint64_t Count() const override { return m_count; }
    uint64_t SetCount(uint64_t new_count) override;
    void Flush() override {}

    /// The count becomes 0, and what the buffer holds is dropped.
    virtual void Reset();

protected:
    std::span<uint8_t> Buffer() const { return m_buffer; }
    /// What was written since the last Process.
    std::span<uint8_t> Pending() const { return {m_buffer.data(), mp_window}; }

    /// Replaces the buffer by one of zeros. This and UseBuffer drop the window; Process may call them.
    void AllocateBuffer(size_t size);
    /// Lets the window lie in memory that the filter has anyway, which saves a copy.
    void UseBuffer(std::span<uint8_t> memory);
    /// Calls Process now and starts a new window.
    void Drain();

    uint8_t* mp_window = nullptr;
    size_t m_window_size = 0;
    uint64_t m_count = 0;
    bool m_is_input;

private:
    std::unique_ptr<uint8_t[]> mp_storage;
    std::span<uint8_t> m_buffer;
};

}  // namespace vnx::Filters
