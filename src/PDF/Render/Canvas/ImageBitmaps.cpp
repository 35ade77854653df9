#include "PDF/Render/Canvas/ImageBitmaps.h"

#include <algorithm>

#include "Common/Fractions.h"
#include "Common/Numeric.h"
#include "Filters/FilterReader.h"
#include "PDF/Image/BitmapConversion.h"
#include "PDF/Image/ColorFamily.h"
#include "PDF/Image/Image.h"
#include "PDF/Image/Matte.h"
#include "PDF/Image/SampleConverters.h"
#include "Platform/PixelCanvas.h"
#include "SDF/Damage.h"
#include "SDF/DocImpl.h"

namespace vnx::PDF {

using Common::CancelFlag;
using Platform::Bitmap;
using SDF::Obj;

namespace {

constexpr size_t e_max_cached_bitmaps = 31;
constexpr uint32_t e_pattern_stand_in = 0xFFBFBFBF;

std::unique_ptr<Bitmap> ConvertGray(const ImageBase& image, std::optional<uint32_t> fill, const CancelFlag* cancel) {
    return image_conv::CreateGray(image.GetImageWidth(), image.GetImageHeight(), image.GetImageData(),
                                  image.GetBitsPerComponent(), image.GetDecodeArray(), fill, cancel);
}

std::unique_ptr<Bitmap> ConvertStencil(const Element& image, const CancelFlag* cancel) {
    const GState::Paint& fill = image.GetGState()->GetPaint(GState::e_fill);
    const bool is_pattern = fill.color_space.GetType() == ColorSpace::e_pattern;
    return ConvertGray(image, is_pattern ? e_pattern_stand_in : ToCanvasColor(fill, 1), cancel);
}

/// The mask as gray, stretched over the bitmap. One that can't be read leaves it black.
void DrawMask(Bitmap& bitmap, const Image& mask, const CancelFlag* cancel) {
    std::unique_ptr<Bitmap> gray;
    if (!SDF::SurviveDamage(*mask.GetSDFObj(), [&] { gray = ConvertGray(mask, std::nullopt, cancel); }) || !gray)
        return;
    Platform::PixelCanvas canvas(bitmap.GetRow(0), bitmap.GetWidth(), bitmap.GetHeight());
    canvas.DrawBitmap(*gray, Common::Matrix2D(bitmap.GetWidth(), 0, 0, bitmap.GetHeight(), 0, 0),
                      mask.IsImageInterpolate());
    VNX_CHECK(canvas.Finish(), "GDI Plus failed to access bitmap data");
}

/// A finer mask keeps its detail: each pixel of the image becomes several.
std::unique_ptr<Bitmap> ConvertMasked(const Element& image, Obj* mask_stream, const CancelFlag* cancel) {
    const Image mask(mask_stream);
    const int width = image.GetImageWidth(), height = image.GetImageHeight();
    int columns = 1, rows = 1;
    SDF::SurviveDamage(*mask_stream, [&] {
        constexpr uint64_t e_most_pixels = 64 << 20;  // a letter at 600 dpi has half as many
        const int mask_width = mask.GetImageWidth(), mask_height = mask.GetImageHeight();
        if (Common::CheckedProduct(mask_width, mask_height) > e_most_pixels)
            return;
        columns = std::max(mask_width / std::max(width, 1), 1);
        rows = std::max(mask_height / std::max(height, 1), 1);
    });
    auto bitmap = std::make_unique<Bitmap>(width * columns, height * rows, Bitmap::e_32bpp_argb);
    DrawMask(*bitmap, mask, cancel);

    const bool is_stencil = mask.IsImageMask();
    const MatteRemover matte(image);
    Image2RGB colors(image);
    Filters::FilterReader reader(colors);
    std::vector<uint8_t> rgb(size_t{3} * width);
    for (int y = 0; y < bitmap->GetHeight(); ++y) {
        if (Common::IsCancelled(cancel))
            return nullptr;
        if (y % rows == 0)
            std::fill(rgb.begin() + reader.Read(rgb), rgb.end(), 255);
        uint8_t* pixel = bitmap->GetRow(y);
        for (int x = 0; x < bitmap->GetWidth(); ++x, pixel += 4) {
            std::array<uint8_t, 3> color;
            std::copy_n(&rgb[x / columns * 3], 3, color.begin());
            pixel[3] = is_stencil ? 255 - pixel[0] : pixel[0];
            matte.Remove(color.data(), pixel[3]);
            std::ranges::reverse_copy(color, pixel);
        }
    }
    return bitmap;
}

std::unique_ptr<Bitmap> Convert(const Element& image, const CancelFlag* cancel) {
    if (image.IsImageMask())
        return ConvertStencil(image, cancel);
    Obj* mask = image.GetSoftMask() ? image.GetSoftMask() : image.GetMask();
    if (mask && mask->IsStream())
        return ConvertMasked(image, mask, cancel);
    if (mask)
        return image_conv::CreateRGB(image.GetImageWidth(), image.GetImageHeight(), std::make_unique<Image2RGBA>(image),
                                     true, cancel);
    return IMPL_VNX_ImageGetBitmap(image, cancel);
}

}  // namespace

Platform::Canvas::Color ToCanvasColor(const GState::Paint& paint, double opacity) {
    ColorPt rgb;
    paint.color_space.Convert2RGB(paint.color, rgb);
    const auto byte = [](double value) -> uint32_t { return TruncateToByte(value); };
    return byte(opacity) << 24 | byte(rgb.Get(0)) << 16 | byte(rgb.Get(1)) << 8 | byte(rgb.Get(2));
}

std::shared_ptr<const Bitmap> ImageBitmaps::Get(const Element& image, bool caching, const CancelFlag* cancel) {
    const Obj* stream = image.GetXObject();
    if (!caching || !stream || image.IsImageMask() || !HasOwnColors(image))
        return Convert(image, cancel);

    SDF::DocImpl& doc = stream->GetDoc()->GetImpl();
    const Key key{doc.GetIdentifier(), doc.GetChangeCount(), stream->GetObjNum()};
    std::erase_if(m_cache, [&key](const Entry& entry) {
        return entry.key.document == key.document && entry.key.change_count != key.change_count;
    });
    if (const auto found = std::ranges::find(m_cache, key, &Entry::key); found != m_cache.end())
        return found->bitmap;

    std::shared_ptr<const Bitmap> bitmap = Convert(image, cancel);
    if (bitmap && m_cache.size() == e_max_cached_bitmaps)
        m_cache.pop_front();
    if (bitmap)
        m_cache.push_back({key, bitmap});
    return bitmap;
}

}  // namespace vnx::PDF
