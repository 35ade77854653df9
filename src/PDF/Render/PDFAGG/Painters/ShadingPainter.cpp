#include "PDF/Render/PDFAGG/Painters/ShadingPainter.h"

#include "Common/ScopeExit.h"
#include "PDF/Render/PDFAGG/Shadings/AxialSpanGenerator.h"
#include "PDF/Render/PDFAGG/Shadings/FunctionShadingSpanGenerator.h"
#include "PDF/Render/PDFAGG/Shadings/MeshPainter.h"
#include "PDF/Render/PDFAGG/Shadings/RadialSpanGenerator.h"
#include "PDF/Render/PDFAGG/Shadings/SeamlessCoverage.h"

namespace vnx::PDF {

namespace {

void PaintFunction(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix) {
    const Common::Matrix2D from_domain = matrix * colors.GetShading().GetMatrix();
    if (!IsInvertible(from_domain))
        return;
    ScanConverter& shape = surface.GetShape();
    const Common::ScopeExit restore([&shape, table = shape.GetCoverageTable()] { shape.SetCoverageTable(table); });
    shape.SetCoverageTable(&e_seamless_coverage);
    const PixelBox area = shape.Rewind().Intersection(surface.GetClip().GetPixelBox());
    FunctionShadingSpanGenerator generator(colors, from_domain, area);
    surface.FillSpans(generator);
}

void PaintAxial(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix) {
    Point start, end;
    colors.GetShading().GetCoords(start.x, start.y, end.x, end.y);
    if (start == end)
        return;
    AxialSpanGenerator generator(colors, start, end, matrix);
    surface.FillSpans(generator);
}

void PaintRadial(Surface& surface, ShadingColors& colors, const Common::Matrix2D& matrix) {
    RadialSpanGenerator::Circle start, end;
    colors.GetShading().GetCoords(start.center.x, start.center.y, start.radius, end.center.x, end.center.y, end.radius);
    if (start.radius == 0 && end.radius == 0)
        return;
    RadialSpanGenerator generator(colors, start, end, matrix);
    surface.FillSpans(generator);
}

bool IsMesh(Shading::Type type) { return type >= Shading::e_free_gouraud_shading; }

/// A mesh is painted through the clip, any other shading into the shape. False if nothing is left to paint.
bool PrepareArea(Surface& surface, const Shading& shading, const ShadingFill& fill) {
    if (shading.HasBBox() && !surface.ClipToQuad(TransformCorners(shading.GetBBox(), fill.matrix)))
        return false;
    ClipStack& clip = surface.GetClip();
    if (IsMesh(shading.GetType()) && !fill.paint_whole_clip)
        clip.IntersectPath(surface.GetShape(), CommonRect(clip.GetRect()));
    else if (!IsMesh(shading.GetType()) && fill.paint_whole_clip)
        surface.BeginShape().AddQuad(TransformCorners(clip.GetRect(), {}));
    return !clip.IsEmpty();
}

}  // namespace

void FillShading(Surface& surface, const Shading& shading, const ShadingFill& fill) {
    const Surface::ClipScope clip(surface);
    if (shading.IsNull() || !IsInvertible(fill.matrix) || !PrepareArea(surface, shading, fill))
        return;

    const PixFmt::PaintScope paint(surface.GetPixFmt(), ShadingColors::GetVertexSpace(shading), fill.overprint,
                                   fill.overprint_mode, PixFmt::e_sampled_color);
    ShadingColors colors(surface.GetPixFmt(), shading, fill.paint_background);
    switch (shading.GetType()) {
        case Shading::e_function_shading:
            return PaintFunction(surface, colors, fill.matrix);
        case Shading::e_axial_shading:
            return PaintAxial(surface, colors, fill.matrix);
        case Shading::e_radial_shading:
            return PaintRadial(surface, colors, fill.matrix);
        default:
            return PaintMeshes(surface, colors, fill.matrix);
    }
}

}  // namespace vnx::PDF
