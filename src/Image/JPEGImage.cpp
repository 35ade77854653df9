#include "Image/JPEGImage.h"

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Common/Damage.h"
#include "Common/Numeric.h"
#include "Filters/JPEGDecompressor.h"
#include "Filters/JPEGSegments.h"
#include "Filters/MemoryFilter.h"

namespace vnx::Img {
namespace {

using namespace std::string_view_literals;
using Common::AsText;
using Common::ByteSpan;
using namespace Filters::JPEG;

/// Without the library's pointers, which are dead by now.
jpeg_decompress_struct ReadHeader(ByteSpan file) {
    Filters::MemoryFilter input(file);
    Filters::FilterReader reader(input);
    jpeg_decompress_struct info{};
    const bool is_sound = Common::SurviveDamage([&] {
        Filters::JPEGDecompressor decompressor(reader, Filters::JPEGDecompressor::e_fail);
        decompressor.ReadHeader();
        info = decompressor.Info();
    });
    VNX_CHECK(is_sound, "Failed to process JPEG image header\n");
    return info;
}

/// What isn't given is 0.
struct Resolution {
    double x = 0, y = 0;
    bool is_per_centimetre = false;
};

/// Exif data is a small TIFF file.
Resolution ReadExifResolution(ByteSpan tiff) {
    enum Tag { e_x_resolution = 282, e_y_resolution = 283, e_resolution_unit = 296 };
    const bool is_little_endian = AsText(tiff).starts_with("II*\0"sv);
    if (!is_little_endian && !AsText(tiff).starts_with("MM\0*"sv))
        return {};
    const auto number = [&](uint64_t offset, size_t size) {
        return is_little_endian ? Common::ReadLittleEndian(tiff, offset, size)
                                : Common::ReadBigEndian(tiff, offset, size);
    };
    const auto fraction = [&](uint64_t offset) {
        const uint64_t denominator = number(offset + 4, 4);
        return denominator ? static_cast<double>(number(offset, 4)) / static_cast<double>(denominator) : 0;
    };

    Resolution resolution;
    const uint64_t directory = number(4, 4);
    for (uint64_t i = 0, count = number(directory, 2); i < count; ++i) {
        const uint64_t entry = directory + 2 + 12 * i, tag = number(entry, 2);
        if (tag == e_x_resolution || tag == e_y_resolution)
            (tag == e_x_resolution ? resolution.x : resolution.y) = fraction(number(entry + 8, 4));
        else if (tag == e_resolution_unit)
            resolution.is_per_centimetre = number(entry + 8, 2) == 3;
    }
    return resolution;
}

/// Only the first segment of its kind counts, be it Exif or not.
Resolution FindExifResolution(ByteSpan file) {
    constexpr std::string_view identifier = "Exif\0\0"sv;
    for (const Segment& segment : FindSegments(file)) {
        const ByteSpan data = file.subspan(segment.data, segment.end - segment.data);
        if (segment.marker == e_exif)
            return AsText(data).starts_with(identifier) ? ReadExifResolution(data.subspan(identifier.size()))
                                                        : Resolution();
    }
    return {};
}

}  // namespace

JPEGImage::JPEGImage(Filters::Filter& file) : Image(e_jpeg) {
    m_file_data = Filters::ReadAll(file);
    const jpeg_decompress_struct header = ReadHeader(m_file_data);
    if (header.jpeg_color_space == JCS_UNKNOWN)
        return;

    m_comps = static_cast<uint16_t>(header.num_components);
    m_color = m_comps == 1 ? e_gray : m_comps == 3 ? e_rgb : e_cmyk;
    m_is_inverted = m_color == e_cmyk && header.saw_Adobe_marker;
    m_width = header.image_width;
    m_height = header.image_height;
    m_bpc = static_cast<uint16_t>(header.data_precision);

    const Resolution exif = FindExifResolution(m_file_data);
    if (!SetResolution(exif.x, exif.y, exif.is_per_centimetre) && header.density_unit != 0)
        SetResolution(header.X_density, header.Y_density, header.density_unit == 2);
}

bool IsProgressiveJPEG(ByteSpan file) { return ReadHeader(file).progressive_mode; }

void PatchJFIFDensity(std::vector<uint8_t>& file, double dpi) {
    constexpr size_t unit_offset = 7, density_end = 12;
    const uint16_t density = Common::SaturateCast<uint16_t>(dpi + 0.5);
    std::vector<uint8_t> patched;
    size_t copied = 0;
    for (const Segment& segment : FindSegments(file)) {
        const std::span<uint8_t> data(&file[segment.data], segment.end - segment.data);
        if (segment.marker == e_jfif && data.size() >= density_end && AsText(data).starts_with("JFIF")) {
            data[unit_offset] = 1;  // inches
            Common::StoreBigEndian(&data[unit_offset + 1], uint32_t{density} << 16 | density, 4);
        } else if (segment.marker == e_exif || segment.marker == e_photoshop) {
            patched.insert(patched.end(), file.begin() + copied, file.begin() + segment.start);
            copied = segment.end;
        }
    }
    patched.insert(patched.end(), file.begin() + copied, file.end());
    file = std::move(patched);
}

}  // namespace vnx::Img
