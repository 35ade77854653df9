#pragma once

#include <memory>

namespace vnx::PDF {

class Element;
class Surface;

/// Draws image elements. An engine keeps one for its whole life; the options, the reader and the cancel flag of the
/// moment are those of the surface's `RenderContext`.
class ImageRenderer {
public:
    virtual ~ImageRenderer() = default;

    /// Draws an image or inline image under `surface.GetDeviceMatrix() * image.GetCTM()`.
    /// The blend mode and the graphics state's soft mask are already set in the surface's `PixFmt`; the caller puts
    /// its `State` and the clip level back afterwards, and reports what is thrown.
    /// A stencil painted with a pattern (`PaintShape`) may call this again, for the images in the pattern.
    virtual void Render(Surface& surface, Element& image) = 0;

    /// Drops what is kept from one image to the next.
    virtual void ReleaseMemory() = 0;
};

std::unique_ptr<ImageRenderer> CreateImageRenderer();

}  // namespace vnx::PDF
