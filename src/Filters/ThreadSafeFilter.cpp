#include "Filters/ThreadSafeFilter.h"

#include <mutex>

#include "Common/Exception.h"
#include "Filters/FilterReader.h"

namespace vnx::Filters {

struct ThreadSafeFilter::Shared {
    std::unique_ptr<Filter> base;
    std::string name;
    int64_t size = 0;
    std::mutex mutex;
};

ThreadSafeFilter::ThreadSafeFilter(std::unique_ptr<Filter> base) : mp_shared(std::make_shared<Shared>()) {
    VNX_CHECK(base && base->CanSeek() && base->IsInputFilter(), "Provided filter is not a seekable input filter");
    mp_shared->size = GetFileSize(*base);
    mp_shared->name = std::string("ThreadSafeFilter: ") + base->GetName();
    mp_shared->base = std::move(base);
}

const char* ThreadSafeFilter::GetName() const { return mp_shared->name.c_str(); }

const UString& ThreadSafeFilter::GetFilePath() const { return mp_shared->base->GetFilePath(); }

int64_t ThreadSafeFilter::GetTotalSize() const { return mp_shared->size; }

std::unique_ptr<Filter> ThreadSafeFilter::CreateInputIterator() const {
    return std::unique_ptr<Filter>(new ThreadSafeFilter(mp_shared));
}

size_t ThreadSafeFilter::ReadAt(int64_t offset, std::span<uint8_t> buffer) {
    const std::lock_guard guard(mp_shared->mutex);
    FilterReader reader(*mp_shared->base);
    reader.Seek(offset);
    return reader.Read(buffer);
}

}  // namespace vnx::Filters
