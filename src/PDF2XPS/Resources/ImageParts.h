#pragma once

#include <string>

#include "Common/CommonRect.h"
#include "Common/Matrix2D.h"
#include "PDF/Image/ImageBase.h"
#include "PDF/Shading/Shading.h"
#include "PDF/SoftMask.h"
#include "PDF2XPS/Resources/ResourceParts.h"

namespace vnx::pdf2xps {

/// Pictures as parts of the package. Each function gives the part's name; equal requests share a part. The rows of all
/// are as images have them, the first at the top.
class ImageParts {
public:
    enum Kind {
        e_picture,         ///< without its masks
        e_masked_picture,  ///< the mask is in it
        e_stencil,         ///< a colour where it paints, else nothing
        e_soft_mask,       ///< black, and as opaque as the image is light
    };

    /// What a brush shows of a drawing.
    struct Drawing {
        std::string part;
        int width, height;  ///< in pixels: the brush's viewbox
    };

    explicit ImageParts(ResourceParts& parts, const PageOptions& options, const xps::WriteContext& context)
        : m_parts(parts), m_options(options), m_context(context) {}

    /// The colour is that of a stencil. Elements with images may be given as they are.
    std::string Use(const PDF::ImageBase& image, Kind kind, const PDF::ColorPt& rgb = {});

    // Drawings fill `area`, which lies in page space. Their first row is that of the lowest y. `matrix` leads there
    // from the space of the mask's group, before the group's own /Matrix, or from that of the shading.

    /// Black, and as opaque as the mask is there.
    Drawing Draw(const PDF::SoftMask& mask, const Common::Matrix2D& matrix, const CommonRect& area);
    /// `as_opacity`: black, and as opaque as the colours are light.
    Drawing Draw(const PDF::Shading& shading, const Common::Matrix2D& matrix, const CommonRect& area,
                 bool with_background, bool as_opacity);

private:
    ResourceParts& m_parts;
    const PageOptions& m_options;
    const xps::WriteContext& m_context;
};

}  // namespace vnx::pdf2xps
