#pragma once

#include "PDF2XPS/Paint/MaskWriter.h"
#include "PDF2XPS/Paint/TilingWriter.h"

namespace vnx::pdf2xps {

/// Turns colours, patterns, shadings, images and soft masks into brushes. It walks the content of patterns and masks
/// with the walker that it is given, while an element is being visited.
class PaintWriter {
public:
    explicit PaintWriter(PageState& page) : m_page(page), m_tilings(page), m_masks(page) {}

    /// `matrix` leads from the element's own space to page space, and `box` is around what is painted, there.
    Paint GetPaint(PDF::ContentWalker& walker, const PDF::GState& state, PDF::GState::Side side,
                   const Common::Matrix2D& matrix, const CommonRect& box, double opacity);

    /// The soft mask in force, for an element whose own space `matrix` leads from. Null when there is none. Call it
    /// before `PageMarkup::GetPlacement`, since it may open a canvas.
    std::shared_ptr<const xps::Brush> GetOpacityMask(PDF::ContentWalker& walker, const PDF::GState& state,
                                                     const Common::Matrix2D& matrix) {
        return m_masks.GetOpacityMask(walker, state, matrix);
    }

    // Whole elements

    void WriteImage(PDF::ContentWalker& walker, const PDF::Element& image);
    void WriteShading(PDF::ContentWalker& walker, const PDF::Element& element);

private:
    struct ImagePaint {
        Paint paint;
        std::shared_ptr<const xps::Brush> mask;  ///< null for none, or where the brush has it
    };

    ImagePaint PaintStencil(PDF::ContentWalker& walker, const PDF::Element& image, const Common::Matrix2D& to_page,
                            const CommonRect& area);
    ImagePaint PaintPicture(const PDF::Element& image);
    std::shared_ptr<xps::Brush> MakeShadingBrush(const PDF::Shading& shading, const Common::Matrix2D& to_page,
                                                 const Common::Matrix2D& matrix, const CommonRect& area,
                                                 double opacity);
    std::shared_ptr<xps::ImageBrush> MakeImageBrush(const PDF::ImageBase& image, const Common::Matrix2D& ctm,
                                                    ImageParts::Kind kind, const PDF::ColorPt& rgb = {});
    std::shared_ptr<xps::ImageBrush> MakeOwnMask(const PDF::Element& image);

    PageState& m_page;
    TilingWriter m_tilings;
    MaskWriter m_masks;
};

}  // namespace vnx::pdf2xps
