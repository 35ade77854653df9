#include "EMF2PDF/Bitmaps/EMF_Transfer.h"

#include <algorithm>
#include <optional>

#include "Platform/Dib.h"

namespace vnx::PDF::EMF {
namespace {

/// Where the records have their fields; 0 where they have none, or none that counts.
constexpr struct {
    EMR type;
    uint8_t destination, destination_size, source, source_size, rop, usage, info, pixels;
} layouts[] = {
    {EMR::BITBLT,            24, 32, 44, 0,   40, 80, 84, 92 },
    {EMR::STRETCHBLT,        24, 32, 44, 100, 40, 0,  84, 92 },
    {EMR::MASKBLT,           24, 32, 0,  0,   40, 80, 84, 92 },
    {EMR::PLGBLT,            0,  0,  0,  0,   0,  92, 96, 104},
    {EMR::SETDIBITSTODEVICE, 24, 40, 32, 40,  0,  64, 48, 56 },
    {EMR::STRETCHDIBITS,     24, 72, 32, 40,  68, 64, 48, 56 },
    {EMR::ALPHABLEND,        24, 32, 44, 100, 0,  80, 84, 92 },
    {EMR::TRANSPARENTBLT,    24, 32, 44, 100, 0,  80, 84, 92 },
};

}  // namespace

EMF_Transfer::EMF_Transfer(const MetafileRecord& record) {
    const auto* const layout = std::ranges::find(layouts, record.GetType(), [](const auto& row) { return row.type; });
    VNX_CHECK(layout != std::end(layouts), "The record moves no pixels");
    const auto read_area = [&](uint8_t corner, uint8_t size) {
        const Point at = corner ? record.GetPoint(corner) : Point(), extent = size ? record.GetPoint(size) : Point();
        return Area{at.x, at.y, extent.x, extent.y};
    };
    destination = read_area(layout->destination, layout->destination_size);
    source = read_area(layout->source, layout->source_size);
    if (layout->rop)
        rop = record.GetUnsigned(layout->rop);
    if (layout->usage)
        usage = record.GetUnsigned(layout->usage);
    counts_from_bottom = record.GetType() == EMR::SETDIBITSTODEVICE || record.GetType() == EMR::STRETCHDIBITS;
    info = record.GetRest(record.GetUnsigned(layout->info));
    pixels = record.GetRest(record.GetUnsigned(layout->pixels));
}

bool EMF_Transfer::IsBlackAndWhite() const {
    const std::optional<Platform::Dib> dib = Platform::Dib::Read(info, pixels);
    return dib && dib->GetBitsPerPixel() == 1;
}

}  // namespace vnx::PDF::EMF
