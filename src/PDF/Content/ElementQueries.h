#pragma once

#include "PDF/Color/SpaceQueries.h"
#include "PDF/Element.h"

/// What converters ask about elements.
namespace vnx::PDF {

/// Whether clipping to the rectangle, which `ctm` maps to where `clip` lies, leaves all of `clip`. Only an upright
/// rectangle can.
VNX_API bool Covers(const CommonRect& rect, const Common::Matrix2D& ctm, const CommonRect& clip);
/// The same for a path.
VNX_API bool Covers(const Element& path, const CommonRect& clip);

/// Whether clipping to the path is the same as clipping to its box.
VNX_API bool IsUprightRectangle(const Element& path);

/// Whether what is filled in this state hides what lies below, as far as that tells.
VNX_API bool FillsOpaquely(const GState& state);
/// Whether some of an image may be left out, or show through: it is a stencil, or has a mask.
VNX_API bool HasMask(const Element& image);
/// Whether an image hides all that lies below its box.
VNX_API bool HidesWhatLiesBelow(const Element& image);

/// Whether all colours of an image or a shading leave no mark.
VNX_API bool HasNoColor(const Element& element);

/// Whether one can tell an image's pixels apart, so that smoothing them would show. The matrix leads from its unit
/// square to points.
VNX_API bool HasLargePixels(const ImageBase& image, const Common::Matrix2D& matrix);

/// Whether it paints with a pattern rather than a colour.
inline bool IsPattern(const GState::Paint& paint) { return paint.color_space.GetType() == ColorSpace::e_pattern; }
inline bool IsPattern(const GState& state, GState::Side side) { return IsPattern(state.GetPaint(side)); }

inline double GetOpacity(const GState& state, GState::Side side) {
    return side == GState::e_fill ? state.GetFillOpacity() : state.GetStrokeOpacity();
}

inline bool IsOverprinting(const GState& state, GState::Side side) {
    return side == GState::e_fill ? state.GetFillOverprint() : state.GetStrokeOverprint();
}

/// Whether what is painted covers what lies below, as far as the mode tells.
inline bool IsNormal(GState::BlendMode mode) { return mode == GState::e_bl_compatible || mode == GState::e_bl_normal; }

/// For notes of damage: "path", "text", "image", "shading", "form", or nothing.
VNX_API const char* GetKindName(const Element* element);

}  // namespace vnx::PDF
