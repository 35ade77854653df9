#include "Filters/JP2Header.h"

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"

namespace vnx::Filters {
namespace {

using Common::AsText;
using Common::ByteSpan;
using Common::ReadBigEndian;

/// The contents of the first box of that type; empty when there is none.
ByteSpan FindBox(ByteSpan boxes, std::string_view type) {
    while (boxes.size() >= 8) {
        uint64_t length = ReadBigEndian(boxes, 0, 4);
        const size_t header_size = length == 1 ? 16 : 8;
        if (length == 1)
            length = ReadBigEndian(boxes, 8, 8);
        if (length == 0 || length > boxes.size())
            length = boxes.size();
        if (length < header_size)
            break;
        if (AsText(boxes.subspan(4, 4)) == type)
            return boxes.subspan(header_size, length - header_size);
        boxes = boxes.subspan(length);
    }
    return {};
}

JP2Header::ColorSpace SpaceOfProfile(ByteSpan profile) {
    const std::string_view kind = profile.size() >= 20 ? AsText(profile.subspan(16, 4)) : "";
    return kind == "GRAY"   ? JP2Header::e_gray
           : kind == "RGB " ? JP2Header::e_srgb
           : kind == "CMYK" ? JP2Header::e_cmyk
                            : JP2Header::e_unknown;
}

int CountAlphaChannels(ByteSpan definitions) {
    int count = 0;
    for (size_t entry = 2; entry + 6 <= definitions.size(); entry += 6) {
        const uint64_t kind = ReadBigEndian(definitions, entry + 2, 2);
        count += kind == 1 || kind == 2;  // plain or premultiplied
    }
    return count;
}

}  // namespace

bool JP2Header::HasSignature(ByteSpan file) { return file.size() >= 8 && AsText(file.subspan(4, 4)) == "jP  "; }

std::optional<JP2Header> JP2Header::Read(ByteSpan file) {
    const ByteSpan boxes = HasSignature(file) ? FindBox(file, "jp2h") : ByteSpan();
    const ByteSpan image = FindBox(boxes, "ihdr");
    if (image.size() < 11)
        return std::nullopt;

    JP2Header header;
    header.height = static_cast<uint32_t>(ReadBigEndian(image, 0, 4));
    header.width = static_cast<uint32_t>(ReadBigEndian(image, 4, 4));
    header.channels = static_cast<int>(ReadBigEndian(image, 8, 2));
    const ByteSpan depths = FindBox(boxes, "bpcc");
    header.bits_per_component = ((depths.empty() ? image[10] : depths[0]) & 0x7F) + 1;
    if (const ByteSpan palette = FindBox(boxes, "pclr"); palette.size() >= 3) {
        header.channels += palette[2] - 1;
        header.has_palette = true;
    }
    header.alpha_channels = CountAlphaChannels(FindBox(boxes, "cdef"));

    if (const ByteSpan color = FindBox(boxes, "colr"); color.size() >= 7) {
        const bool is_enumerated = color[0] == 1;
        header.color_space =
            is_enumerated ? static_cast<ColorSpace>(ReadBigEndian(color, 3, 4)) : SpaceOfProfile(color.subspan(3));
        header.color_space_offset = is_enumerated ? &color[3] - file.data() : 0;
    }
    return header;
}

}  // namespace vnx::Filters
