#include "Filters/FlateEncode.h"

namespace vnx::Filters {

FlateEncode::FlateEncode(std::unique_ptr<Filter> destination, int compression_level, size_t buf_sz, bool raw)
    : WritingFilter(std::move(destination), buf_sz), m_deflater(compression_level, raw) {}

void FlateEncode::Encode(std::span<const uint8_t> data) { m_deflater.Write(data, m_destination); }

void FlateEncode::EndStream() { m_deflater.Finish(m_destination); }

}  // namespace vnx::Filters
