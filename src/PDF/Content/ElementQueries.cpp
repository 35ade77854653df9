/*
 * Answers questions about elements from their geometry, graphics state and image entries, without
 * painting or changing them. The geometric tests build on one another: a path is reduced to a
 * rectangle and a matrix, and an image hides what is below only if mask, state and matrix all
 * allow it.
 */
#include "PDF/Content/ElementQueries.h"

#include <cmath>

#include "Common/PlaneGeometry.h"
#include "PDF/Geometry/PathBounds.h"
#include "SDF/Obj.h"

namespace vnx::PDF {

bool Covers(const CommonRect& rect, const Common::Matrix2D& ctm, const CommonRect& clip) {
    // Exact zeros are required: under any other matrix the transformed box is larger than the
    // shape itself, and would claim corners that the shape leaves open.
    const bool is_upright = (ctm.m_b == 0 && ctm.m_c == 0) || (ctm.m_a == 0 && ctm.m_d == 0);
    return is_upright && TransformRectBBox(ctm, rect).ContainsRect(clip);
}

bool Covers(const Element& path, const CommonRect& clip) {
    const std::span<const uint8_t> operators = path.GetPathTypes();
    const std::span<const double> p = path.GetPathPoints();
    // A rectangle is stored as corner, width and height: 10 20 30 40 spans 10 to 40 and 20 to 60.
    // One drawn with lines isn't recognised.
    return operators.size() == 1 && operators[0] == PathData::e_rect && p.size() == 4 &&
           Covers({p[0], p[1], p[0] + p[2], p[1] + p[3]}, path.GetCTM(), clip);
}

bool IsUprightRectangle(const Element& path) {
    return KeepsRectangles(path.GetCTM()) && IsRectangularPath(path.GetPathPoints(), path.GetPathTypes());
}

bool FillsOpaquely(const GState& state) {
    return state.GetFillOpacity() >= 1 && !state.GetSoftMask() && IsNormal(state.GetBlendMode());
}

bool HasMask(const Element& image) {
    const SDF::Obj *soft_mask = image.GetSoftMask(), *mask = image.GetMask();
    // A mask can be a stencil stream or an array of colour ranges; other values don't count.
    return image.IsImageMask() || (soft_mask && soft_mask->IsStream()) ||
           (mask && (mask->IsStream() || mask->IsArray()));
}

bool HidesWhatLiesBelow(const Element& image) {
    return !HasMask(image) && FillsOpaquely(*image.GetGState()) && KeepsRectangles(image.GetCTM());
}

bool HasNoColor(const Element& element) {
    if (element.GetType() == Element::e_shading)
        return IsNoColor(element.GetShading().GetBaseColorSpace());
    // A stencil has no colours of its own and is painted in the fill colour, so that space
    // decides.
    return IsNoColor(element.IsImageMask() ? element.GetGState()->GetPaint(GState::e_fill).color_space
                                           : element.GetImageColorSpace());
}

bool HasLargePixels(const ImageBase& image, const Common::Matrix2D& matrix) {
    constexpr double e_large = 2;
    // An image 100 pixels wide must take more than 200 points, and the height must pass the same
    // test.
    return XScale(matrix) > e_large * image.GetImageWidth() && YScale(matrix) > e_large * image.GetImageHeight();
}

const char* GetKindName(const Element* element) {
    // A null element is treated as e_null and gets the empty name.
    switch (element ? element->GetType() : Element::e_null) {
        case Element::e_path:
            return "path";
        case Element::e_text:
            return "text";
        case Element::e_image:
        case Element::e_inline_image:
            return "image";
        case Element::e_shading:
            return "shading";
        case Element::e_form:
            return "form";
        default:
            return "";
    }
}

}  // namespace vnx::PDF
