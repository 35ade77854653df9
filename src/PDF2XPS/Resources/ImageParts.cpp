#include "PDF2XPS/Resources/ImageParts.h"

#include <cmath>

#include "Common/Boxes.h"
#include "Common/Fractions.h"
#include "Common/Numeric.h"
#include "Crypto/SHA2.h"
#include "Filters/FilterReader.h"
#include "Filters/MemoryFilter.h"
#include "Filters/PNGCompress.h"
#include "Filters/WriteToMemory.h"
#include "Image/JPEGImage.h"
#include "PDF/Function/Function.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/Image/ColorFamily.h"
#include "PDF/Image/Export/ImageExport.h"
#include "PDF/Image/Image.h"
#include "PDF/Image/ImageGeometry.h"
#include "PDF/Image/PixelBuffers.h"
#include "PDF/Render/PictureDrawing.h"
#include "SDF/Damage.h"
#include "SDF/Obj.h"

namespace vnx::pdf2xps {
namespace {

using Common::Matrix2D;
using xps::WriteContext;

/// So a pixel is as large as a unit of markup.
constexpr double e_image_dpi = 96;

/// Equal ones stand for equal parts.
class Key {
public:
    explicit Key(std::string_view kind) : m_text(kind) {}

    template <class Value>
    Key& operator<<(const Value& value) {
        static_assert(std::has_unique_object_representations_v<Value> || std::is_floating_point_v<Value>);
        m_text.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    Key& operator<<(const Matrix2D& m) { return *this << m.m_a << m.m_b << m.m_c << m.m_d << m.m_h << m.m_v; }
    Key& operator<<(const CommonRect& box) { return *this << box.x1 << box.y1 << box.x2 << box.y2; }

    const std::string& Get() const { return m_text; }

private:
    std::string m_text;
};

struct Stencil {
    uint8_t rgb[3];
};

Stencil ToBytes(const PDF::ColorPt& rgb) { return {ToByte(rgb.Get(0)), ToByte(rgb.Get(1)), ToByte(rgb.Get(2))}; }

WriteContext::PartKind ChooseFormat(const PDF::ImageBase& image, bool allows_cmyk) {
    const PDF::Image xobject(image.GetImageXObject());
    if (xobject.IsValid() && !image.IsImageMask() && HasOwnColors(image)) {
        const PDF::ImageCompression compression = xobject.GetCompressionType();
        if (compression == PDF::e_comp_jpx || compression == PDF::e_comp_dct)
            return WriteContext::e_jpeg;
    }
    return allows_cmyk && FileFamilyOf(image) == PDF::ColorFamily::e_cmyk ? WriteContext::e_tiff : WriteContext::e_png;
}

void WriteJpeg(const PDF::Image& image, Filters::FilterWriter& part) {
    std::vector<uint8_t> file =
        Filters::WriteToMemory([&](Filters::FilterWriter& writer) { image.ExportAsJpeg(writer); });
    Filters::MemoryFilter copy(file);
    Img::JPEGImage check(copy);  // some viewers refuse a whole page for one picture that is none
    Img::PatchJFIFDensity(file, e_image_dpi);
    part.WriteBuffer(file);
}

void WriteImage(const PDF::ImageBase& image, ImageParts::Kind kind, const Stencil& color, WriteContext::PartKind format,
                bool is_xps, Filters::FilterWriter& part) {
    if (format == WriteContext::e_jpeg)
        return WriteJpeg(PDF::Image(image.GetImageXObject()), part);
    if (format == WriteContext::e_tiff)
        return WriteTiff(image, part, e_image_dpi);
    const PDF::PngMaskOptions options{.mask_color = color.rgb, .luminance_alpha = kind == ImageParts::e_soft_mask};
    if (is_xps && kind != ImageParts::e_masked_picture)
        return WritePng(image, part, e_image_dpi, /*mask_as_palette=*/true, options);
    ExportImageAsPng(image, part, e_image_dpi, options, /*apply_masks=*/kind == ImageParts::e_masked_picture);
}

}  // namespace

std::string ImageParts::Use(const PDF::ImageBase& image, Kind kind, const PDF::ColorPt& rgb) {
    const Stencil color = ToBytes(rgb);
    const bool is_xps = m_context.is_xps;
    const WriteContext::PartKind format = kind == e_picture ? ChooseFormat(image, is_xps) : WriteContext::e_png;
    if (SDF::Obj* const object = image.GetImageXObject(); object && HasOwnColors(image))
        return m_parts.Use(
            (Key("image") << SDF::Identity(object) << kind << color).Get(), format,
            [=](Filters::FilterWriter& part) { WriteImage(PDF::Image(object), kind, color, format, is_xps, part); });

    // The samples of inline images go with their element, and are few; the page's colours go with it, too.
    const auto file = std::make_shared<Filters::MemoryFilter>();
    Filters::FilterWriter writer(*file);
    WriteImage(image, kind, color, format, is_xps, writer);
    writer.Flush();
    return m_parts.Use((Key("inline") << Common::Sha256(file->GetData())).Get(), format,
                       [file](Filters::FilterWriter& part) { part.WriteBuffer(file->GetData()); });
}

// ---- Drawings

namespace {

/// An area of the page in pixels, the lowest row first.
class Canvas {
public:
    Canvas(const CommonRect& area, const PDF::RasterSize& size)
        : m_area(area),
          m_width(static_cast<int>(size.width)),
          m_height(static_cast<int>(size.height)),
          m_pixels(Common::CheckedProduct(m_width, m_height, 4)),
          m_to_pixels(m_width / area.Width(), 0, 0, m_height / area.Height(), -area.x1 * m_width / area.Width(),
                      -area.y1 * m_height / area.Height()) {}

