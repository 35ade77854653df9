#include "PDF/Image/SampleConverters.h"

#include <algorithm>

#include "Common/Exception.h"
#include "Common/PackedSamples.h"
#include "PDF/Image/Converters/RowConverter.h"
#include "PDF/Image/ImageGeometry.h"

namespace vnx::PDF {

ImageSamples ImageSamples::Of(const ImageBase& image) {
    return {.width = image.GetImageWidth(),
            .height = image.GetImageHeight(),
            .bits_per_component = image.GetBitsPerComponent(),
            .components = image.GetComponentNum(),
            .is_image_mask = image.IsImageMask(),
            .color_space = image.GetImageColorSpace(),
            .decode = image.GetDecodeArray(),
            .data = image.GetImageData(),
            .color_key = image.GetMask()};
}

class SampleConverter::Pipeline {
public:
    Pipeline(PixelLayout layout, const ImageSamples& samples, Filter& source, bool clear_masked)
        : format(layout, samples, clear_masked),
          output(samples.width, samples.height, format.pixel_bytes, 8),
          rows(source, samples.width, format.components, samples.bits_per_component),
          bytes_left(output.GetDataSize()),
          m_rows_left(samples.width > 0 ? samples.height : 0),
          mp_converter(RowConverter::Create(format, rows, output.GetPixelCount())) {}

    size_t ReadRow(uint8_t* out) {
        if (m_rows_left == 0)
            return 0;
        --m_rows_left;

        std::span<const uint8_t> row = rows.HasKnownDepth() ? rows.Next() : std::span<const uint8_t>();
        size_t count = rows.CountSamples(row) / format.components;
        if (count < size_t(output.GetWidth())) {
            if (mp_converter->PadsMissingSamples()) {
                row = Pad(row);
                count = output.GetWidth();
            } else {
                m_rows_left = 0;
            }
        }
        mp_converter->Convert(row.data(), count, out);
        return count;
    }

    const PixelFormat format;
    const ImageGeometry output;
    SampleRows rows;
    uint64_t bytes_left;  // for those who read it as a filter

private:
    std::span<const uint8_t> Pad(std::span<const uint8_t> row) {
        m_padded_row.assign(row.begin(), row.end());
        m_padded_row.resize(Common::PackedSize(rows.GetRowSamples(), rows.GetBitsPerSample()));
        return m_padded_row;
    }

    int m_rows_left;
    std::unique_ptr<RowConverter> mp_converter;
    std::vector<uint8_t> m_padded_row;
};

SampleConverter::SampleConverter(PixelLayout layout, ImageSamples samples, bool clear_masked)
    : BufFilter(std::move(samples.data), 0, true) {
    VNX_CHECK(mp_attached, "Bad params");
    mp_pipeline = std::make_unique<Pipeline>(layout, samples, *mp_attached, clear_masked);
}

SampleConverter::~SampleConverter() = default;

int SampleConverter::GetPixelBytes() const { return mp_pipeline->format.pixel_bytes; }

size_t SampleConverter::ReadRow(uint8_t* out) { return mp_pipeline->ReadRow(out); }

const char* SampleConverter::GetName() const {
    // In the order of PixelLayout.
    constexpr const char* e_names[] = {"Image2RGB",  "Image2RGB",  "Image2RGB",   "Image2CMYK",
                                       "Image2RGBA", "Image2RGBA", "Image2CMYKA", "Image2DeviceN"};
    return e_names[static_cast<int>(mp_pipeline->format.layout)];
}

void SampleConverter::SetStreamLength(uint64_t bytes) { mp_pipeline->bytes_left = bytes; }

void SampleConverter::Flush() {
    mp_pipeline->rows.Release();
    mp_attached->Flush();
}

size_t SampleConverter::Process() {
    const ImageGeometry& output = mp_pipeline->output;
    const size_t row_bytes = output.GetRowBytes();
    if (Buffer().size() < row_bytes)
        AllocateBuffer(std::max(row_bytes, std::min(output.GetDataSize(), e_default_size)));

    size_t size = 0;
    while (size < mp_pipeline->bytes_left && size + row_bytes <= Buffer().size()) {
        const size_t count = ReadRow(Buffer().data() + size);
        if (count == 0)
            break;
        size += count * GetPixelBytes();
    }
    size = std::min<uint64_t>(size, mp_pipeline->bytes_left);
    mp_pipeline->bytes_left -= size;
    return size;
}

}  // namespace vnx::PDF
