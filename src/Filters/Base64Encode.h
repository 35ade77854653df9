#pragma once

#include "Filters/WritingFilter.h"

namespace vnx::Filters {

/// Flush ends the stream; what is written afterwards is dropped.
class VNX_API Base64Encode : public WritingFilter {
public:
    /// A negative `line_length` gives one unbroken line.
    explicit Base64Encode(std::unique_ptr<Filter> destination, int line_length = -1)
        : WritingFilter(std::move(destination)), m_line_length(line_length) {}

    const char* GetName() const override { return "Base64Encode"; }

protected:
    void Encode(std::span<const uint8_t> data) override;
    void EndStream() override;
    size_t Process() override;

private:
    void WriteGroup();

    int m_line_length;
    int m_column = 0;
    uint32_t m_group = 0;
    int m_group_size = 0;
};

}  // namespace vnx::Filters
