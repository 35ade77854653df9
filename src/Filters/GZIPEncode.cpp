#include "Filters/GZIPEncode.h"

#include <libdeflate.h>

#include <exception>
#include <utility>

namespace vnx::Filters {

GZIPEncode::GZIPEncode(std::unique_ptr<Filter> destination)
    : WritingFilter(std::move(destination)), m_deflater(-1, true) {}

GZIPEncode::~GZIPEncode() {
    try {
        Finish();
    } catch (const std::exception&) {
        // Whoever wants to know has called Finish.
    }
}

void GZIPEncode::Encode(std::span<const uint8_t> data) {
    static constexpr uint8_t header[] = {0x1F, 0x8B, 8, 0, 0, 0, 0, 0, 0, 11};  // deflate, no name, no time
    if (!std::exchange(m_has_header, true))
        m_destination.WriteBuffer(header);
    m_deflater.Write(data, m_destination);
    m_crc = libdeflate_crc32(m_crc, data.data(), data.size());
    m_length += static_cast<uint32_t>(data.size());
}

void GZIPEncode::EndStream() {
    m_deflater.Finish(m_destination);
    m_destination.WriteLittleEndian(m_crc, 4);
    m_destination.WriteLittleEndian(m_length, 4);
}

}  // namespace vnx::Filters
