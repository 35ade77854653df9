#pragma once

#include "PDF/Annots/Widget.h"

// The appearances of text and choice widgets. Their text lies in the marked content "Tx".
namespace vnx::PDF::Annots {

/// An old appearance with more content than this is not read, but replaced as a whole.
inline constexpr size_t e_max_kept_appearance_bytes = 1 << 20;

/// Gives the widget a new normal appearance with its present value. What the old one draws around the text stays, if
/// that still has the widget's size and can be read. A failure leaves the widget as it was. False: some of the text is
/// missing, since the box cuts it off or no font has its letters.
bool RefreshTextAppearance(Widget widget);

/// A new form in `doc`, made from the widget's properties alone. The widget is only read. Null without a rectangle.
SDF::Obj* CreateTextAppearance(const Widget& widget, SDF::SDFDoc& doc);

}  // namespace vnx::PDF::Annots
