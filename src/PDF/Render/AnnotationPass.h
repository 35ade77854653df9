#pragma once

#include "PDF/Annots/ScratchAppearances.h"
#include "PDF/Render/RasterizerBase.h"

namespace vnx::PDF {

/// Draws the annotations of a page over its content. Missing appearances are generated elsewhere, so the document
/// doesn't change.
class AnnotationPass {
public:
    /// `area` is the part of the page to be drawn.
    AnnotationPass(RasterizerBase& rasterizer, const RasterizeRequest& request, const CommonRect& area);

    /// False when it was cancelled. An annotation that fails is reported, and costs only itself.
    bool Run();

private:
    bool IsShown(const Annot& annot) const;
    void Draw(const Annot& annot);
    bool IsInView(const Annot& annot, const CommonRect& rect) const;
    bool DrawAppearance(const Annot& annot, const CommonRect& rect, SDF::Obj& appearance);
    RenderJob MakeJob() const;
    void DrawLinkBorder(const Annot& link);
    void HighlightField(const Annot& widget, CommonRect rect);

    RasterizerBase& m_rasterizer;
    const RasterizerOptions::Values& m_options;
    const RasterizeRequest& m_request;
    CommonRect m_area;
    Annots::ScratchAppearances m_scratch;
};

}  // namespace vnx::PDF
