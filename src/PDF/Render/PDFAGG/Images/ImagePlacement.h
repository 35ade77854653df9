#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "PDF/Render/PDFAGG/Surface.h"

namespace vnx::PDF {

/// Where an image lies on a surface, and which pixels it covers there.
class ImagePlacement {
public:
    /// Paints one run of pixels of row `y`.
    using PaintSpan = std::function<void(int y, const CoverSpan& span)>;

    ImagePlacement(Surface& surface, const Common::Matrix2D& ctm);

    /// From the unit square to the device.
    const Common::Matrix2D& GetMatrix() const { return m_mtx; }
    /// Its corners, snapped to the pixel grid, from the top left one along the first row.
    const Quad& GetQuad() const { return m_quad; }
    /// What the clip leaves of it; empty when there is nothing to draw.
    const PixelBox& GetBox() const { return m_box; }

    /// Whether its sides run along the device's axes.
    bool IsAlongAxes() const;
    /// The first and the end of the rows that are sampled for the box, of an image so high, at mip levels up to
    /// `level`.
    std::pair<int, int> FindRows(int image_height, int level) const;
    /// Up to `count` strips of the box, in the order of the image's rows. More than one only along the axes.
    std::vector<ImagePlacement> Split(int count) const;

    /// Gives up all but the upper `fraction` of the image.
    void KeepTop(double fraction);

    /// Each thread makes a painter of its own. Every row goes to one of them, so the result doesn't depend on how many
    /// there are.
    void PaintSpans(int threads, const std::function<PaintSpan()>& make_painter) const;

private:
    Surface& m_surface;
    Common::Matrix2D m_mtx;
    Quad m_quad{};
    PixelBox m_box;
    bool m_is_large = false;  // as a whole
};

}  // namespace vnx::PDF
