#include "Image/JPEGImage.h"

#include "Common/ByteSpan.h"
#include "Common/Damage.h"
#include "Common/Numeric.h"
#include "Filters/JPEGDecompressor.h"
#include "Filters/JPEGSegments.h"
#include "Filters/MemoryFilter.h"
#include "Image/ExifData.h"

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
    // Callers rely on this text, with its line feed: never mend it.
    VNX_CHECK(is_sound, "Failed to process JPEG image header\n");
    return info;
}

/// Empty when there is none.
ByteSpan FindExifData(ByteSpan jpeg) {
    constexpr std::string_view identifier = "Exif\0\0"sv;
    for (const Segment& segment : FindSegments(jpeg))
        if (segment.marker == e_exif) {  // only the first of its kind counts, be it Exif or not
            const ByteSpan data = jpeg.subspan(segment.data, segment.end - segment.data);
            return AsText(data).starts_with(identifier) ? data.subspan(identifier.size()) : ByteSpan();
        }
    return {};
}

/// It says that the file stores RGB. libjpeg also knows that by the names of the components; other readers don't.
void AddAdobeMarker(std::vector<uint8_t>& file) {
    constexpr std::string_view marker =
        "\xFF\xEE\0\x0E"
        "Adobe\0\x64\0\0\0\0\0"sv;
    constexpr size_t start_of_image = 2;
    file.insert(file.begin() + start_of_image, marker.begin(), marker.end());
}

}  // namespace

JPEGImage::JPEGImage(Filters::Filter& file) : Image(e_jpeg) {
    m_file_data = Filters::ReadAll(file);
    const jpeg_decompress_struct header = ReadHeader(m_file_data);
    if (header.jpeg_color_space == JCS_UNKNOWN)
        return;
    if (header.jpeg_color_space == JCS_RGB && !header.saw_Adobe_marker)
        AddAdobeMarker(m_file_data);

    m_comps = static_cast<uint16_t>(header.num_components);
    m_color = m_comps == 1 ? e_gray : m_comps == 3 ? e_rgb : e_cmyk;
    m_is_inverted = m_color == e_cmyk && header.saw_Adobe_marker;
    m_width = header.image_width;
    m_height = header.image_height;
    m_bpc = static_cast<uint16_t>(header.data_precision);

    const ExifData exif(FindExifData(m_file_data));
    SetOrientation(static_cast<int>(exif.GetShort(ExifData::e_orientation)));
    if (!SetResolution(exif.GetFraction(ExifData::e_x_resolution), exif.GetFraction(ExifData::e_y_resolution),
                       exif.GetShort(ExifData::e_resolution_unit) == 3) &&
        header.density_unit != 0)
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
