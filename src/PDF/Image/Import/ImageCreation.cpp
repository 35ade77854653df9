#include <algorithm>
#include <string>

#include "Common/Exception.h"
#include "Filters/Deflater.h"
#include "Filters/JPEGCompress.h"
#include "Filters/JPXEncode.h"
#include "Filters/PNGCompress.h"
#include "PDF/Image/Converters/StrideFilter.h"
#include "PDF/Image/Export/ExportRaster.h"
#include "PDF/Image/Image.h"
#include "PDF/Image/ImageGeometry.h"
#include "SDF/DocImpl.h"
#include "SDF/SDFDoc.h"
#include "SDF/Save/JBIG2Queue.h"

namespace vnx::PDF {
namespace {

using Filters::FilterReader;
using Filters::MemoryFilter;
using SDF::Obj;
using SDF::SDFDoc;

constexpr int e_best_flate_level = 9;

/// Images with more samples are encoded as they are read: a scan may be larger than the memory.
constexpr size_t e_most_bytes_at_once = 64 << 20;

struct Samples {
    std::span<const uint8_t> data;
    int width, height, bpc;
    ColorSpace color_space;
};

/// The method that encoder hints name, and its parameters.
class Hints {
public:
    explicit Hints(const Obj* hints) {
        if (hints && hints->IsArray())
            m_elements = hints->Elements();
        if (!m_elements.empty() && m_elements[0]->IsName())
            m_method = m_elements[0]->GetNameView();
        else if (hints && (hints->IsName("JBIG2") || hints->IsName("RAW")))
            m_method = hints->GetNameView();
    }

    bool Are(std::string_view method) const { return m_method == method; }

    /// The last number that follows the name; null when there is none.
    const Obj* Find(std::string_view name) const {
        const Obj* value = nullptr;
        for (size_t i = 2; i < m_elements.size(); ++i)
            if (m_elements[i - 1]->IsName(name) && m_elements[i]->IsNumber())
                value = m_elements[i];
        return value;
    }

