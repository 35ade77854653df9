#pragma once

#include "PDF/Annots/Widget.h"
#include "PDF/ElementWriter.h"

// What lies around the text of a text or choice widget. Its appearance is drawn upright from the origin, and turned
// by the form's matrix.
namespace vnx::PDF {

/// No turn for an angle that is no right one.
Page::Rotate GetMKRotation(const Annots::Widget& widget);

/// The box of the appearance: the widget's rectangle at the origin, lying on its side when the widget is turned so.
CommonRect GetFrameBox(const Annots::Widget& widget);
/// Quarter turns, counter-clockwise, that end in the corners of `frame`, which begins at the origin.
Common::Matrix2D TurnInto(const CommonRect& frame, Page::Rotate turn);

/// What the border takes on each side, with its bevel.
double GetFrameWidth(const Annots::Widget& widget);

/// The background, the border, and a clip for what follows.
void WriteWidgetFrame(ElementWriter& writer, const Annots::Widget& widget);

/// Makes a content stream the form for that widget, and returns it.
SDF::Obj* SetupAppearanceForm(SDF::Obj* stream, const Annots::Widget& widget);

/// RGB; white when it has none.
VNX_API ColorPt GetWidgetBackgroundColor(const Annots::Widget& widget);

}  // namespace vnx::PDF
