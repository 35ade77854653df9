#pragma once

#include <cstdint>
#include <memory>

#include "Common/Export.h"
#include "PDF/Color/ColorSpace.h"
#include "PDF/RenderingIntent.h"

namespace vnx::PDF {

/// What every image tells about itself, be it an XObject or an element of a page.
class VNX_API ImageBase {
public:
    virtual ~ImageBase() = default;

    /// The decoded samples, row after row, each row padded to a whole byte.
    virtual std::unique_ptr<Filters::Filter> GetImageData() const = 0;
    /// How many bytes those samples take. Throws for an image beyond the limits (`Common/Limits.h`).
    virtual int64_t GetImageDataSize() const = 0;
    virtual ColorSpace GetImageColorSpace() const = 0;
    virtual int GetImageWidth() const = 0;
    virtual int GetImageHeight() const = 0;
    /// Null if there is none.
    virtual SDF::Obj* GetDecodeArray() const = 0;
    virtual int GetBitsPerComponent() const = 0;
    virtual int GetComponentNum() const = 0;
    /// A stencil of one bit, painted in the fill colour.
    virtual bool IsImageMask() const = 0;
    virtual bool IsImageInterpolate() const = 0;
    /// A stencil image, a colour-key array or null.
    virtual SDF::Obj* GetMask() const = 0;
    /// An image or null.
    virtual SDF::Obj* GetSoftMask() const = 0;
    virtual SDF::Obj* GetImageXObject() const = 0;
    virtual RenderingIntent GetImageRenderingIntent() const = 0;
};

}  // namespace vnx::PDF
