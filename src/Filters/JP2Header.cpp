/*
 * Gathers what a JP2 file says about its image, without decoding any pixels. Read searches the
 * header box anew for each box that it needs, so their order doesn't matter. A missing box comes
 * back empty, and the size checks treat it like one that is too short; only without the image
 * header is there no result.
 */
#include "Filters/JP2Header.h"

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Filters/JP2Boxes.h"

namespace vnx::Filters {
namespace {

using Common::AsText;
using Common::ByteSpan;
using Common::ReadBigEndian;

JP2Header::ColorSpace SpaceOfProfile(ByteSpan profile) {
    const std::string_view kind = profile.size() >= 20 ? AsText(profile.subspan(16, 4)) : "";
    return kind == "GRAY"   ? JP2Header::e_gray
           : kind == "RGB " ? JP2Header::e_srgb
           : kind == "CMYK" ? JP2Header::e_cmyk
                            : JP2Header::e_unknown;
}

int CountAlphaChannels(ByteSpan definitions) {
    int count = 0;
    // Entries of 6 bytes follow a count of 2 bytes, which is not used; an incomplete last entry is
    // ignored.
    for (size_t entry = 2; entry + 6 <= definitions.size(); entry += 6) {
        const uint64_t kind = ReadBigEndian(definitions, entry + 2, 2);
        count += kind == 1 || kind == 2;  // plain or premultiplied
    }
    return count;
}

}  // namespace

bool JP2Header::HasSignature(ByteSpan file) { return file.size() >= 8 && AsText(file.subspan(4, 4)) == "jP  "; }

std::optional<JP2Header> JP2Header::Read(ByteSpan file) {
    const ByteSpan boxes = HasSignature(file) ? JP2Box::Find(file, "jp2h") : ByteSpan();
    const ByteSpan image = JP2Box::Find(boxes, "ihdr");
    if (image.size() < 11)
        return std::nullopt;

    JP2Header header;
    header.height = static_cast<uint32_t>(ReadBigEndian(image, 0, 4));
    header.width = static_cast<uint32_t>(ReadBigEndian(image, 4, 4));
    header.channels = static_cast<int>(ReadBigEndian(image, 8, 2));
    const ByteSpan depths = JP2Box::Find(boxes, "bpcc");
    // The low seven bits hold the depth less one: 0x87 means 8 bits, with a sign. Where there are
    // depths per component, the first stands for all.
    header.bits_per_component = ((depths.empty() ? image[10] : depths[0]) & 0x7F) + 1;
    if (const ByteSpan palette = JP2Box::Find(boxes, "pclr"); palette.size() >= 3) {
        // The palette turns one channel into several: a single one with three columns becomes 1 +
        // 3 - 1 = 3.
        header.channels += palette[2] - 1;
        header.has_palette = true;
    }
    header.alpha_channels = CountAlphaChannels(JP2Box::Find(boxes, "cdef"));

    if (const ByteSpan color = JP2Box::Find(boxes, "colr"); color.size() >= 7) {
        const bool is_enumerated = color[0] == 1;
        header.color_space =
            is_enumerated ? static_cast<ColorSpace>(ReadBigEndian(color, 3, 4)) : SpaceOfProfile(color.subspan(3));
        // All spans are views into the file, so the difference of the addresses is the offset.
        header.color_space_offset = is_enumerated ? &color[3] - file.data() : 0;
        if (!is_enumerated)
            header.profile.assign(color.begin() + 3, color.end());
    }
    return header;
}

}  // namespace vnx::Filters
