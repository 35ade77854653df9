#pragma once

#include "Filters/RandomAccessFilter.h"

namespace vnx::Filters {

/// Lets several threads read one seekable input, each through an iterator of its own.
/// The input lives as long as the last of them.
class VNX_API ThreadSafeFilter : public RandomAccessFilter {
public:
    explicit ThreadSafeFilter(std::unique_ptr<Filter> base);

    uint64_t GetBaseSize() const { return static_cast<uint64_t>(GetTotalSize()); }

    const char* GetName() const override;
    /// Starts at 0.
    std::unique_ptr<Filter> CreateInputIterator() const override;
    const UString& GetFilePath() const override;

protected:
    size_t ReadAt(int64_t offset, std::span<uint8_t> buffer) override;
    int64_t GetTotalSize() const override;

private:
    struct Shared;
    explicit ThreadSafeFilter(std::shared_ptr<Shared> shared) : mp_shared(std::move(shared)) {}

    std::shared_ptr<Shared> mp_shared;
};

}  // namespace vnx::Filters
