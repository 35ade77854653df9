#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "Common/AlignedBuffer.h"

namespace vnx::PDF {

/// Blocks of bytes that stay where they are until the storage ends.
class CacheStorage {
public:
    /// Block sizes are multiples of this.
    static constexpr uint64_t e_granularity = 64 << 10;

    virtual ~CacheStorage() = default;

    /// Throws `CacheException` when there is no room.
    virtual std::span<uint8_t> Grow(uint64_t size) = 0;
};

class MemStorage : public CacheStorage {
public:
    std::span<uint8_t> Grow(uint64_t size) override;

private:
    std::vector<Common::AlignedBuffer> m_blocks;
};

/// The blocks are mapped from a private file, so the system can take their memory back. It holds no descriptor.
class DiskStorage : public CacheStorage {
public:
    explicit DiskStorage(std::string path) : m_path(std::move(path)) {}
    ~DiskStorage() override;

    std::span<uint8_t> Grow(uint64_t size) override;

private:
    std::string m_path;
    bool m_has_file = false;
    uint64_t m_size = 0;
    std::vector<std::span<uint8_t>> m_blocks;
};

}  // namespace vnx::PDF
