#pragma once

#include <memory>
#include <optional>
#include <unordered_map>

#include "EMF2PDF/Bitmaps/EMF_Transfer.h"
#include "PDF/Image/Image.h"
#include "Platform/Dib.h"
#include "SDF/ObjSet.h"

namespace vnx::PDF::EMF {

/// Makes images of the document out of the bitmaps of one metafile.
class EMF_ImageMaker {
public:
    explicit EMF_ImageMaker(SDF::SDFDoc& doc);

    static std::optional<Platform::Dib> ReadDib(const EMF_Transfer& transfer);
    /// Throws when there is none, and when the metafile has far too many pixels.
    std::unique_ptr<Platform::Bitmap> DibToBitmap(const EMF_Transfer& transfer,
                                                  Platform::Dib::Alpha alpha = Platform::Dib::e_ignored);
    /// `bitmap` is all of the transfer's. Equal ones become one image, and image files stay as they are.
    Image DibToImage(const EMF_Transfer& transfer, const Platform::Bitmap& bitmap);
    Image BitmapToImage(const Platform::Bitmap& bitmap);

    // Stencils, which paint some of the pixels

    /// The black ones, or with `invert` the others.
    Image BitmapToImageMask(const Platform::Bitmap& bitmap, bool invert);
    /// All but those of one colour.
    Image BitmapToColorKeyMask(const Platform::Bitmap& bitmap, uint32_t hidden_rgb);

    /// One in shades of gray: black shows the picture wholly, or with `invert` white.
    Image BitmapToSoftMask(const Platform::Bitmap& bitmap, bool invert);

private:
    struct KnownImage {
        Common::ByteSpan info, pixels;
        SDF::Obj* image;
    };

    void SpendPixels(uint64_t width, uint64_t height);
    template <class Predicate>
    Image MakeStencil(const Platform::Bitmap& bitmap, Predicate is_painted);

    SDF::SDFDoc& m_doc;
    uint64_t m_pixel_budget;
    SDF::ObjSet m_hint_objects;
    SDF::Obj* mp_flate_hint;
    std::unordered_multimap<size_t, KnownImage> m_images;  ///< whole bitmaps, by their hash
};

}  // namespace vnx::PDF::EMF
