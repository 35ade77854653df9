#pragma once

#include <string_view>

#include "PDF/Image/ImageBase.h"

namespace vnx::SDF {
struct JPXImageInfo;
}

namespace vnx::PDF {

/// Callers store these values: never renumber them. The first four are codecs made for images.
enum ImageCompression {
    e_comp_jbig2,
    e_comp_ccitt,
    e_comp_dct,
    e_comp_jpx,
    e_comp_flate,
    e_comp_lzw,
    e_comp_run_length,
    e_comp_other
};

VNX_API ImageCompression GetCompressionTypeFromName(std::string_view filter_name);

/// How the JPEG 2000 decoder is to deliver the samples of an image, so that they fit what Image says about them.
SDF::JPXImageInfo DescribeJPXImage(const SDF::Obj& image);

/// An image XObject: a light handle over its stream. It owns nothing and stays good while its document lives.
/// An empty handle answers IsValid, GetSDFObj and GetImageXObject; everything else throws.
class VNX_API Image : public ImageBase {
public:
    explicit Image(SDF::Obj* image_xobject = nullptr) : mp_obj(image_xobject) {}

    SDF::Obj* GetSDFObj() const { return mp_obj; }
    /// A stream of the subtype Image. Never throws.
    bool IsValid() const;

    std::unique_ptr<Filters::Filter> GetImageData() const override;
    int64_t GetImageDataSize() const override;
    /// That of the samples as GetImageData delivers them, which for JPEG 2000 data is not always the dictionary's.
    ColorSpace GetImageColorSpace() const override;
    int GetImageWidth() const override;
    int GetImageHeight() const override;
    SDF::Obj* GetDecodeArray() const override;
    int GetBitsPerComponent() const override;
    int GetComponentNum() const override;
    bool IsImageMask() const override;
    bool IsImageInterpolate() const override;
    SDF::Obj* GetMask() const override;
    SDF::Obj* GetSoftMask() const override;
    SDF::Obj* GetImageXObject() const override { return mp_obj; }
    RenderingIntent GetImageRenderingIntent() const override;

    /// In dots per inch. Only images that were imported from files have them; others throw.
    double GetHRes() const;
    double GetVRes() const;

    /// Of a chain of filters: the first image codec, or else the last general one.
    ImageCompression GetCompressionType() const;

    /// An image mask can't be given a mask.
    void SetMask(const Image& image_mask);
    void SetMask(SDF::Obj* color_key);
    void SetSoftMask(const Image& soft_mask);

private:
    SDF::Obj& Stream() const;
    bool IsJPX() const { return GetCompressionType() == e_comp_jpx; }

    SDF::Obj* mp_obj;
};

}  // namespace vnx::PDF
