#pragma once

#include "PDF/Annots/Widget.h"
#include "PDF/ElementWriter.h"

// What lies around the text of a text or choice widget, whose appearance is drawn upright from the origin, and turned
// by the form's matrix. Buttons share its colours.
namespace vnx::PDF::Annots {

/// The rotation that the widget asks for, or else that of its present appearance. Only quarter turns count.
Page::Rotate GetFrameTurn(const Widget& widget);
/// How the text lies on the page. A widget without a rotation of its own keeps it upright on one that is turned.
VNX_API Page::Rotate GetTextTurn(const Widget& widget);

/// The box of the appearance: the widget's rectangle at the origin, lying on its side when the widget is turned so.
CommonRect GetFrameBox(const Widget& widget);
/// Quarter turns, counter-clockwise, that end in the corners of `frame`, which begins at the origin.
Common::Matrix2D TurnInto(const CommonRect& frame, Page::Rotate turn);

/// What the border takes on each side, with its bevel.
double GetFrameWidth(const Widget& widget);
/// How much of that no text may lie under: a bevel with its border, and of other borders what is wider than a point.
double GetHiddenWidth(const Widget& widget);

/// The border of a widget has a colour for strokes, and its background one for fills. Neither is there unless it is
/// gray, RGB or CMYK.
bool HasFrameColor(const Widget& widget, GState::Side side);
/// Has the path painted in that colour, if there is one.
bool PaintInFrameColor(Element& path, const Widget& widget, GState::Side side);

/// The background, the border, and a clip for what follows.
void WriteWidgetFrame(ElementWriter& writer, const Widget& widget);

/// Makes a content stream the form for that widget, and returns it.
SDF::Obj* SetupAppearanceForm(SDF::Obj* stream, const Widget& widget);

/// RGB; white when it has none.
VNX_API ColorPt GetWidgetBackgroundColor(const Widget& widget);

}  // namespace vnx::PDF::Annots
