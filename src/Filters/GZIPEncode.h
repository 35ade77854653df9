#pragma once

#include "Filters/Deflater.h"
#include "Filters/WritingFilter.h"

namespace vnx::Filters {

/// Writes a gzip file. End it with Finish: the destructor does the same, but has to swallow failures.
class VNX_API GZIPEncode : public WritingFilter {
public:
    explicit GZIPEncode(std::unique_ptr<Filter> destination);
    ~GZIPEncode() override;

    const char* GetName() const override { return "GZIPEncode"; }
    /// Does nothing: the stream goes on.
    void Flush() override {}
    void Finish() { WritingFilter::Flush(); }

protected:
    void Encode(std::span<const uint8_t> data) override;
    void EndStream() override;

private:
    Deflater m_deflater;
    uint32_t m_crc = 0;
    uint32_t m_length = 0;  // modulo 2^32, as the format has it
    bool m_has_header = false;
};

}  // namespace vnx::Filters
