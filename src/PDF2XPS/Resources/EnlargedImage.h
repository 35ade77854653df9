#pragma once

#include <algorithm>

#include "Common/Matrix2D.h"
#include "PDF/Image/ImageBase.h"

namespace vnx::pdf2xps {

/// An image with each pixel repeated, as an inline image. Readers of packages smooth whatever they enlarge, and the
/// colours of large pixels would run into each other.
class EnlargedImage final : public PDF::ImageBase {
public:
    /// The image must outlive this one.
    EnlargedImage(const PDF::ImageBase& image, int factor) : m_image(image), m_factor(factor) {}

    std::unique_ptr<Filters::Filter> GetImageData() const override;
    int64_t GetImageDataSize() const override { return m_image.GetImageDataSize() * m_factor * m_factor; }
    PDF::ColorSpace GetImageColorSpace() const override { return m_image.GetImageColorSpace(); }
    int GetImageWidth() const override { return m_image.GetImageWidth() * m_factor; }
    int GetImageHeight() const override { return m_image.GetImageHeight() * m_factor; }
    SDF::Obj* GetDecodeArray() const override { return m_image.GetDecodeArray(); }
    int GetBitsPerComponent() const override { return m_image.GetBitsPerComponent(); }
    int GetComponentNum() const override { return m_image.GetComponentNum(); }
    bool IsImageMask() const override { return m_image.IsImageMask(); }
    bool IsImageInterpolate() const override { return true; }  // by now it may be smoothed
    SDF::Obj* GetMask() const override { return m_image.GetMask(); }
    SDF::Obj* GetSoftMask() const override { return m_image.GetSoftMask(); }
    SDF::Obj* GetImageXObject() const override { return nullptr; }
    PDF::RenderingIntent GetImageRenderingIntent() const override { return m_image.GetImageRenderingIntent(); }

private:
    const PDF::ImageBase& m_image;
    const int m_factor;
};

/// How often each pixel is best repeated, if a matrix leads from the image's unit square to points. Mostly once.
int FindEnlargement(const PDF::ImageBase& image, const Common::Matrix2D& matrix);

}  // namespace vnx::pdf2xps
