#pragma once

#include "Filters/ReadingFilter.h"

namespace vnx::Filters {

/// Never throws on its data: it delivers what can be decoded of a damaged stream, and ends.
class VNX_API FlateDecode : public ReadingFilter {
public:
    /// `raw`: bare deflate data, without the header and the checksum of zlib.
    explicit FlateDecode(std::unique_ptr<Filter> source, bool raw = false);
    ~FlateDecode() override;

    const char* GetName() const override { return "FlateDecode"; }

    /// Before reading, for a caller that knows the data to be large and keeps little of it: slower, but in 32 KB.
    void DecodeInPieces() { m_is_in_pieces = true; }

    /// Once all is read: whether the data was damaged or cut short, so that some of it may be missing.
    bool HasEndedEarly() const { return m_has_ended_early; }

protected:
    size_t Process() override;

private:
    struct Inflater;

    bool DecodeAtOnce(size_t& size);
    size_t DecodePiece();

    std::unique_ptr<Inflater> mp_inflater;
    std::unique_ptr<uint8_t[]> mp_output;
    bool m_is_raw;
    bool m_is_in_pieces = false;
    bool m_is_finished = false;
    bool m_has_ended_early = false;
};

}  // namespace vnx::Filters
