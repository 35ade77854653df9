#pragma once

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"

namespace vnx::Img {

/// What a camera says of its picture: a small TIFF file. What it doesn't say is 0.
class ExifData {
public:
    enum Tag : uint16_t { e_orientation = 274, e_x_resolution = 282, e_y_resolution = 283, e_resolution_unit = 296 };

    explicit ExifData(Common::ByteSpan tiff) {
        using namespace std::string_view_literals;
        m_is_little_endian = Common::AsText(tiff).starts_with("II*\0"sv);
        if (m_is_little_endian || Common::AsText(tiff).starts_with("MM\0*"sv))
            m_tiff = tiff;
    }

    uint64_t GetShort(Tag tag) const { return Read(FindValue(tag), 2); }

    double GetFraction(Tag tag) const {
        constexpr uint64_t e_header_size = 8;
        const uint64_t place = Read(FindValue(tag), 4), denominator = Read(place + 4, 4);
        return place >= e_header_size && denominator
                   ? static_cast<double>(Read(place, 4)) / static_cast<double>(denominator)
                   : 0;
    }

private:
    uint64_t Read(uint64_t offset, size_t size) const {
        return m_is_little_endian ? Common::ReadLittleEndian(m_tiff, offset, size)
                                  : Common::ReadBigEndian(m_tiff, offset, size);
    }

    /// Beyond the end when there is none.
    uint64_t FindValue(Tag tag) const {
        const uint64_t directory = Read(4, 4);
        for (uint64_t i = 0, count = Read(directory, 2); i < count; ++i)
            if (const uint64_t entry = directory + 2 + 12 * i; Read(entry, 2) == tag)
                return entry + 8;
        return m_tiff.size();
    }

    Common::ByteSpan m_tiff;
    bool m_is_little_endian = false;
};

}  // namespace vnx::Img
