/*
 * Fills one buffer from both inputs in turn, so a window may hold the end of the first and the
 * start of the second. An input that fills the buffer stays current, since it may have more.
 */
#include "Filters/ChainedFilter.h"

#include "Filters/FilterReader.h"

namespace vnx::Filters {

size_t ChainedFilter::Process() {
    size_t size = 0;
    for (; m_current < m_filters.size(); ++m_current) {
        FilterReader reader(*m_filters[m_current]);
        size += reader.Read(Buffer().subspan(size));
        reader.CleanUp();
        if (size == Buffer().size())
            break;
    }
    return size;
}

}  // namespace vnx::Filters
