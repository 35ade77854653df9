#include "PDF/Image/Export/ExportRaster.h"

#include <algorithm>
#include <array>

#include "Common/Fractions.h"
#include "Common/Numeric.h"
#include "Common/PackedSamples.h"
#include "Filters/PNGCompress.h"
#include "Filters/ReadingFilter.h"
#include "Filters/RowSize.h"
#include "Image/Samples.h"
#include "PDF/Image/Converters/ImageByteNormalizer.h"
#include "PDF/Image/Converters/PDFImageDecode.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/Matte.h"
#include "PDF/Image/SampleConverters.h"
#include "SDF/Obj.h"

namespace vnx::PDF {
namespace {

using Filters::Filter;

/// Hands each row to `change`, which rewrites it in place. What the source lacks reads as 0.
template <class Change>
class RowChanger : public Filters::ReadingFilter {
public:
    RowChanger(ExportRaster& raster, size_t new_stride, Change change)
        : ReadingFilter(std::move(raster.source), 0),
          m_stride(raster.GetStride()),
          m_new_stride(new_stride),
          m_rows_left(raster.height),
          m_change(std::move(change)) {
        AllocateBuffer(std::max(m_stride, new_stride));
    }

    const char* GetName() const override { return "RowChanger"; }

protected:
    size_t Process() override {
        if (m_rows_left == 0)
            return 0;
        --m_rows_left;
        std::ranges::fill(Buffer().subspan(m_source.Read(Buffer().first(m_stride))), 0);
        m_change(Buffer());
        return m_new_stride;
    }

private:
    size_t m_stride;
    size_t m_new_stride;
    int m_rows_left;
    Change m_change;
};

template <class Change>
void ChangeRows(ExportRaster& raster, size_t new_stride, Change change) {
    raster.source = std::make_unique<RowChanger<Change>>(raster, new_stride, std::move(change));
}

template <class Converter>
ExportRaster Converted(const ImageBase& image, int components) {
    return {8, components, image.GetImageWidth(), image.GetImageHeight(), std::make_unique<Converter>(image)};
}

/// Rows of another size: the nearest sample counts.
class Resampler : public Filters::ReadingFilter {
public:
    Resampler(ExportRaster& raster, int width, int height)
        : ReadingFilter(std::move(raster.source), 0),
          m_old_width(raster.width),
          m_old_height(raster.height),
          m_width(width),
          m_height(height),
          m_sample_size(raster.components),
          m_row(std::max<size_t>(raster.GetStride(), m_sample_size)) {
        AllocateBuffer(m_width * m_sample_size);
    }

    const char* GetName() const override { return "Resampler"; }

protected:
    size_t Process() override {
        if (m_y == m_height)
            return 0;
        for (const uint64_t wanted = GetNearest(m_y++, m_height, m_old_height); m_rows_read <= wanted; ++m_rows_read)
            std::ranges::fill(std::span(m_row).subspan(m_source.Read(m_row)), 0);
        for (size_t x = 0; x < m_width; ++x)
            std::copy_n(&m_row[GetNearest(x, m_width, m_old_width) * m_sample_size], m_sample_size,
                        &Buffer()[x * m_sample_size]);
        return m_width * m_sample_size;
    }

private:
    static uint64_t GetNearest(uint64_t index, uint64_t count, uint64_t old_count) {
        return (2 * index + 1) * old_count / (2 * count);
    }

    const size_t m_old_width, m_old_height, m_width, m_height;
    const size_t m_sample_size;
    std::vector<uint8_t> m_row;
    size_t m_y = 0, m_rows_read = 0;
};

/// Of 8-bit samples.
void Resize(ExportRaster& raster, int width, int height) {
    if (width == raster.width && height == raster.height)
        return;
    raster.source = std::make_unique<Resampler>(raster, width, height);
    raster.width = width;
    raster.height = height;
}

/// Makes a mask of the same size the alpha.
class MaskRows {
public:
    MaskRows(ExportRaster&& mask, bool is_stencil, const ImageBase& image)
        : m_mask(std::move(mask)),
          m_reader(*m_mask.source),
          m_row(m_mask.GetStride()),
          m_flip(is_stencil ? 255 : 0),
          m_matte(image) {}

