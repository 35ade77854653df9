#pragma once

#include <limits>
#include <span>

#include "Filters/Filter.h"

namespace vnx::Filters {

/// The base of inputs that can fetch a block from any offset. A seek within the last block costs nothing.
/// Blocks are small after a jump, as when objects are looked up, and grow while reading goes straight on.
class VNX_API RandomAccessFilter : public Filter {
public:
    bool IsInputFilter() const override { return true; }
    uint8_t* Begin() override;
    size_t Size() override;
    void Consume(size_t num_bytes) override;
    std::span<const uint8_t> PeekRest(size_t limit) override;
    uint64_t Count() const override { return m_count; }
    uint64_t SetCount(uint64_t new_count) override;
    /// Counts the bytes consumed from now on, wherever seeks lead.
    void SetStreamLength(uint64_t bytes) override { m_remaining = bytes; }
    void Flush() override {}

    bool CanSeek() const override { return true; }
    /// Throws unless the place lies between 0 and the size.
    void Seek(int64_t offset, ReferencePos origin = e_begin) override;
    int64_t Tell() override { return m_position; }

protected:
    /// Less than was asked for only at the end of the data.
    virtual size_t ReadAt(int64_t offset, std::span<uint8_t> buffer) = 0;
    virtual int64_t GetTotalSize() const = 0;

    size_t Process() override;
    int64_t Locate(int64_t offset, ReferencePos origin) const;

    int64_t m_position = 0;
    uint64_t m_count = 0;
    uint64_t m_remaining = std::numeric_limits<uint64_t>::max();

private:
    size_t BufferedSize() const;
    void ReadBlock(size_t size);

    std::unique_ptr<uint8_t[]> mp_block;
    size_t m_block_capacity = 0;
    size_t m_block_size = 0;
    int64_t m_block_offset = 0;
};

}  // namespace vnx::Filters
