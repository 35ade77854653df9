#pragma once

#include "Common/Exception.h"
#include "Common/Limits.h"
#include "Filters/FilterReader.h"
#include "Filters/MemoryFilter.h"

/// What the targets for the decoders share. The last bytes of an input are the parameters, so that plain
/// files make good seeds.
class Decoding {
public:
    Decoding(const uint8_t* data, size_t size) : m_data(data, size) { vnx::Common::Limits::max_stream_bytes = 8 << 20; }

    int Parameter(size_t index) const { return index < m_data.size() ? m_data[m_data.size() - 1 - index] : 0; }
    std::unique_ptr<vnx::Filters::Filter> Source() const {
        return std::make_unique<vnx::Filters::MemoryFilter>(m_data);
    }

    /// Reads all that the decoder delivers; it may throw.
    template <class Decoder, class... Args>
    int Run(Args&&... args) const {
        try {
            Decoder decoder(std::forward<Args>(args)...);
            vnx::Filters::ReadAll(decoder);
        } catch (const vnx::Common::Exception&) {
        }
        return 0;
    }

private:
    std::span<const uint8_t> m_data;
};