    void operator()(std::span<uint8_t> rgba) {
        std::ranges::fill(std::span(m_row).subspan(m_reader.Read(m_row)), 0);
        for (size_t x = 0; x < m_row.size(); ++x) {
            rgba[4 * x + 3] = m_row[x] ^ m_flip;
            m_matte.Remove(&rgba[4 * x], rgba[4 * x + 3]);
        }
    }

private:
    ExportRaster m_mask;
    Filters::FilterReader m_reader;
    std::vector<uint8_t> m_row;
    uint8_t m_flip;
    MatteRemover m_matte;
};

/// Numbers colours in the order in which they first appear.
class ColorIndex {
public:
    static constexpr int e_full = -1;

    int FindOrAdd(const uint8_t* rgb) {
        const uint32_t key = 1 << 24 | rgb[0] << 16 | rgb[1] << 8 | rgb[2];
        if (key == m_last.key)
            return m_last.index;
        size_t at = key * 0x9E3779B1 >> 22;
        while (m_slots[at].key != key && m_slots[at].key != 0)
            at = (at + 1) % m_slots.size();
        if (m_slots[at].key == 0) {
            if (palette.size() == 3 * 256)
                return e_full;
            m_slots[at] = {key, static_cast<int>(palette.size() / 3)};
            palette.insert(palette.end(), rgb, rgb + 3);
        }
        return (m_last = m_slots[at]).index;
    }

    Palette palette;

private:
    struct Slot {
        uint32_t key;  ///< 0 when free
        int index;
    };
    std::array<Slot, 1024> m_slots{};
    Slot m_last{};
};

/// Delivers the rows that were read ahead, and then the rest of their source.
class Replay : public Filters::ReadingFilter {
public:
    Replay(std::vector<uint8_t> read_ahead, std::unique_ptr<Filter> rest)
        : ReadingFilter(std::move(rest), 0), m_bytes(std::move(read_ahead)) {}

