#pragma once

#include "Filters/WritingFilter.h"

namespace vnx::Filters {

/// Flush ends the stream with "~>".
class VNX_API ASCII85Encode : public WritingFilter {
public:
    /// Lines are one character longer than `line_width`.
    explicit ASCII85Encode(std::unique_ptr<Filter> destination, int line_width = 72, size_t buf_sz = e_default_size)
        : WritingFilter(std::move(destination), buf_sz), m_line_width(line_width) {}

    const char* GetName() const override { return "ASCII85Encode"; }
    const char* GetDecodeName() const override { return "ASCII85Decode"; }

protected:
    void Encode(std::span<const uint8_t> data) override;
    void EndStream() override;

private:
    void WriteDigits(int count);
    void Put(char character);

    int m_line_width;
    int m_column = 0;
    uint32_t m_group = 0;
    int m_group_size = 0;
};

}  // namespace vnx::Filters
