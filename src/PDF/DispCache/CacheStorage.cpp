#include "PDF/DispCache/CacheStorage.h"

#include <fcntl.h>
#include <sys/mman.h>

#include <cerrno>

#include "Common/Exception.h"
#include "PDF/DispCache/CacheException.h"
#include "Platform/FileSystem.h"

namespace vnx::PDF {
namespace {

/// Really takes the room: a hole in a mapped file kills the process when the disk is full.
bool Reserve(const Platform::File& file, uint64_t offset, uint64_t size) {
    int error = EINTR;
    while (error == EINTR)
        error = posix_fallocate(file.GetDescriptor(), static_cast<off_t>(offset), static_cast<off_t>(size));
    return error == 0;
}

}  // namespace

std::span<uint8_t> MemStorage::Grow(uint64_t size) {
    try {
        return m_blocks.emplace_back(size).Bytes();
    } catch (const Common::BadAllocException&) {
        throw CacheException();
    }
}

DiskStorage::~DiskStorage() {
    for (const std::span<uint8_t> block : m_blocks)
        munmap(block.data(), block.size());
    if (m_has_file)
        Platform::Remove(m_path);
}

std::span<uint8_t> DiskStorage::Grow(uint64_t size) {
    const auto file =
        Platform::File::Open(m_path, m_has_file ? Platform::File::e_update : Platform::File::e_create_private);
    m_has_file |= file != nullptr;
    if (!file || !Reserve(*file, m_size, size))
        throw CacheException();
    void* block =
        mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file->GetDescriptor(), static_cast<off_t>(m_size));
    if (block == MAP_FAILED)
        throw CacheException();
    m_size += size;
    return m_blocks.emplace_back(static_cast<uint8_t*>(block), size);
}

}  // namespace vnx::PDF
