#pragma once

#include "PDF/Image/Image.h"

namespace vnx::PDF {

/// An image that hands out the inks of CMYK data in JPEG 2000. `Image` gives RGB for them, unless there is a Decode
/// array. For all who store an image anew, or print it.
class VNX_API InkImage final : public Image {
public:
    explicit InkImage(SDF::Obj* image_xobject = nullptr);

    /// Whether it hands out anything else than `Image`.
    bool HasInks() const { return m_has_inks; }

    std::unique_ptr<Filters::Filter> GetImageData() const override;
    ColorSpace GetImageColorSpace() const override;

private:
    bool m_has_inks = false;
};

}  // namespace vnx::PDF
