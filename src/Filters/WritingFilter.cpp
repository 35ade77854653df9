#include "Filters/WritingFilter.h"

#include <algorithm>

namespace vnx::Filters {

WritingFilter::WritingFilter(std::unique_ptr<Filter> destination, size_t buf_sz)
    : BufFilter(std::move(destination), std::max<size_t>(buf_sz, 1), false) {
    m_destination.AttachFilter(mp_attached.get());
}

void WritingFilter::AttachFilter(std::unique_ptr<Filter> destination) {
    m_destination.AttachFilter(destination.get());
    Filter::AttachFilter(std::move(destination));
}

std::unique_ptr<Filter> WritingFilter::ReleaseAttachedFilter() {
    m_destination.CleanUp();
    m_destination.AttachFilter(nullptr);
    return Filter::ReleaseAttachedFilter();
}

size_t WritingFilter::Process() {
    if (m_is_finished)
        return 0;
    Encode(Pending());
    m_destination.CleanUp();
    return Buffer().size();
}

void WritingFilter::Flush() {
    if (m_is_finished)
        return;
    Drain();
    m_is_finished = true;
    m_window_size = 0;
    EndStream();
    m_destination.Flush();
}

}  // namespace vnx::Filters
