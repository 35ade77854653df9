#pragma once

#include "Filters/Deflater.h"
#include "Filters/WritingFilter.h"

namespace vnx::Filters {

/// Compresses what is written into it. Flush ends the stream; the destructor does not.
class VNX_API FlateEncode : public WritingFilter {
public:
    /// A negative level takes the default. `raw`: bare deflate data, without the header and the checksum of zlib.
    /// The destination may be attached later.
    explicit FlateEncode(std::unique_ptr<Filter> destination, int compression_level = -1,
                         size_t buf_sz = e_default_size, bool raw = false);

    const char* GetName() const override { return "FlateEncode"; }
    const char* GetDecodeName() const override { return "FlateDecode"; }

protected:
    void Encode(std::span<const uint8_t> data) override;
    void EndStream() override;

private:
    Deflater m_deflater;
};

}  // namespace vnx::Filters