    /// Counts only as the one parameter.
    int FindOnly(std::string_view name, int fallback) const {
        const Obj* const value = m_elements.size() == 3 ? Find(name) : nullptr;
        return value ? value->GetInt() : fallback;
    }

private:
    std::string_view m_method;
    std::span<Obj* const> m_elements;
};

std::vector<uint8_t> ReadRest(FilterReader& reader) {
    std::vector<uint8_t> data;
    Filters::ReadAllToBuffer(reader, data);
    return data;
}

Obj* Store(SDFDoc& doc, std::span<const uint8_t> data, std::string_view filter) {
    Obj* const stream = doc.CreateIndirectStream(data);
    if (!filter.empty())
        stream->PutName("Filter", filter);
    return stream;
}

Obj* StoreFlate(SDFDoc& doc, const Samples& samples, int level) {
    return Store(doc, Filters::FlateCompress(samples.data, level), "FlateDecode");
}

/// Slower, but it never holds all samples.
Obj* StoreFlate(SDFDoc& doc, FilterReader& samples) {
    MemoryFilter output;
    Filters::FilterWriter writer(output);
    Filters::Deflater deflater(-1, /*raw=*/false);
    for (auto window = samples.Window(); !window.empty(); window = samples.Window()) {
        deflater.Write(window, writer);
        samples.Advance(window.size());
    }
    deflater.Finish(writer);
    writer.Flush();
    return Store(doc, output.GetData(), "FlateDecode");
}

Obj* StoreForJBIG2(SDFDoc& doc, const Samples& samples, const Hints& hints) {
    Obj* const stream = StoreFlate(doc, samples, e_best_flate_level);
    SDF::JBIG2Queue& queue = SDF::JBIG2Queue::Of(doc.GetImpl());
    queue.images.push_back(stream);
    if (const Obj* const threshold = hints.Find("Threshold"))
        queue.threshold = threshold->GetNumber();
    if (const Obj* const pages = hints.Find("SharePages"))
        queue.batch_size = pages->GetInt();
    return stream;
}

// These three take 8-bit samples, and return null for what their format can't hold.

/// Takes the samples from `rows`, and all else from `samples`.
Obj* StoreJPEG(SDFDoc& doc, FilterReader& rows, const Samples& samples, int quality) {
    constexpr int max_side = 65500;
    const ColorSpace::Type type = samples.color_space.GetType();
    const int components = samples.color_space.GetComponentNum();
    const bool has_plain_colors = type != ColorSpace::e_lab && type != ColorSpace::e_indexed &&
                                  type != ColorSpace::e_pattern && type != ColorSpace::e_device_n;
    if (!has_plain_colors || components == 2 || components > 4 || samples.height < 1 ||
        std::max(samples.width, samples.height) > max_side)
        return nullptr;

    using namespace Filters::JPEG;
    MemoryFilter output;
    JPEGCompress(output, rows, samples.height, samples.width, samples.width * components,
                 components == 4   ? e_cmyk
                 : components == 3 ? e_rgb
                                   : e_gray,
                 quality);
    return Store(doc, output.GetData(), "DCTDecode");
}

Obj* StoreJPEG(SDFDoc& doc, const Samples& samples, int quality) {
    MemoryFilter input(samples.data);
    FilterReader rows(input);
    return StoreJPEG(doc, rows, samples, quality);
}

Obj* StoreJPEG2000(SDFDoc& doc, const Samples& samples) {
    using namespace Filters::JPX;
    const ColorFamily family = FamilyOf(samples.color_space);
    if (family == ColorFamily::e_other || samples.height < 1)
        return nullptr;

    const int components = samples.color_space.GetComponentNum();
    MemoryFilter input(samples.data);
    FilterReader rows(input);
    const auto file = EncodeImage(rows, samples.width, samples.height, size_t(samples.width) * components,
                                  family == ColorFamily::e_cmyk  ? e_cmyk
                                  : family == ColorFamily::e_rgb ? e_rgb
                                                                 : e_gray,
                                  components);
    return Store(doc, file->GetData(), "JPXDecode");
}

/// Under a filter of our own, which other programs can't read.
Obj* StorePNG(SDFDoc& doc, const Samples& samples) {
    constexpr double dpi = 96;
    if (FamilyOf(samples.color_space) != ColorFamily::e_rgb || samples.height < 1)
        return nullptr;

    ExportRaster raster{8, 3, samples.width, samples.height, std::make_unique<MemoryFilter>(samples.data)};
    const Palette palette = ReduceToPalette(raster);
    MemoryFilter output;
    Filters::FilterWriter writer(output);
    EncodePng(raster, palette, writer, dpi);
    return Store(doc, output.GetData(), "PNGCompress");
}

Obj* Encode(SDFDoc& doc, const Samples& samples, const Hints& hints) {
    if (hints.Are("JBIG2") && samples.bpc == 1 && samples.color_space.GetComponentNum() == 1)
        return StoreForJBIG2(doc, samples, hints);
    if (hints.Are("RAW"))
        return Store(doc, samples.data, "");
    if (hints.Are("Flate"))
        return StoreFlate(doc, samples, hints.FindOnly("Level", e_best_flate_level));

    Obj* stream = nullptr;
    if (samples.bpc == 8 && hints.Are("TMPPNG"))
        stream = StorePNG(doc, samples);
    else if (samples.bpc == 8 && (hints.Are("JP2") || hints.Are("JPEG2000")))
        stream = StoreJPEG2000(doc, samples);
    if (!stream && samples.bpc == 8 && !hints.Are("TMPPNG"))
        stream = StoreJPEG(doc, samples, hints.Are("JPEG") ? hints.FindOnly("Quality", -1) : -1);
    return stream ? stream : StoreFlate(doc, samples, e_best_flate_level);
}

Image Describe(SDFDoc& doc, Obj* stream, const Samples& samples) {
    stream->PutName("Type", "XObject");
    stream->PutName("Subtype", "Image");
    stream->PutNumber("Width", samples.width);
    stream->PutNumber("Height", samples.height);
    stream->PutNumber("BitsPerComponent", samples.bpc);
    if (const Obj* const space = SDF::Identity(samples.color_space.GetSDFObj())) {
        const bool is_foreign = space->GetIndirect() && space->GetDoc() != &doc;
        stream->Put("ColorSpace", is_foreign ? doc.ImportObj(space, true) : space);
    }
    return Image(stream);
}

void CheckDepth(int bpc) {
    VNX_CHECK(bpc == 1 || bpc == 2 || bpc == 4 || bpc == 8 || bpc == 16,
              "An image has 1, 2, 4, 8 or 16 bits per component: RGB with 24 bits per pixel has 8, not " +
                  std::to_string(bpc));
}

ImageGeometry CheckGeometry(const Samples& samples) {
    VNX_CHECK(samples.width > 0, "Invalid Arguments");
    CheckDepth(samples.bpc);
    return ImageGeometry(samples.width, samples.height, samples.color_space.GetComponentNum(), samples.bpc);
}

void CheckSize(const Samples& samples) {
    const size_t needed = CheckGeometry(samples).GetDataSize();
    VNX_CHECK(samples.data.size() >= needed, "The image needs " + std::to_string(needed) +
                                                 " bytes of samples, and got " + std::to_string(samples.data.size()));
}

Image CreateFromSamples(SDFDoc& doc, const Samples& samples, const Obj* encoder_hints) {
    CheckGeometry(samples);
    return Common::TranslateExceptions(
        [&] { return Describe(doc, Encode(doc, samples, Hints(encoder_hints)), samples); });
}

Image CreateFromCode(SDFDoc& doc, const Samples& code, Image::InputFilter format) {
    constexpr const char* filters[] = {
        "", "DCTDecode", "JPXDecode", "FlateDecode", "CCITTFaxDecode", "CCITTFaxDecode", "ASCIIHexDecode"};
    if (format != Image::e_jp2)  // which has a depth of its own
        CheckDepth(code.bpc);
    Obj* const stream = Store(doc, code.data, static_cast<size_t>(format) < std::size(filters) ? filters[format] : "");
    if (format == Image::e_g3 || format == Image::e_g4) {
        Obj* const parms = stream->PutDict("DecodeParms");
        parms->PutNumber("K", format == Image::e_g3 ? 0 : -1);
        parms->PutNumber("Columns", code.width);
        parms->PutNumber("Rows", code.height);
        parms->PutBool("EndOfBlock", false);
    }
    return Describe(doc, stream, code);
}

/// Makes a stencil of an image with one bit per pixel.
Image MakeStencil(const Image& image) {
    image.GetSDFObj()->PutBool("ImageMask", true);
    image.GetSDFObj()->Erase("ColorSpace");
    return image;
}

}  // namespace

Image Image::Create(SDFDoc& doc, std::span<const uint8_t> image_data, int width, int height, int bpc,
                    ColorSpace color_space, const Obj* encoder_hints) {
    const Samples samples{image_data, width, height, bpc, color_space};
    CheckSize(samples);
    return CreateFromSamples(doc, samples, encoder_hints);
}

Image Image::Create(SDFDoc& doc, FilterReader& image_data, int width, int height, int bpc, ColorSpace color_space,
                    const Obj* encoder_hints) {
    const Samples description{{}, width, height, bpc, color_space};
    const bool is_for_flate = Hints(encoder_hints).Are("Flate");
    if ((encoder_hints && !is_for_flate) || CheckGeometry(description).GetDataSize() <= e_most_bytes_at_once)
        return CreateFromSamples(doc, {ReadRest(image_data), width, height, bpc, color_space}, encoder_hints);
    return Common::TranslateExceptions([&] {
        Obj* const photo = is_for_flate || bpc != 8 ? nullptr : StoreJPEG(doc, image_data, description, -1);
        return Describe(doc, photo ? photo : StoreFlate(doc, image_data), description);
    });
}

Image Image::Create(SDFDoc& doc, const uint8_t* image_data, int width, int height, ptrdiff_t stride, int bpc,
                    ColorSpace color_space, const Obj* encoder_hints) {
    const size_t row_bytes = CheckGeometry({{}, width, height, bpc, color_space}).GetRowBytes();
    VNX_CHECK(static_cast<size_t>(std::abs(stride)) >= row_bytes, "Invalid Arguments");
    StrideFilter rows(image_data, row_bytes, stride, height);
    return Create(doc, Filters::ReadAll(rows), width, height, bpc, color_space, encoder_hints);
}

Image Image::CreateImageMask(SDFDoc& doc, std::span<const uint8_t> image_data, int width, int height,
                             const Obj* encoder_hints) {
    return MakeStencil(CreateSoftMask(doc, image_data, width, height, 1, encoder_hints));
}

Image Image::CreateImageMask(SDFDoc& doc, FilterReader& image_data, int width, int height, const Obj* encoder_hints) {
    return MakeStencil(CreateSoftMask(doc, image_data, width, height, 1, encoder_hints));
}

Image Image::CreateSoftMask(SDFDoc& doc, std::span<const uint8_t> image_data, int width, int height, int bpc,
                            const Obj* encoder_hints) {
    return Create(doc, image_data, width, height, bpc, ColorSpace::CreateDeviceGray(), encoder_hints);
}

Image Image::CreateSoftMask(SDFDoc& doc, FilterReader& image_data, int width, int height, int bpc,
                            const Obj* encoder_hints) {
    return Create(doc, image_data, width, height, bpc, ColorSpace::CreateDeviceGray(), encoder_hints);
}

Image Image::Create(SDFDoc& doc, std::span<const uint8_t> image_data, int width, int height, int bpc,
                    ColorSpace color_space, InputFilter input_format) {
    const Samples samples{image_data, width, height, bpc, color_space};
    if (input_format == e_none)
        CheckSize(samples);
    return CreateFromCode(doc, samples, input_format);
}

Image Image::Create(SDFDoc& doc, FilterReader& image_data, int width, int height, int bpc, ColorSpace color_space,
                    InputFilter input_format) {
    return CreateFromCode(doc, {ReadRest(image_data), width, height, bpc, color_space}, input_format);
}

}  // namespace vnx::PDF