    PDF::PictureFrame GetFrame() { return {m_pixels.data(), m_width, m_height, m_to_pixels, m_area}; }

    void WriteColors(Filters::FilterWriter& part) {
        PDF::UnpremultiplyBGRA(m_pixels.data(), m_height, size_t{4} * m_width);
        Write(part, Filters::PNG::e_rgb_alpha, 4);
    }
    void WriteLuminosity(Filters::FilterWriter& part, bool is_xps, const PDF::Function* transfer = nullptr) {
        const auto convert = is_xps ? &PDF::LuminosityToGrayAlpha : &PDF::LuminosityToBGRA;
        convert(m_pixels, m_width, m_height, size_t{4} * m_width, transfer);
        if (is_xps)
            Write(part, Filters::PNG::e_gray_alpha, 2);
        else
            Write(part, Filters::PNG::e_rgb_alpha, 4);
    }

private:
    void Write(Filters::FilterWriter& part, Filters::PNG::ColorModel model, int components) const {
        Filters::MemoryFilter samples(m_pixels);
        Filters::FilterReader reader(samples);
        PNGCompress(part, reader, m_height, m_width, components * m_width, model, 8, nullptr, e_image_dpi);
    }

    const CommonRect m_area;
    const int m_width, m_height;
    std::vector<uint8_t> m_pixels;
    const Matrix2D m_to_pixels;
};

}  // namespace

ImageParts::Drawing ImageParts::Draw(const PDF::SoftMask& mask, const Matrix2D& matrix, const CommonRect& area) {
    const PDF::RasterSize size =
        PDF::ComputeRasterSize(area.Width(), area.Height(), m_options.dpi, m_options.max_image_pixels);
    const std::string key = (Key("mask") << SDF::Identity(mask.GetSDFObj()) << matrix << area).Get();
    const std::string name =
        m_parts.Use(key, WriteContext::e_png, [=, is_xps = m_context.is_xps](Filters::FilterWriter& part) {
            Canvas canvas(area, size);
            DrawSoftMask(mask, matrix, canvas.GetFrame());
            const PDF::Function transfer = GetTransferFunction(mask);
            canvas.WriteLuminosity(part, is_xps, &transfer);
        });
    return {name, static_cast<int>(size.width), static_cast<int>(size.height)};
}

ImageParts::Drawing ImageParts::Draw(const PDF::Shading& shading, const Matrix2D& matrix, const CommonRect& area,
                                     bool with_background, bool as_opacity) {
    const PDF::RasterSize size =
        PDF::ComputeRasterSize(area.Width(), area.Height(), m_options.dpi, m_options.max_image_pixels);
    const std::string key =
        (Key("shading") << SDF::Identity(shading.GetSDFObj()) << matrix << area << with_background << as_opacity).Get();
    const std::string name =
        m_parts.Use(key, WriteContext::e_png, [=, is_xps = m_context.is_xps](Filters::FilterWriter& part) {
            Canvas canvas(area, size);
            PDF::DrawShading(shading, matrix, with_background, canvas.GetFrame());
            if (as_opacity)
                canvas.WriteLuminosity(part, is_xps);
            else
                canvas.WriteColors(part);
        });
    return {name, static_cast<int>(size.width), static_cast<int>(size.height)};
}

}  // namespace vnx::pdf2xps
