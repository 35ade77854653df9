#pragma once

#include "Filters/BufFilter.h"
#include "Filters/FilterWriter.h"

namespace vnx::Filters {

/// The base of encoders. A subclass says what to do with each piece of data, and how its stream ends.
class VNX_API WritingFilter : public BufFilter {
public:
    void AttachFilter(std::unique_ptr<Filter> destination) override;
    std::unique_ptr<Filter> ReleaseAttachedFilter() override;
    /// Ends the stream, the first time only, and flushes the destination. Nothing can be written afterwards.
    void Flush() override;

protected:
    explicit WritingFilter(std::unique_ptr<Filter> destination, size_t buf_sz = e_default_size);

    size_t Process() override;
    virtual void Encode(std::span<const uint8_t> data) = 0;
    virtual void EndStream() {}

    FilterWriter m_destination;
    bool m_is_finished = false;
};

}  // namespace vnx::Filters
