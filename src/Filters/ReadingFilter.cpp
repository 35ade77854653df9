/*
 * Keeps the reader m_source on the same filter that the base class holds, when one is attached or
 * released.
 */
#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

ReadingFilter::ReadingFilter(std::unique_ptr<Filter> source, size_t buf_sz)
    : BufFilter(std::move(source), buf_sz, true) {
    m_source.AttachFilter(mp_attached.get());
}

void ReadingFilter::AttachFilter(std::unique_ptr<Filter> source) {
    m_source.AttachFilter(source.get());
    Filter::AttachFilter(std::move(source));
}

std::unique_ptr<Filter> ReadingFilter::ReleaseAttachedFilter() {
    // Needs the source still attached, and leaves it just behind the bytes taken.
    m_source.CleanUp();
    m_source.AttachFilter(nullptr);
    return Filter::ReleaseAttachedFilter();
}

void ReadingFilter::Flush() { m_source.Flush(); }

}  // namespace vnx::Filters
