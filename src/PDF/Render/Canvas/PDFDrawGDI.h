#pragma once

#include <optional>

#include "PDF/Font/GlyphOutlineCache.h"
#include "PDF/RasterizerOptions.h"
#include "PDF/Render/Canvas/ImageBitmaps.h"
#include "PDF/Render/PDFAGG/RenderPage.h"
#include "Platform/Canvas.h"

namespace vnx::PDF {

/// Draws the elements of a reader onto a canvas, as paths, clips and bitmaps. A canvas has no shadings, blend modes,
/// soft masks or overprint, so these are left out. An element that fails is reported, and the rest is drawn.
class PDFDrawGDI {
public:
    /// What is worth keeping from one drawing to the next.
    struct Caches {
        ImageBitmaps images;
        GlyphOutlineCache glyphs;
    };

    /// Of the job it takes the reader, the page rectangle and the cancel flag.
    PDFDrawGDI(Platform::Canvas& canvas, const RenderJob& job, const RasterizerOptions::Values& options,
               Caches& caches);

    /// `to_canvas` maps page space.
    void DrawPage(const Common::Matrix2D& to_canvas);

private:
    using Path = Platform::Canvas::Path;

    /// One content stream as it is drawn.
    struct Level {
        Common::Matrix2D to_canvas;  ///< from the space that the CTM of its elements maps into
        size_t open_groups = 0;
        Path text_clip = {};  ///< in the canvas's space
    };

    void RenderElements(const Common::Matrix2D& to_canvas);
    void RenderNested(const Common::Matrix2D& to_canvas);
    void RenderElement(const Element& element, Level& level);
    bool CanBeSeen(const CommonRect& box, const Common::Matrix2D& to_canvas) const;
    bool CanBeSeen(const Element& element, const Level& level) const;

    void RenderPath(const Element& element, const Level& level);
    void Paint(const Path& path, const Element& element, Platform::Canvas::FillRule rule, const Level& level);
    void FillWithPattern(const GState& state, GState::Side side, const Level& level);
    void RenderForm(const Element& element, const Level& level);
    void RenderImage(const Element& element, const Level& level);
    void RenderText(const Element& element, Level& level);
    void RenderType3Text(const Element& element, const Level& level);

    Platform::Canvas& m_canvas;
    const RenderJob& m_job;
    IElementReader& m_reader;
    const RasterizerOptions::Values& m_options;
    Caches& m_caches;
    int m_pattern_depth = 0;
    double m_cell_count = 0;  // of the outermost pattern being painted, and of all inside it
};

}  // namespace vnx::PDF
