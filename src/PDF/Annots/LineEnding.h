#pragma once

#include <string_view>

#include "PDF/Annots/Line.h"

namespace vnx::PDF {
class ElementBuilder;
class ElementWriter;
}  // namespace vnx::PDF

// The shapes at the ends of lines, polylines and callouts.
namespace vnx::PDF::Annots::annotdetail {

/// Unknown names give `e_Unknown`, and unknown styles "Unknown".
Line::EndingStyle FindEndingStyle(std::string_view name);
std::string_view GetEndingName(Line::EndingStyle style);

/// Strokes a line that ends at `to` in a shape, in the builder's state. With `fill`, closed shapes are filled too.
/// Returns the box around what was drawn.
Rect DrawLineEnding(Point from, Point to, double width, Line::EndingStyle style, ElementBuilder& builder,
                    ElementWriter& writer, bool fill);

}  // namespace vnx::PDF::Annots::annotdetail
