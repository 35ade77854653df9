#pragma once

#include "Filters/BufFilter.h"
#include "Filters/FilterWriter.h"

namespace vnx::Filters {

/// The end of a chain whose output goes into what a writer is writing already, such as a picture inside a page of text.
/// Flush the chain before going on with the writer. That leaves the writer's own filter alone: an encoder would end.
class VNX_API FilterWriterSink : public BufFilter {
public:
    /// The writer must outlive the sink.
    explicit FilterWriterSink(FilterWriter& destination)
        : BufFilter(nullptr, e_buffer_size, /*is_input=*/false), m_destination(destination) {}

    const char* GetName() const override { return "FilterWriterSink"; }
    void Flush() override { Drain(); }

protected:
    size_t Process() override {
        m_destination.WriteBuffer(Pending());
        return Buffer().size();
    }

private:
    static constexpr size_t e_buffer_size = 1024;

    FilterWriter& m_destination;
};

}  // namespace vnx::Filters
