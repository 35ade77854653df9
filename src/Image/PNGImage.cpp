#include "Image/PNGImage.h"

#include <png.h>

#include <algorithm>
#include <cmath>

#include "Common/ByteOrder.h"
#include "Common/ByteSpan.h"
#include "Common/Exception.h"
#include "Common/PackedSamples.h"
#include "Filters/FilterReader.h"
#include "Filters/JumpGuard.h"
#include "Filters/MemoryFilter.h"
#include "Image/ExifData.h"

namespace vnx::Img {
namespace {

/// libpng, reading from a filter.
struct PNGReader {
    PNGReader(Filters::Filter& file, bool keeps_file) : source(file), keeps_file(keeps_file) {
        png = png_create_read_struct(
            PNG_LIBPNG_VER_STRING, this,
            [](png_structp self, const char*) { static_cast<PNGReader*>(png_get_error_ptr(self))->guard.Fail(); },
            [](png_structp self, const char*) { static_cast<PNGReader*>(png_get_error_ptr(self))->has_faults = true; });
        info = png_create_info_struct(png);
        png_set_read_fn(png, this, Read);
    }
    ~PNGReader() { png_destroy_read_struct(&png, &info, nullptr); }

    static void Read(png_structp png, uint8_t* buffer, size_t size) {
        PNGReader& self = *static_cast<PNGReader*>(png_get_io_ptr(png));
        size_t count = 0;
        self.guard.InCallback([&] {
            count = self.source.Read(buffer, size);
            if (self.keeps_file)
                self.file_data.insert(self.file_data.end(), buffer, buffer + count);
        });
        if (count < size)
            png_error(png, "The file is cut short");
    }

    bool ReadHeader() {
        constexpr uint32_t max_side = 1 << 24;
        return info && guard.Run([this] {
            png_set_user_limits(png, max_side, max_side);
            png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);  // text and profiles are of no use
            png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_AS_DEFAULT,
                                        reinterpret_cast<const uint8_t*>("pHYs\0eXIf"), 2);
            png_read_info(png, info);
        });
    }

    bool ReadRows(std::span<uint8_t> samples, size_t row_size) {
        return guard.Run([&] {
            const int passes = png_set_interlace_handling(png);
            png_read_update_info(png, info);
            for (int pass = 0; pass < passes; ++pass)
                for (size_t offset = 0; offset < samples.size(); offset += row_size)
                    png_read_row(png, &samples[offset], nullptr);
        });
    }

    /// The rows as they are stored, or nothing where they aren't stored as PDF has them, too.
    std::vector<uint8_t> TakeStoredRows() const {
        std::vector<uint8_t> rows;
        if (has_faults || png_get_interlace_type(png, info) != PNG_INTERLACE_NONE)
            return rows;
        constexpr size_t signature_size = 8, head_size = 8, checksum_size = 4;
        for (size_t offset = signature_size; offset + head_size <= file_data.size();) {
            const size_t length = Common::ReadBigEndian(file_data, offset, 4);
            const std::span chunk = std::span(file_data).subspan(offset);
            if (length > chunk.size() - head_size)
                return {};
            if (Common::AsText(chunk).substr(4).starts_with("IDAT"))
                rows.insert(rows.end(), chunk.begin() + head_size, chunk.begin() + head_size + length);
            offset += head_size + length + checksum_size;
        }
        return rows;
    }

    Filters::FilterReader source;
    const bool keeps_file;
    std::vector<uint8_t> file_data;  // all that was read of it
    bool has_faults = false;
    Filters::JumpGuard guard;
    png_structp png = nullptr;
    png_infop info = nullptr;
};

void ReadColors(const PNGReader& reader, Image& image) {
    const int color_type = png_get_color_type(reader.png, reader.info);
    uint8_t* opacities = nullptr;
    int opacity_count = 0;
    png_color_16* key = nullptr;
    const bool has_transparency = png_get_tRNS(reader.png, reader.info, &opacities, &opacity_count, &key);
    image.m_has_alpha = has_transparency || (color_type & PNG_COLOR_MASK_ALPHA);
    image.m_color = color_type == PNG_COLOR_TYPE_PALETTE ? e_indexed
                    : color_type & PNG_COLOR_MASK_COLOR  ? e_rgb
                                                         : e_gray;

    png_color* entries = nullptr;
    int entry_count = 0;
    if (image.m_color == e_indexed)
        png_get_PLTE(reader.png, reader.info, &entries, &entry_count);
    else if (has_transparency && key && color_type == PNG_COLOR_TYPE_RGB)
        image.m_color_key = {key->red, key->green, key->blue};
    else if (has_transparency && key && color_type == PNG_COLOR_TYPE_GRAY)
        image.m_color_key = {key->gray};

    for (int i = 0; i < entry_count; ++i) {
        image.m_palette.insert(image.m_palette.end(), {entries[i].red, entries[i].green, entries[i].blue});
        if (has_transparency)
            image.m_palette.push_back(i < opacity_count ? opacities[i] : 255);
    }
}

}  // namespace

PNGImage::PNGImage(Filters::Filter& file, bool keeps_rows) : Image(e_png) {
    PNGReader reader(file, keeps_rows);
    if (!reader.ReadHeader())
        return;
    const SampleLayout layout{png_get_image_width(reader.png, reader.info),
                              png_get_image_height(reader.png, reader.info), png_get_bit_depth(reader.png, reader.info),
                              png_get_channels(reader.png, reader.info)};
    m_samples.resize(layout.GetSize());
    if (!reader.ReadRows(m_samples, layout.GetRowSize()))
        return;

    SetLayout(layout);
    ReadColors(reader, *this);
    if (keeps_rows && !m_has_alpha)
        m_file_data = reader.TakeStoredRows();
    uint32_t x = 0, y = 0;
    int unit = PNG_RESOLUTION_UNKNOWN;
    png_get_pHYs(reader.png, reader.info, &x, &y, &unit);
    const auto per_inch = [unit](double value) {
        return unit == PNG_RESOLUTION_METER ? std::trunc(value * 0.0254 + 0.5) : value;
    };
    SetResolution(per_inch(x), per_inch(y));

    png_bytep exif = nullptr;
    uint32_t exif_size = 0;
    if (png_get_eXIf_1(reader.png, reader.info, &exif_size, &exif))
        SetOrientation(static_cast<int>(ExifData({exif, exif_size}).GetShort(ExifData::e_orientation)));
}

std::unique_ptr<Filters::Filter> DecodePNGSamples(std::unique_ptr<Filters::Filter> file) {
    PNGImage image(*file, /*keeps_rows=*/false);
    // Callers rely on this text, with its line feed: never mend it.
    VNX_CHECK(image.IsValid(), "Failed to embed PNG image\n");
    if (image.m_color != e_indexed)
        return Filters::MemoryFilter::Holding(std::move(image.m_samples));

    const size_t entry_size = 3 + image.m_has_alpha, row_size = image.GetLayout().GetRowSize();
    auto colors =
        std::make_unique<Filters::MemoryFilter>(SampleLayout{image.m_width, image.m_height, 8, 3}.GetSize(), true);
    uint8_t* out = colors->GetBuffer();
    for (size_t y = 0; y < image.m_height; ++y) {
        for (size_t x = 0; x < image.m_width; ++x, out += 3) {
            const size_t entry =
                entry_size * Common::ReadSampleBits(&image.m_samples[y * row_size], x * image.m_bpc, image.m_bpc);
            if (entry < image.m_palette.size())
                std::copy_n(&image.m_palette[entry], 3, out);
        }
    }
    return colors;
}

}  // namespace vnx::Img
