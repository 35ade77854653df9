#include "EMF2PDF/Bitmaps/EMF_ImageMaker.h"

#include <algorithm>
#include <string_view>

#include "Common/PackedSamples.h"
#include "SDF/SDFDoc.h"

namespace vnx::PDF::EMF {

using Platform::Bitmap;
using Platform::Dib;

namespace {

constexpr uint64_t e_max_pixels = uint64_t{1} << 30;  // far more than any drawing has

}  // namespace

EMF_ImageMaker::EMF_ImageMaker(SDF::SDFDoc& doc)
    : m_doc(doc), m_pixel_budget(e_max_pixels), mp_flate_hint(m_hint_objects.CreateArray()) {
    mp_flate_hint->PushBackName("Flate");
}

std::optional<Dib> EMF_ImageMaker::ReadDib(const EMF_Transfer& transfer) {
    return Dib::Read(transfer.info, transfer.pixels, static_cast<Dib::Usage>(transfer.usage));
}

void EMF_ImageMaker::SpendPixels(uint64_t width, uint64_t height) {
    VNX_CHECK(width * height <= m_pixel_budget, "The metafile has too many pixels");
    m_pixel_budget -= width * height;
}

std::unique_ptr<Bitmap> EMF_ImageMaker::DibToBitmap(const EMF_Transfer& transfer, Dib::Alpha alpha) {
    const std::optional<Dib> dib = ReadDib(transfer);
    VNX_CHECK(dib, "C Failed to create bitmap from EMF record");
    std::unique_ptr<Bitmap> bitmap;
    if (dib->IsImageFile()) {
        SDF::SDFDoc scratch;
        const Image image = Image::Create(scratch, dib->GetImageFile());
        SpendPixels(image.GetImageWidth(), image.GetImageHeight());
        bitmap = image.GetBitmap();
    } else {
        SpendPixels(dib->GetWidth(), dib->GetHeight());
        bitmap = dib->Decode(alpha);
    }
    VNX_CHECK(bitmap, "D Failed to create Gdiplus bitmap from EMF record");
    return bitmap;
}

Image EMF_ImageMaker::BitmapToImage(const Bitmap& bitmap) { return Image::Create(m_doc, bitmap, mp_flate_hint); }

template <class Predicate>
Image EMF_ImageMaker::MakeStencil(const Bitmap& bitmap, Predicate is_painted) {
    const size_t row_size = Common::PackedSize(bitmap.GetWidth(), 1);
    std::vector<uint8_t> bits(row_size * bitmap.GetHeight(), 0xFF);
    for (int y = 0; y < bitmap.GetHeight(); ++y)
        for (int x = 0; x < bitmap.GetWidth(); ++x)
            if (is_painted(bitmap.GetPixel(x, y)))
                bits[y * row_size + x / 8] &= ~(0x80 >> x % 8);
    return Image::CreateImageMask(m_doc, bits, bitmap.GetWidth(), bitmap.GetHeight(), mp_flate_hint);
}

Image EMF_ImageMaker::BitmapToImageMask(const Bitmap& bitmap, bool invert) {
    constexpr uint32_t e_green = 0xFF00;  // tells black from white as well as any
    return MakeStencil(bitmap, [&](uint32_t color) { return ((color & e_green) == 0) != invert; });
}

Image EMF_ImageMaker::BitmapToColorKeyMask(const Bitmap& bitmap, uint32_t hidden_rgb) {
    constexpr uint32_t e_rgb = 0xFFFFFF;
    return MakeStencil(bitmap, [&](uint32_t color) { return (color & e_rgb) != hidden_rgb; });
}

Image EMF_ImageMaker::BitmapToSoftMask(const Bitmap& bitmap, bool invert) {
    std::vector<uint8_t> opacity;
    opacity.reserve(size_t(bitmap.GetWidth()) * bitmap.GetHeight());
    for (int y = 0; y < bitmap.GetHeight(); ++y)
        for (int x = 0; x < bitmap.GetWidth(); ++x) {
            const uint8_t green = bitmap.GetPixel(x, y) >> 8;
            opacity.push_back(invert ? green : 0xFF - green);
        }
    return Image::CreateSoftMask(m_doc, opacity, bitmap.GetWidth(), bitmap.GetHeight(), 8, mp_flate_hint);
}

Image EMF_ImageMaker::DibToImage(const EMF_Transfer& transfer, const Bitmap& bitmap) {
    const auto hash = [](Common::ByteSpan bytes) { return std::hash<std::string_view>()(Common::AsText(bytes)); };
    const size_t key = hash(transfer.info);  // the pixels follow
    const auto [first, last] = m_images.equal_range(key);
    for (auto known = first; known != last; ++known)
        if (std::ranges::equal(known->second.info, transfer.info) &&
            std::ranges::equal(known->second.pixels, transfer.pixels))
            return Image(known->second.image);
    const std::optional<Dib> dib = ReadDib(transfer);
    const Image image =
        dib->IsImageFile() ? Image::Create(m_doc, dib->GetImageFile(), mp_flate_hint) : BitmapToImage(bitmap);
    m_images.emplace(key, KnownImage{transfer.info, transfer.pixels, image.GetSDFObj()});
    return image;
}

}  // namespace vnx::PDF::EMF
