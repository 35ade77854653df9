#pragma once

#include "Filters/RandomAccessFilter.h"

namespace vnx::Platform {
class File;
}

namespace vnx::Filters {

/// The file that a document is read from. Its iterators share one descriptor and read on any thread without a lock.
/// It reads blocks rather than mapping memory, so a file that another program cuts short ends early and crashes nobody.
class VNX_API MappedFile : public RandomAccessFilter {
public:
    explicit MappedFile(const UString& filename);
    /// Over a file that is open already, as long as it is now.
    MappedFile(std::shared_ptr<Platform::File> file, const UString& filename);
    /// Unless this is an iterator, its iterators find the end of their data from now on.
    ~MappedFile() override;

    /// As it was when the file was opened.
    uint64_t FileSize() const { return static_cast<uint64_t>(GetTotalSize()); }
    const std::shared_ptr<Platform::File>& GetFile() const;

    const char* GetName() const override { return "MappedFile"; }
    /// Starts at 0.
    std::unique_ptr<Filter> CreateInputIterator() const override;
    /// As it was given.
    const UString& GetFilePath() const override;

protected:
    size_t ReadAt(int64_t offset, std::span<uint8_t> buffer) override;
    int64_t GetTotalSize() const override;

private:
    struct Shared;
    explicit MappedFile(std::shared_ptr<Shared> shared);

    std::shared_ptr<Shared> mp_shared;
    bool m_is_primary = false;
};

}  // namespace vnx::Filters
