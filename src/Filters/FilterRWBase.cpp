#include "Filters/FilterRWBase.h"

#include "Common/Exception.h"

namespace vnx::Filters {
namespace {

Filter& RequireAttached(Filter* filter) {
    VNX_CHECK(filter, "No filter is attached");
    return *filter;
}

}  // namespace

void FilterRWBase::CleanUp() {
    const size_t used = mp_cur - mp_begin;
    mp_begin = mp_cur = mp_end = nullptr;
    if (used > 0)
        mp_filter->Consume(used);
}

size_t FilterRWBase::FillBuffer() {
    CleanUp();
    const size_t size = mp_filter ? mp_filter->Size() : 0;
    if (size > 0) {
        mp_begin = mp_cur = mp_filter->Begin();
        mp_end = mp_begin + size;
    }
    return size;
}

void FilterRWBase::Seek(int64_t offset, Filter::ReferencePos origin) {
    CleanUp();
    RequireAttached(mp_filter).Seek(offset, origin);
}

int64_t FilterRWBase::Tell() {
    CleanUp();
    return RequireAttached(mp_filter).Tell();
}

uint64_t FilterRWBase::Count() {
    CleanUp();
    return RequireAttached(mp_filter).Count();
}

void FilterRWBase::Flush() {
    CleanUp();
    if (mp_filter)
        mp_filter->Flush();
}

void FilterRWBase::FlushAll() {
    CleanUp();
    if (mp_filter)
        mp_filter->FlushAll();
}

}  // namespace vnx::Filters
