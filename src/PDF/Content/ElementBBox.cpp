// Element::GetBBox, kind by kind.

#include <algorithm>
#include <cmath>
#include <optional>

#include "PDF/Element.h"
#include "PDF/Font/FontHeight.h"
#include "PDF/Geometry/DeviceGeometry.h"
#include "PDF/Geometry/PathBounds.h"
#include "PDF/Rect.h"

namespace vnx::PDF {
namespace {

using Box = std::optional<CommonRect>;

// Added on every side after the CTM has been applied, so that a line without width still gets a
// box with some extent: a level hairline at y = 5 reaches from 4.999 to 5.001.
constexpr double e_hairline_reach = 0.001;

/// How wide a stroke can get at a corner.
double GetCornerWidth(const GState& state) {
    // A miter may stick out by the limit times the line width. Width 2 with limit 10 gives 20,
    // which callers halve to a reach of 10 on either side. A limit of 1 or less adds nothing to
    // the plain width.
    const bool is_mitered = state.GetLineJoin() == GState::e_miter_join && state.GetMiterLimit() > 1;
    return state.GetLineWidth() * (is_mitered ? state.GetMiterLimit() : 1);
}

// A single line has no corner, and the miter of a right angle between level and upright lines
// reaches just half the line width along each axis. Both can do without the miter limit, which
// would make their boxes far too large.
bool CanHaveSharpCorners(const PathData& path) {
    const std::vector<uint8_t>& ops = path.operators;
    const bool is_one_line = ops.size() == 2 && ops[0] == PathData::e_moveto && ops[1] == PathData::e_lineto;
    return !is_one_line && !IsAxisAlignedPath(path.points, ops);
}

Box GetPathBox(const Element& element) {
    const PathData& path = element.GetPathData();
    const GState& state = *element.GetGState();
    CommonRect box;
    // A path whose bounds can't be worked out has no box at all, rather than an empty one.
    if (!CalcPathBBox(path.points, path.operators, box))
        return {};
    const bool is_hairline = state.GetLineWidth() <= 0;
    // The line width is in user space, so it must be added before the CTM: 0 to 10 with width 2
    // grows to -1 to 11, and a scale of 3 makes that -3 to 33. A hairline doesn't scale, so its
    // reach is added after the CTM instead.
    if (element.IsStroked() && !is_hairline)
        box.Inflate((CanHaveSharpCorners(path) ? GetCornerWidth(state) : state.GetLineWidth()) / 2);
    box = TransformRectBBox(element.GetCTM(), box);
    if (element.IsStroked() && is_hairline)
        box.Inflate(e_hairline_reach);
    return box;
}

/// In text space.
Box GetType3RunBox(const Element& element) {
    const Font& font = element.GetGState()->GetFont();
    // A font box without height says nothing about the size of the glyphs, so the run has no box.
    if (font.GetBBox().y1 == font.GetBBox().y2)
        return {};
    const double size = element.GetGState()->GetFontSize();
    // The font matrix applies first, then the size: with a matrix that scales by 0.001 and size
    // 12, a height of 750 becomes 9.
    const CommonRect glyph =
        TransformRectBBox(Common::Matrix2D(size, 0, 0, size, 0, 0) * font.GetType3FontMatrix(), font.GetBBox());
    // Each glyph is taken to be as large as the font's box. The run may lead to the left, so the
    // lesser and greater of the two positions count, not first and last.
    const CharData &first = element.GetChars().front(), &last = element.GetChars().back();
    return CommonRect(std::min(first.x, last.x) + glyph.x1, first.y + glyph.y1, std::max(first.x, last.x) + glyph.x2,
                      first.y + glyph.y2);
}

/// In text space.
CommonRect GetRunBox(const Element& element) {
    const Font& font = element.GetGState()->GetFont();
    const double size = element.GetGState()->GetFontSize();
    const FontHeight height = FontHeight::Of(font);
    // Heights are in thousandths of the font size: 750 at size 12 gives 9.
    const double ascent = height.ascent * size / 1000;
    const double descent = height.descent * size / 1000;
    const CharData &first = element.GetChars().front(), &last = element.GetChars().back();
    if (font.IsHorizontalMode()) {
        const GState& state = *element.GetGState();
        // The text length takes in the spacing behind the last character, and negative spacing
        // must be taken out again to find that character's width. With first.x 0, last.x 20,
        // length 24 and spacing -2 at scale 100, the width is 24 - 20 + 2 = 6, and the box ends at
        // 26 instead of 24.
        const double end = first.x + element.GetTextLength();
        // Spacing that leads back makes no character narrower, but it can put the last one before the first.
        const double way_back = std::min(state.GetCharSpacing() * state.GetHorizontalScale() / 100, 0.0);
        const double last_width = end - last.x - way_back;
        const auto [left, right] = std::minmax({first.x, end, last.x, std::max(first.x, last.x) + last_width});
        return {left, first.y + descent, right, first.y + ascent};
    }
    // Vertical text runs down, so the first character gives the top and the last one the bottom.
    // The column is taken to be as wide as the font size, centred on the start point.
    const double middle = element.GetTextStartPoint().x;
    return {middle - size / 2, last.y + descent, middle + size / 2, first.y + ascent};
}

// Text boxes are inflated after they have been transformed, so the reach must be scaled by the CTM
// here. The text matrix has no part in it, as it doesn't scale line widths.
double GetStrokeReach(const GState& state) {
    if (state.GetLineWidth() <= 0)
        return e_hairline_reach;
    return GetZoom(state.GetCTM()) * GetCornerWidth(state) / 2;
}

Box GetTextBox(const Element& element) {
    // The run boxes read the first and the last character, so there must be at least one.
    if (element.GetChars().empty() || element.GetTextLength() == 0)
        return {};
    const bool is_type3 = element.GetGState()->GetFont().GetType() == Font::e_Type3;
    Box box = is_type3 ? GetType3RunBox(element) : GetRunBox(element);
    if (box)
        box = TransformRectBBox(element.GetCTM() * element.GetTextMatrix(), *box);
    // A Type 3 glyph paints itself, so the stroke state adds nothing to it. GetRunBox gives a box
    // for any other font, which is why it can be used here without a test.
    if (!is_type3 && element.IsStroked())
        box->Inflate(GetStrokeReach(*element.GetGState()));
    return box;
}

/// A shading's dictionary has its box under the same key as a form's, but its /Matrix is that of its function.
Box GetXObjectBox(const Element& element) {
    const FormXObj view(element.GetXObject());
    CommonRect box;
    if (!view.GetBBox(box))
        return {};
    const bool is_form = element.GetType() == Element::e_form;
    // A form's matrix leads to the space where it is invoked, so it applies before the CTM.
    return TransformRectBBox(is_form ? element.GetCTM() * view.GetMatrix() : element.GetCTM(), box);
}

Box GetBox(const Element& element) {
    switch (element.GetType()) {
        case Element::e_path:
            return GetPathBox(element);
        case Element::e_text:
            return GetTextBox(element);
        case Element::e_image:
        case Element::e_inline_image:
            // Images fill the unit square, so the CTM alone gives their place and size.
            return TransformRectBBox(element.GetCTM(), {0, 0, 1, 1});
        case Element::e_shading:
        case Element::e_form:
            return GetXObjectBox(element);
        default:
            return {};
    }
}

}  // namespace

bool Element::GetBBox(CommonRect& box) const {
    const Box found = GetBox(*this);
    // Text without a box leaves the caller's rectangle as it was; any other kind resets it. The
    // return value is false in both cases.
    if (found || m_type != e_text)
        box = found.value_or(CommonRect());
    return found.has_value();
}

}  // namespace vnx::PDF
