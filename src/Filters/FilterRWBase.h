#pragma once

#include "Filters/Filter.h"

namespace vnx::Filters {

/// What reader and writer share: a hold on the window of a filter, which they don't own.
/// The used part of the window is reported late, by the calls below, and never by the destructor:
/// whoever writes must end with Flush or FlushAll.
class VNX_API FilterRWBase {
public:
    /// What was used of the previous filter's window stays unreported.
    void AttachFilter(Filter* filter) {
        mp_filter = filter;
        mp_begin = mp_cur = mp_end = nullptr;
    }
    void AttachFilter(Filter& filter) { AttachFilter(&filter); }
    Filter* GetAttachedFilter() const { return mp_filter; }

    /// Reports what was used and lets go of the window, so that the filter can be used directly.
    void CleanUp();
    /// Reports what was used and takes the filter's next window. Returns its size.
    size_t FillBuffer();

    void Seek(int64_t offset, Filter::ReferencePos origin = Filter::e_begin);
    int64_t Tell();
    uint64_t Count();
    void Flush();
    void FlushAll();

protected:
    explicit FilterRWBase(Filter* filter) : mp_filter(filter) {}

    Filter* mp_filter;
    uint8_t* mp_cur = nullptr;
    uint8_t* mp_begin = nullptr;
    uint8_t* mp_end = nullptr;
};

}  // namespace vnx::Filters
