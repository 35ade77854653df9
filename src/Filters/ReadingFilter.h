#pragma once

#include "Filters/BufFilter.h"
#include "Filters/FilterReader.h"

namespace vnx::Filters {

/// The base of decoders that take their source's bytes through a reader.
class VNX_API ReadingFilter : public BufFilter {
public:
    void AttachFilter(std::unique_ptr<Filter> source) override;
    /// The source stands just behind the bytes taken from it.
    std::unique_ptr<Filter> ReleaseAttachedFilter() override;
    void Flush() override;

protected:
    explicit ReadingFilter(std::unique_ptr<Filter> source, size_t buf_sz = e_default_size);

    FilterReader m_source;
};

}  // namespace vnx::Filters