    const char* GetName() const override { return "Replay"; }

protected:
    size_t Process() override {
        if (Buffer().empty() && !m_bytes.empty()) {
            UseBuffer(m_bytes);
            return m_bytes.size();
        }
        return m_source.Read(Buffer().first(std::min(Buffer().size(), e_default_size)));
    }

private:
    std::vector<uint8_t> m_bytes;
};

bool IsZeroOrOne(const SDF::Obj* entry) {
    return !entry->IsNumber() || entry->GetNumber() == 0 || Common::AlmostEqual(entry->GetNumber(), 1);
}

}  // namespace

int32_t ExportRaster::GetStride() const {
    const size_t stride = ImageGeometry(width, height, components, bits_per_component).GetRowBytes();
    VNX_CHECK(stride <= Common::Limits::e_max_row_bytes, "Bad image row");
    return static_cast<int32_t>(stride);
}

ExportRaster DescribeRaster(const ImageBase& image) {
    return {image.GetBitsPerComponent(), ColorSpaceOf(image).GetComponentNum(), image.GetImageWidth(),
            image.GetImageHeight(), image.GetImageData()};
}

ExportRaster ConvertRasterToGray(const ImageBase& image) { return Converted<Image2Gray>(image, 1); }

ExportRaster ConvertRasterToRGB(const ImageBase& image) { return Converted<Image2RGB>(image, 3); }

ExportRaster MaskToAlpha(const ImageBase& image, bool keeps_sharp_mask) {
    constexpr double e_max_pixels = 100'000'000;  // a mask may be far larger than what it is for
    ExportRaster raster = Converted<Image2RGBA>(image, 4);
    SDF::Obj* const mask_object = image.GetSoftMask() ? image.GetSoftMask() : image.GetMask();
    if (!mask_object || !mask_object->IsStream())
        return raster;
    const Image mask(mask_object);
    ExportRaster opacity = ConvertRasterToGray(mask);
    const int width = std::max(raster.width, opacity.width), height = std::max(raster.height, opacity.height);
    if (keeps_sharp_mask && double(width) * height <= e_max_pixels)
        Resize(raster, width, height);
    Resize(opacity, raster.width, raster.height);
    ChangeRows(raster, raster.GetStride(), MaskRows(std::move(opacity), mask.IsImageMask(), image));
    return raster;
}

void ApplyDecode(ExportRaster& raster, SDF::Obj* decode, bool normalize) {
    const bool is_usable =
        decode && decode->IsArray() && decode->Size() >= 2 * size_t(raster.components) && decode->Size() % 2 == 0;
    if (normalize || (is_usable && !std::ranges::all_of(decode->Elements(), IsZeroOrOne))) {
        raster.source = std::make_unique<ImageByteNormalizer>(std::move(raster.source), raster.width, raster.components,
                                                              raster.bits_per_component, true);
        raster.bits_per_component = 8;
    }
    if (is_usable)
        raster.source = std::make_unique<PDFImageDecode>(std::move(raster.source), raster.width, raster.components,
                                                         raster.bits_per_component, decode);
}

void LuminanceToAlpha(ExportRaster& raster, int components) {
    const size_t width = raster.width, old_size = raster.components, new_size = components;
    ChangeRows(raster, Filters::RowSize(width, components, 8),
               [=, alphas = std::vector<uint8_t>(width)](std::span<uint8_t> row) mutable {
                   for (size_t x = 0; x < width; ++x)
                       alphas[x] = old_size == 1 ? row[x] : Luminance(row[3 * x], row[3 * x + 1], row[3 * x + 2]);
                   std::ranges::fill(row, 0);
                   for (size_t x = 0; x < width; ++x)
                       row[(x + 1) * new_size - 1] = alphas[x];
               });
    raster.components = components;
}

void SwapBytes(ExportRaster& raster) {
    ChangeRows(raster, raster.GetStride(), [](std::span<uint8_t> row) { Img::SwapSampleBytes(row, 16); });
}

Palette ReduceToPalette(ExportRaster& raster) {
    const size_t width = raster.width, stride = raster.GetStride();
    ColorIndex colors;
    std::vector<uint8_t> rows;
    bool fits = true;
    Filters::FilterReader reader(*raster.source);
    for (int y = 0; y < raster.height && fits; ++y) {
        fits = rows.size() + stride <= Common::Limits::max_stream_bytes;
        rows.resize(rows.size() + stride);
        uint8_t* const row = rows.data() + rows.size() - stride;
        reader.Read(row, stride);
        for (size_t x = 0; x < width && fits; ++x)
            fits = colors.FindOrAdd(row + 3 * x) != ColorIndex::e_full;
    }
    reader.CleanUp();
    raster.source = std::make_unique<Replay>(std::move(rows), std::move(raster.source));
    if (!fits)
        return {};

    const size_t count = colors.palette.size() / 3, bits = count <= 2 ? 1 : count <= 16 ? 4 : 8;
    Palette palette = colors.palette;
    palette.resize(3 << bits);
    ChangeRows(raster, Common::PackedSize(width, bits), [=](std::span<uint8_t> row) mutable {
        for (size_t x = 0; x < width; ++x)
            Common::WriteSampleBits(row.data(), x * bits, bits, colors.FindOrAdd(&row[3 * x]));
    });
    raster.bits_per_component = static_cast<int>(bits);
    raster.components = 1;
    return palette;
}

void EncodePng(ExportRaster& raster, const Palette& palette, Filters::FilterWriter& writer, double dpi,
               std::span<const uint8_t> opacities) {
    using namespace Filters::PNG;
    Filters::FilterReader rows(*raster.source);
    PNGCompress(writer, rows, raster.height, raster.width, raster.GetStride(),
                palette.empty() ? ColorModel(e_gray + raster.components - 1) : e_palette, raster.bits_per_component,
                palette.data(), dpi, opacities.empty() ? nullptr : opacities.data(),
                static_cast<uint32_t>(palette.size() / 3));
}

}  // namespace vnx::PDF
